/*
 * Fills a store with one big restaurant: an account, nested categories, option groups, products,
 * formulas and orders under way. Variety comes from the loop index and remainders, never from
 * chance, so two runs with the same size and clock build the same menu. The order of steps
 * matters, since orders name products that must already be stored and go through the same
 * createOrder and moveOrder as the orders module offers. It all happens in one transaction, and
 * the caller gets back what is needed to sign in.
 */
import type { Context } from "../kernel/api";
import { digestSecret } from "../kernel/secrets";
import { BLANK_CATEGORY, BLANK_PRODUCT } from "../menu/blankRecords";
import { Catalogue } from "../menu/catalogue";
import { type FormulaRecord, kinds, type OptionGroupRecord } from "../model";
import { createOrder } from "../orders/create";
import { moveOrder } from "../orders/kitchen/kitchen";
import { newOrder } from "../orders/requests";
import { Desk } from "../orders/rights/desk";
import { saveRestaurantInfo } from "../settings/restaurantInfo";
import { formula } from "./comptoir";

/**
 * What a caller needs to sign in as the owner of the restaurant just made. The password is in
 * plain text here, while the store gets only its digest.
 */
export interface LargeRestaurant {
  restaurantId: string;
  email: string;
  password: string;
}

export interface LargeSize {
  products: number;
  categories: number;
  formulas: number;
  liveOrders: number;
}

export const LARGE: LargeSize = { products: 2000, categories: 60, formulas: 40, liveOrders: 300 };

const WORDS = [
  "Bœuf",
  "Saumon",
  "Poulet",
  "Légumes",
  "Chèvre",
  "Citron",
  "Chocolat",
  "Crème",
  "Basilic",
  "Tomate",
  "Noisette",
  "Caramel",
];
const WAYS = ["grillé", "rôti", "maison", "du marché", "croustillant", "fondant", "épicé", "à l'ancienne"];

/** A restaurant at the upper end of what the till is built for, to measure with. Every run makes the same one. */
export function makeLargeRestaurant(context: Context, size: LargeSize = LARGE): LargeRestaurant {
  const { store, sessions, now } = context;
  const restaurantId = "grand-restaurant";
  const signIn = { restaurantId, email: "patron@grand.example", password: "grand-restaurant" };
  const shared = kinds(store);
  const createdAt = now().toISOString();
  // Both helpers wrap round, so any index from 0 up names a record that exists: with 60
  // categories, index 61 gives categorie-1. The size has to be above 0, as a remainder by 0 is
  // NaN.
  const categoryId = (index: number) => `categorie-${index % size.categories}`;
  const productId = (index: number) => `produit-${index % size.products}`;

  // One transaction for thousands of records: a failure on the way leaves no half-made restaurant
  // behind.
  store.transaction(() => {
    sessions.accounts.put(restaurantId, {
      id: "patron",
      email: signIn.email,
      name: "Patron",
      role: "ADMIN",
      active: true,
      passwordDigest: digestSecret(signIn.password),
      createdAt,
    });
    saveRestaurantInfo(store, restaurantId, { name: "Le Grand Restaurant" });

    // A third of the categories stand below another one, as in a real menu of that size.
    for (let index = 0; index < size.categories; index++) {
      // Indexes 2, 5, 8 and so on hang below the one before: categorie-5 stands under categorie-4.
      // Parents have remainder 1 and no parent themselves, so the tree is two levels deep.
      const parentId = index % 3 === 2 ? categoryId(index - 1) : null;
      shared.categories.put(restaurantId, {
        ...BLANK_CATEGORY,
        id: categoryId(index),
        name: `Catégorie ${index + 1}`,
        order: index,
        parentId,
        createdAt,
      });
    }

    // The two group ids are used again in optionGroupIds of the products below, so they have to
    // stay the same in both places.
    for (const [id, type, freeCount] of [
      ["sauces", "MULTIPLE", 1],
      ["supplements", "QUANTITY", 0],
    ] as const) {
      // Eight items per group, priced from 0.50 to 2.25 in steps of 0.25.
      const items = WORDS.slice(0, 8).map((name, order) => ({
        id: `${id}-${order}`,
        name,
        price: 0.5 + order / 4,
        image: null,
        isDefault: false,
        active: true,
        order,
        productId: null,
        maxQuantity: null,
        catalogId: null,
      }));
      const group: OptionGroupRecord = {
        id,
        name: id === "sauces" ? "Sauces" : "Suppléments",
        description: null,
        type,
        minSelect: 0,
        maxSelect: null,
        freeCount,
        maxQtyPerItem: null,
        items,
        categoryIds: [],
        order: 0,
        createdAt,
      };

      shared.optionGroups.put(restaurantId, group);
    }

    for (let index = 0; index < size.products; index++) {
      // Index 13 is named "Saumon rôti 14"; the number at the end keeps names apart once words and
      // ways repeat. Prices run from 2 to 25.90: index 7 gives 259 % 240 = 19, so 3.90.
      shared.products.put(restaurantId, {
        ...BLANK_PRODUCT,
        id: productId(index),
        name: `${WORDS[index % WORDS.length]} ${WAYS[Math.floor(index / WORDS.length) % WAYS.length]} ${index + 1}`,
        description: "Préparé sur place",
        price: 2 + ((index * 37) % 240) / 10,
        vatRate: index % 5 === 0 ? 20 : 10,
        categoryId: categoryId(index),
        optionGroupIds: index % 4 === 0 ? ["sauces", "supplements"] : [],
        order: index,
        allergens: index % 3 === 0 ? ["gluten"] : [],
        createdAt,
      });
    }

    for (let index = 0; index < size.formulas; index++)
      shared.formulas.put(restaurantId, dealOf(index, categoryId, createdAt));

    // The orders share one desk, with a single moment taken from the clock and an actor who may do
    // everything.
    const desk = new Desk({
      store,
      kinds: shared,
      restaurantId,
      now: now(),
      actor: { id: "patron", name: "Patron", role: "ADMIN", can: () => true },
      // Events go nowhere, as nobody is listening while the data is made.
      emit: () => undefined,
      catalogue: new Catalogue(store, shared, restaurantId),
    });

    for (let index = 0; index < size.liveOrders; index++) {
      // One to six lines per order, on products spread over the menu. Order 2 has three lines,
      // with products 26, 127 and 228 in quantities 1, 2 and 1.
      const items = Array.from({ length: 1 + (index % 6) }, (_, line) => ({
        productId: productId(index * 13 + line * 101),
        quantity: 1 + (line % 2),
      }));
      // The request goes through the newOrder schema first, so that createOrder gets the parsed
      // form it works on.
      const order = createOrder(
        desk,
        newOrder.parse({ restaurantId, items, serviceMode: index % 3 === 0 ? "TAKEAWAY" : "DINE_IN" }),
      );

      // Of four orders in a row the first stays as created, the second becomes READY and the other
      // two PREPARING. With 300 orders that makes 75, 75 and 150.
      if (index % 4 !== 0) moveOrder(desk, order.id, index % 4 === 1 ? "READY" : "PREPARING");
    }
  });
  return signIn;
}

