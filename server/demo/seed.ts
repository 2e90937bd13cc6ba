/*
 * Fills an empty data file with two demonstration restaurants. seedDemo writes the members first,
 * then what each restaurant sells and how it is set up, and only then plays the sales, which need
 * the products, customers and settings to be there. Stocks and ingredients come after the sales,
 * so that the past weeks do not eat into the counts. KIOSQUE gets its settings, categories and
 * products, while COMPTOIR also gets customers, rooms, offers and, in full mode, a history.
 */
import { computeDayStartMinutes } from "@/core/time/openingHours";
import type { Context } from "../kernel/api";
import type { Row } from "../kernel/row";
import { digestSecret } from "../kernel/secrets";
import { BLANK_CATEGORY } from "../menu/blankRecords";
import { kinds, type Kinds, LOYALTY_SETTING, phoneDigits } from "../model";
import { saveBusinessSettings } from "../settings/business";
import { saveKioskConfig } from "../settings/kioskConfig";
import { saveRestaurantInfo } from "../settings/restaurantInfo";
import { CATEGORIES, combosOf, CUSTOMERS, formulasOf, GROUP_DISCOUNTS, optionGroupsOf, productsOf } from "./comptoir";
import { seedKiosks } from "./kiosks";
import { kiosqueCategories, kiosqueProducts } from "./kiosque";
import { COMPTOIR_LOGO, poster } from "./pictures";
import { seedIngredients, seedPromotions } from "./promotions";
import { makeOpenOrders, makePastSales } from "./sales";
import { COMPTOIR, demoPassword, type DemoRestaurant, KIOSQUE } from "./signIn";

/** `full` has three weeks of sales and orders under way; `quick` has the restaurants alone; `none` an empty file. */
export type DemoData = "full" | "quick" | "none";

/** Fills an empty data file with the demo restaurants. A file that holds anything is left alone. */
export function seedDemo(context: Context, data: DemoData = "full"): void {
  const { store } = context;
  // A single record is enough to count as filled, so a second start adds nothing after the first.
  if (data === "none" || (store.db.prepare("SELECT 1 FROM records LIMIT 1").get() as Row | undefined)) return;
  const shared = kinds(store);
  // A half-written file would already hold records and be skipped at the next start, so members,
  // menus and sales are written in one transaction.
  store.transaction(() => {
    seedMembers(context, COMPTOIR, data);
    seedMembers(context, KIOSQUE, data);
    seedComptoir(context, shared);
    seedKiosque(context, shared);

    if (data === "full") {
      makePastSales(context, shared);
      makeOpenOrders(context, shared);
    }

    followStocks(shared, context.now().toISOString());
    seedIngredients(shared, context.now().toISOString());
  });
}

/**
 * Well before the 21 days of past sales and the offers that began 30 days ago, so that nothing is
 * sold before it exists.
 */
const longAgo = (now: Date) => new Date(now.getTime() - 400 * 86_400_000).toISOString();

/** Tests start a back end every few seconds, and what they sign in with is no secret. */
const QUICK_COST = 256;

function seedMembers({ sessions, now }: Context, restaurant: DemoRestaurant, data: DemoData): void {
  const digest = (secret: string) => (data === "quick" ? digestSecret(secret, QUICK_COST) : digestSecret(secret));
  // A digest is slow on purpose: the members share their password's.
  const passwordDigest = digest(demoPassword());

  // pin is taken out of the spread, so the account stores its digest and not the pin itself.
  for (const { pin, ...member } of restaurant.members) {
    sessions.accounts.put(restaurant.id, {
      ...member,
      active: true,
      passwordDigest,
      pinDigest: digest(pin),
      createdAt: longAgo(now()),
    });
  }
}

const WELCOME_PICTURES = [
  poster("burger", "#8f3b1d", "#f0a04b", "#6b3a24"),
  poster("salad", "#1f5a3c", "#8ccf8a", "#f6c445", "#e0573d", "#fff1c9"),
  poster("ice", "#7c2f55", "#f7b3c6", "#f6dfa8", "#f29ab0", "#8a5a3c"),
];

