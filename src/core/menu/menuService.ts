import { getClient } from "@/core/http/client";
import { asList, asRecord, type JsonRecord, toNumber } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { tr } from "@/i18n";
import { resolveApiImageUrl } from "./imageUrl";
import { type Combo, flattenCategories, type MenuCategory, type Product } from "./menu";
import { readCombosCache, readMenuCache, writeCombosCache, writeMenuCache } from "./menuCaches";
import { normalizeCombo, normalizeProduct } from "./normalizeProduct";

/** The products of each category, in the order in which they came. */
class Shelves {
  private readonly products = new Map<string, Product[]>();
  /** A linked product's place in a category that is not its main one. */
  private readonly places = new Map<string, Map<string, number>>();

  /** Puts the product into its main category and into each linked one, once. */
  add(product: Product, categoryLinks: unknown): void {
    const links = asList(categoryLinks).map(asRecord);

    for (const categoryId of new Set([product.categoryId, ...links.map((link) => link.categoryId as string)])) {
      if (!categoryId) continue;
      const products = this.products.get(categoryId);
      if (products) products.push(product);
      else this.products.set(categoryId, [product]);
    }

    for (const { categoryId, order } of links) {
      if (categoryId === product.categoryId || order === undefined || order === null) continue;
      const places = this.places.get(categoryId as string) ?? new Map<string, number>();
      if (!places.has(product.id)) places.set(product.id, toNumber(order));
      this.places.set(categoryId as string, places);
    }
  }

  /** A category's own products first, then the linked ones by the place their link gives them. */
  inOrder(categoryId: string): Product[] {
    const places = this.places.get(categoryId);
    const products = this.products.get(categoryId) ?? [];
    if (!places) return products;

    const placeOf = (product: Product) => places.get(product.id) ?? Number.NEGATIVE_INFINITY;
    return [...products].sort((a, b) => (placeOf(a) === placeOf(b) ? 0 : placeOf(a) - placeOf(b)));
  }

  /**
   * Those of `known` in that order: nobody looks for a dish where it was not a moment ago. New ones come in by their
   * name.
   */
  asKnown(categoryId: string, known: readonly string[]): Product[] {
    const byName = [...(this.products.get(categoryId) ?? [])].sort((a, b) => a.name.localeCompare(b.name));
    const shelf = byName
      .filter(({ id }) => known.includes(id))
      .sort((a, b) => known.indexOf(a.id) - known.indexOf(b.id));

    for (const product of byName) {
      if (known.includes(product.id)) continue;
      const next = shelf.findIndex(({ name }) => name.localeCompare(product.name) > 0);
      shelf.splice(next < 0 ? shelf.length : next, 0, product);
    }

    return shelf;
  }
}

const toMenuCategory = (category: JsonRecord, items: Product[]): MenuCategory => ({
  id: category.id as string,
  name: category.name as string,
  parentId: (category.parentId ?? null) as string | null,
  image: resolveApiImageUrl(category.image as string | null | undefined),
  items,
});

/** Two levels: top categories with their direct subcategories. */
const toTree = (categories: readonly MenuCategory[]): MenuCategory[] =>
  categories
    .filter((category) => !category.parentId)
    .map((top) => ({ ...top, children: categories.filter((category) => category.parentId === top.id) }));

function listOf(answer: unknown, name: string): JsonRecord[] {
  const list = asRecord(answer)[name];
  // A proxy's error page answers 200 as well: taken for an empty menu it would wipe the one we remember.
  if (!Array.isArray(list)) throw new Error(`Menu answer without ${name}`);
  return list.map(asRecord);
}

function menuFromServer(answer: unknown): MenuCategory[] {
  const shelves = new Shelves();
  for (const product of listOf(answer, "products"))
    if (product.active) shelves.add(normalizeProduct(product), product.categoryLinks);

  return toTree(
    listOf(answer, "categories").map((category) => toMenuCategory(category, shelves.inOrder(category.id as string))),
  );
}

function flattenAdminCategories(categories: unknown[], seen = new Set<unknown>()): JsonRecord[] {
  return categories.map(asRecord).flatMap((category) => {
    if (seen.has(category.id)) return [];
    seen.add(category.id);
    return [category, ...flattenAdminCategories(asList(category.children), seen)];
  });
}