/** All of them always in force, and on whole categories: the most work that the pricing can be given. */
function dealOf(index: number, categoryId: (index: number) => string, createdAt: string): FormulaRecord {
  // A choice of one item from a whole category. The category number may exceed the number of
  // categories, because categoryId wraps it.
  const group = (role: "COMPONENT" | "TRIGGER" | "TARGET", category: number) => ({
    role,
    name: `Choix ${category}`,
    quantity: 1,
    categoryIds: [categoryId(category)],
    productIds: [],
  });
  // The kinds take turns, so 40 formulas are 14 of FIXED_PRICE and 13 of each other kind. The
  // fallback is there for the type: the remainder of an index from 0 up stays within the list.
  const kind = (["FIXED_PRICE", "BUY_X_GET_Y", "PERCENT"] as const)[index % 3] ?? "PERCENT";

  // Fields that belong to another kind stay null. FIXED_PRICE costs 12 to 18, BUY_X_GET_Y gives
  // one item at 100 percent off for two bought, and PERCENT takes 20.
  return formula(`formule-${index}`, createdAt, index, {
    name: `Formule ${index + 1}`,
    kind,
    price: kind === "FIXED_PRICE" ? 12 + (index % 7) : null,
    buyQuantity: kind === "BUY_X_GET_Y" ? 2 : null,
    getQuantity: kind === "BUY_X_GET_Y" ? 1 : null,
    getPercent: kind === "BUY_X_GET_Y" ? 100 : null,
    percent: kind === "PERCENT" ? 20 : null,
    categoryId: kind === "FIXED_PRICE" ? categoryId(index) : null,
    groups: {
      FIXED_PRICE: [group("COMPONENT", index), group("COMPONENT", index + 7), group("COMPONENT", index + 21)],
      BUY_X_GET_Y: [group("COMPONENT", index * 2)],
      PERCENT: [group("TRIGGER", index), group("TARGET", index + 11)],
    }[kind],
  });
}