function seedComptoir({ store, now }: Context, shared: Kinds): void {
  const { id } = COMPTOIR;
  const createdAt = longAgo(now());
  saveRestaurantInfo(store, id, {
    name: "Le Comptoir du Marché",
    address: "12 place des Halles, 69001 Lyon",
    phone: "04 65 71 20 24",
    siret: "000 000 000 00000",
    tvaNumber: "FR00000000000",
    logo: COMPTOIR_LOGO,
  });
  saveKioskConfig(store, id, {
    attractScreens: WELCOME_PICTURES,
    attractTitle: "Bienvenue au Comptoir",
    attractSubtitle: "Une cuisine de marché, du matin au soir",
  });
  const open = { open: "11:00", close: "23:00", closed: false };
  // Sunday keeps the hours of the other days under closed: true; makePastSales leaves out Sundays
  // to match.
  const closed = { ...open, closed: true };
  const openingHours = {
    monday: open,
    tuesday: open,
    wednesday: open,
    thursday: open,
    friday: open,
    saturday: open,
    sunday: closed,
  };

  // dayStartMinutes is worked out from the same openingHours that are saved beside it, and
  // makeOpenOrders reads it back to find where the current day began. Whoever changes the hours
  // has to save both again.
  saveBusinessSettings(store, id, {
    label: "Restaurant",
    dayStartMinutes: computeDayStartMinutes(openingHours),
    openingHours,
    features: { customerDisplay: true, sharedFloorPlan: true },
  });

  // The place in CATEGORIES becomes order, so moving a row there changes the category's rank. A
  // category without parentId is stored with null, at the top level.
  CATEGORIES.forEach(({ parentId = null, description = null, ...category }, order) => {
    shared.categories.put(id, { ...BLANK_CATEGORY, ...category, parentId, description, order, createdAt });
  });
  for (const group of optionGroupsOf(createdAt)) shared.optionGroups.put(id, group);
  for (const product of productsOf(createdAt)) shared.products.put(id, product);
  for (const combo of combosOf(createdAt)) shared.combos.put(id, combo);
  for (const formula of formulasOf(createdAt)) shared.formulas.put(id, formula);

  // The one override gives plat-du-jour its lunch price of 13.5; the menu carries no price for
  // other products.
  shared.menus.put(id, {
    id: "carte-du-midi",
    name: "Carte du midi",
    description: "Le plat du jour à prix doux, en semaine",
    image: null,
    position: 0,
    active: true,
    scheduleEnabled: true,
    scheduleFrom: "11:30",
    scheduleTo: "14:30",
    scheduleDays: [1, 2, 3, 4, 5],
    // A menu in force shows only what it links: at noon everything is still on sale.
    categoryIds: CATEGORIES.filter(({ parentId }) => !parentId).map((category) => category.id),
    overrides: [{ id: "midi-plat-du-jour", productId: "plat-du-jour", priceOverride: 13.5, isVisible: true }],
    createdAt,
    updatedAt: createdAt,
  });
  shared.upsellRules.put(id, {
    id: "burger-boisson",
    name: "Une boisson avec le burger",
    triggerProductId: null,
    triggerCategoryIds: ["burgers"],
    suggestedProductIds: ["limonade", "cola", "blonde"],
    message: "Une boisson avec ceci ?",
    priority: 1,
    createdAt,
  });

  seedPromotions(shared, now(), createdAt);

  for (const group of GROUP_DISCOUNTS) shared.customerGroups.put(id, { ...group, createdAt });

  // A customer row may stop after the address: it then has no group, and the postal code and city
  // fall back to Lyon. Both are used only when there is an address, so a customer without one gets
  // null for them.
  for (const [
    customerId,
    name,
    phone,
    email,
    address,
    customerGroupId = null,
    postalCode = "69001",
    city = "Lyon",
  ] of CUSTOMERS) {
    // Consent follows the email: with one it is given and dated createdAt, without one it is false
    // and has no date. orderCount and totalSpent start at zero, as the past sales are still to be
    // played.
    shared.customers.put(id, {
      id: customerId,
      name,
      phone,
      email,
      addressLine1: address,
      addressLine2: null,
      postalCode: address ? postalCode : null,
      city: address ? city : null,
      notes: null,
      birthDate: null,
      allergens: customerId === "ines-ferreira" ? ["fruits-a-coque"] : [],
      customerGroupId,
      orderCount: 0,
      totalSpent: 0,
      consentGiven: email !== null,
      consentDate: email === null ? null : createdAt,
      anonymizedAt: null,
      acquisitionSource: "MANUAL",
      createdAt,
    });
    // Each customer has an empty loyalty account before the sales are played, because savedPoints
    // looks it up by phone number.
    shared.loyaltyAccounts.put(id, {
      id: `fidelite-${phoneDigits(phone)}`,
      phone,
      customerName: name,
      points: 0,
      totalEarned: 0,
      totalRedeemed: 0,
      createdAt,
      updatedAt: createdAt,
    });
  }

  // At one point per euro, about 200 euros of purchases give the 200 points that savedPoints asks
  // for; redeeming 100 of them takes 5 euros off.
  store.saveSetting(id, LOYALTY_SETTING, { enabled: true, mode: "POINTS", pointsPerEuro: 1, eurosPer100: 5 });

  for (const [zoneId, name, fee, postalCodes] of [
    ["centre", "Presqu'île", 3.5, ["69001", "69002"]],
    ["rive-gauche", "Rive gauche", 5, ["69003", "69006"]],
  ] as const) {
    // The postal codes are spread into a new array because as const makes the tuples read-only.
    shared.deliveryZones.put(id, { id: zoneId, name, fee, postalCodes: [...postalCodes], active: true, createdAt });
  }

  seedFloor(shared, createdAt);
  seedKiosks({ store, now });
}