/**
 * The back office names a product's own option groups only: their options and prices, and the groups that the
 * product has from its category, come from the last full menu.
 */
function knownOptions(lastMenu: readonly MenuCategory[]) {
  const products = flattenCategories(lastMenu).flatMap((category) => category.items);
  const ofProduct = new Map(products.map(({ id, optionGroups }) => [id, optionGroups] as const));
  const byId = new Map(products.flatMap(({ optionGroups }) => optionGroups.map((group) => [group.id, group] as const)));

  return (product: JsonRecord): unknown[] => {
    const known = ofProduct.get(product.id as string) ?? [];
    const named = asList(product.optionGroups).map(asRecord);

    return [
      ...known,
      ...named
        .filter(({ id }) => !known.some((group) => group.id === id))
        .map(({ id, name }) => byId.get(id as string) ?? { id, name }),
    ];
  };
}

/** The menu as the back office last edited it on this till, which may be newer than the last menu fetched. */
function menuFromBackOffice(lastMenu: readonly MenuCategory[]): MenuCategory[] | undefined {
  const categories = flattenAdminCategories(asList(storage.getJson("caisse_admin_categories_cache"))).filter(
    (category) => category.active !== false,
  );

  if (categories.length === 0) return undefined;

  const optionGroupsOf = knownOptions(lastMenu);
  const shelves = new Shelves();

  for (const product of asList(storage.getJson("caisse_admin_products_cache")).map(asRecord)) {
    if (product.active === false) continue;
    shelves.add(
      normalizeProduct({
        ...product,
        description: product.description ?? null,
        active: product.active ?? true,
        optionGroups: optionGroupsOf(product),
      }),
      product.categoryLinks,
    );
  }

  const sorted = categories.sort((a, b) => toNumber(a.order) - toNumber(b.order));
  const known = new Map(flattenCategories(lastMenu).map(({ id, items }) => [id, items.map((item) => item.id)]));

  return toTree(
    sorted.map((category) =>
      toMenuCategory(category, shelves.asKnown(category.id as string, known.get(category.id as string) ?? [])),
    ),
  );
}

/** The last answer as it came, with what was made of it. */
let lastAnswer: { text: string; menu: MenuCategory[] } | undefined;

async function fetchMenuFromServer(restaurantId: string): Promise<MenuCategory[]> {
  // The text comes unread: while the menu stays the same, comparing it is all that a refresh costs.
  const { data } = await getClient().get<unknown>(`/api/menu/${restaurantId}`, {
    responseType: "text",
  });

  if (typeof data !== "string") return writeMenuCache(restaurantId, menuFromServer(data));

  // A sign-out has emptied the storage: the menu must be there when the server is not.
  if (lastAnswer?.text !== data || lastAnswer.menu !== readMenuCache(restaurantId)) {
    lastAnswer = { text: data, menu: writeMenuCache(restaurantId, menuFromServer(JSON.parse(data))) };
  }

  return lastAnswer.menu;
}

/** The menu on sale; without the server, the back office's own copy, else the last menu fetched for this restaurant. */
export async function fetchMenu(restaurantId: string): Promise<MenuCategory[]> {
  try {
    return await fetchMenuFromServer(restaurantId);
  } catch {
    const lastMenu = readMenuCache(restaurantId);
    const menu = menuFromBackOffice(lastMenu ?? []) ?? lastMenu;
    if (menu) return menu;
    throw new Error(tr("Menu indisponible (hors-ligne sans cache)"));
  }
}

/** The combos on sale. Never fails: the register sells products without them. */
export async function fetchCombos(restaurantId: string): Promise<Combo[]> {
  try {
    const { data } = await getClient().get<unknown>("/api/admin/combos");
    const combos: Combo[] = asList(asRecord(data).combos ?? data)
      .map((combo) => normalizeCombo(asRecord(combo)))
      .filter((combo) => combo.active === true);

    return writeCombosCache(restaurantId, combos);
  } catch {
    return readCombosCache(restaurantId) ?? [];
  }
}