type Place = readonly [name: string, seats: number, x: number, y: number, shape?: "round"];

const ROOMS: ReadonlyArray<readonly [id: string, name: string, tables: readonly Place[]]> = [
  [
    "salle",
    "Salle",
    [
      ["1", 2, 40, 40, "round"],
      ["2", 2, 180, 40, "round"],
      ["3", 2, 320, 40, "round"],
      ["4", 4, 500, 40],
      ["5", 4, 680, 40],
      ["6", 4, 40, 240],
      ["7", 4, 220, 240],
      ["8", 6, 400, 240],
      ["9", 6, 640, 240],
      ["10", 8, 400, 440],
      ["Bar 1", 1, 900, 60, "round"],
      ["Bar 2", 1, 900, 200, "round"],
    ],
  ],
  [
    "terrasse",
    "Terrasse",
    [
      ["T1", 2, 40, 60, "round"],
      ["T2", 2, 200, 60, "round"],
      ["T3", 2, 360, 60, "round"],
      ["T4", 4, 520, 60],
      ["T5", 4, 40, 260],
      ["T6", 4, 220, 260],
      ["T7", 4, 400, 260],
      ["T8", 6, 580, 260],
    ],
  ],
];

const DECOR: ReadonlyArray<
  readonly [roomId: string, kind: string, x: number, y: number, width: number, height: number, label?: string]
> = [
  ["salle", "bar", 1040, 40, 60, 300, "Bar"],
  ["salle", "door", 560, 780, 60, 12, "Porte"],
  ["salle", "plant", 40, 720, 40, 40],
  ["salle", "plant", 1120, 720, 40, 40],
  ["terrasse", "plant", 40, 440, 40, 40],
  ["terrasse", "plant", 710, 440, 40, 40],
];

/**
 * Seven seats or more give 240, five or six 170, four or fewer 110. Neighbours in a row of ROOMS
 * have to stand further apart than this: tables 8 and 9 seat six, are 170 wide and lie 240 apart.
 */
function widthFor(seats: number): number {
  if (seats > 6) return 240;
  return seats > 4 ? 170 : 110;
}

function seedFloor(shared: Kinds, createdAt: string): void {
  ROOMS.forEach(([roomId, name, tables], order) => {
    shared.rooms.put(COMPTOIR.id, { id: roomId, name, order, zones: [], createdAt });

    // position restarts at zero in each room and is added as milliseconds: the third table of a
    // room is dated 2 ms after its first.
    for (const [position, [tableName, seats, x, y, shape = "rect"]] of tables.entries()) {
      // Lists of tables are in the order in which they were made.
      const madeAt = new Date(Date.parse(createdAt) + position).toISOString();
      const width = widthFor(seats);
      // The id comes from the name alone: Bar 1 becomes table-bar-1 and T4 becomes table-t4. Names
      // must therefore differ across rooms too, or two tables would share an id. replace changes
      // the first space only.
      shared.tables.put(COMPTOIR.id, {
        id: `table-${tableName.toLowerCase().replace(" ", "-")}`,
        name: tableName,
        seats,
        roomId,
        x,
        y,
        width,
        height: 110,
        rotation: 0,
        shape,
        version: 1,
        createdAt: madeAt,
      });
    }
  });
  // Ids number the rows of DECOR from decor-1, so a row inserted in the middle renumbers those
  // after it.
  DECOR.forEach(([roomId, kind, x, y, width, height, label = null], index) => {
    shared.decor.put(COMPTOIR.id, {
      id: `decor-${index + 1}`,
      roomId,
      kind,
      x,
      y,
      width,
      height,
      rotation: null,
      label,
      points: null,
      createdAt,
    });
  });
}

function seedKiosque({ store, now }: Context, shared: Kinds): void {
  const { id } = KIOSQUE;
  const createdAt = longAgo(now());
  saveRestaurantInfo(store, id, {
    name: "Le Kiosque des Quais",
    address: "Quai Saint-Vincent, 69001 Lyon",
    phone: "04 65 71 33 50",
    siret: "000 000 000 00000",
    tvaNumber: "FR00000000000",
  });
  // Takeaway is the one service type, and tables, reservations and kds are switched off, so no
  // floor is seeded for this restaurant.
  saveBusinessSettings(store, id, {
    label: "Vente à emporter",
    features: { tables: false, reservations: false, kds: false, serviceTypes: ["takeaway"] },
  });
  for (const category of kiosqueCategories(createdAt)) shared.categories.put(id, category);
  for (const product of kiosqueProducts(createdAt)) shared.products.put(id, product);
}

/** Counted after the past sales, like every stock that somebody really counted. */
function followStocks({ products, suppliers }: Kinds, now: string): void {
  const contacts: ReadonlyArray<
    readonly [id: string, name: string, contactName: string, email: string, phone: string, notes: string | null]
  > = [
    [
      "maree",
      "La Marée de Saint-Vincent",
      "Yann",
      "commandes@maree.example",
      "04 65 71 40 11",
      "Commande avant 22 h, livraison à 7 h",
    ],
    ["boucherie", "Boucherie des Halles", "Mireille", "pro@boucherie.example", "04 65 71 40 22", null],
    [
      "boissons",
      "Boissons du Rhône",
      "Karim",
      "depot@boissons.example",
      "04 65 71 40 33",
      "Livre le mardi et le vendredi, consignes reprises",
    ],
  ];

  for (const [id, name, contactName, email, phone, notes] of contacts)
    suppliers.put(COMPTOIR.id, { id, name, contactName, email, phone, notes, createdAt: now });
  // The figures show several states side by side: fondant, with 4 left against a threshold of 6,
  // is running low, sans-alcool is at zero, and the others are above their thresholds.
  const counts: ReadonlyArray<
    readonly [productId: string, quantity: number, lowStockThreshold: number, supplierId?: string]
  > = [
    ["huitres", 96, 24, "maree"],
    ["entrecote", 14, 5, "boucherie"],
    ["fondant", 4, 6],
    ["blanche", 36, 12, "boissons"],
    ["cola", 48, 12, "boissons"],
    ["sans-alcool", 0, 4],
  ];

  for (const [productId, quantity, lowStockThreshold, supplierId = null] of counts) {
    // The patch carries nothing but the stock, so the product must have been stored by
    // seedComptoir before. isAvailable is true even for sans-alcool: its quantity of zero alone
    // tells that it has run out. A row without a supplier stores null.
    products.patch(COMPTOIR.id, productId, {
      stock: {
        quantity,
        isAvailable: true,
        temporaryUnavailableUntil: null,
        lowStockThreshold,
        lastRestockedAt: now,
        supplierId,
        autoReorder: productId === "fondant",
      },
    });
  }
}
