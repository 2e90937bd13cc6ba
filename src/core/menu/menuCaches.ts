import { asList, asRecord, isRecord, type JsonRecord, storedJson } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { type Combo, flattenCategories, type MenuCategory, type OptionGroup, type Product } from "./menu";

interface Cache {
  key: string;
  /** Where the record holds its list. */
  list: "categories" | "combos" | "former";
}

/** A category that has left the menu, such as at the end of its hours: its dishes may still be on tables. */
export type FormerCategory = Pick<MenuCategory, "id" | "parentId"> & { items: Pick<Product, "id" | "categoryId">[] };

const MENU: Cache = { key: "caisse_menu_cache", list: "categories" };
/** In the record of the menu. */
const FORMER: Cache = { ...MENU, list: "former" };
const COMBOS: Cache = { key: "caisse_combos_cache", list: "combos" };

/** A category with its products in one form or another. */
type Shelf<P> = Omit<MenuCategory, "items" | "children"> & { items: P[]; children?: Shelf<P>[] };
type PackedProduct = Omit<Product, "optionGroups"> & { groupPlaces: number[] };

const mapProducts = <A, B>({ items, children, ...category }: Shelf<A>, change: (product: A) => B): Shelf<B> => ({
  ...category,
  items: items.map(change),
  ...(children ? { children: children.map((child) => mapProducts(child, change)) } : {}),
});

/**
 * Hundreds of products share the same few option groups, which are most of a menu's text. The browser reads all that
 * is stored before a till's first line runs: each group is stored once.
 */
function packMenu(menu: readonly MenuCategory[]): string {
  const groups: string[] = [];
  const places = new Map<string, number>();

  const placeOf = (group: OptionGroup): number => {
    const text = storedJson(group);
    const place = places.get(text) ?? groups.push(text) - 1;
    places.set(text, place);
    return place;
  };

  const packed = menu.map((category) =>
    mapProducts(category, ({ optionGroups, ...product }: Product): PackedProduct => ({
      ...product,
      groupPlaces: optionGroups.map(placeOf),
    })),
  );

  return `"categories":${storedJson(packed)},"groups":[${groups.join(",")}]`;
}

/** The menu may also stand there as it is, without places. */
function unpackMenu(packed: Shelf<Partial<PackedProduct>>[], groups: readonly OptionGroup[]): MenuCategory[] {
  const unpack = ({ groupPlaces = [], ...product }: Partial<PackedProduct>) =>
    ({ optionGroups: groupPlaces.flatMap((place) => groups[place] ?? []), ...product }) as Product;

  return packed.map((category) => mapProducts(category, unpack));
}

/** What this window last read or wrote, so that an unchanged menu stays the same object for whoever compares. */
const lastRead = new Map<string, { text: string; record: unknown }>();

const isListOf = (value: unknown, isEntry: (entry: JsonRecord) => boolean): boolean =>
  Array.isArray(value) && value.every((entry) => isRecord(entry) && isEntry(entry));
const isNamed = ({ id, name }: JsonRecord): boolean => typeof id === "string" && typeof name === "string";

const isProduct = (product: JsonRecord): boolean =>
  isNamed(product) && Array.isArray(product.optionGroups ?? product.groupPlaces ?? []);
const isCategory = (category: JsonRecord): boolean =>
  isNamed(category) &&
  isListOf(category.items, isProduct) &&
  (!category.children || isListOf(category.children, isCategory));
const isCombo = ({ steps }: JsonRecord): boolean =>
  isListOf(steps, ({ products }) => isListOf(products, ({ product }) => isRecord(product)));

/** Half a menu would keep the register from opening. The server gives it again. */
function readWhole(stored: unknown, { list }: Cache): unknown {
  const { categories, combos, groups } = Array.isArray(stored)
    ? { categories: stored, combos: stored }
    : asRecord(stored);

  if (list === "combos") return isListOf(combos, isCombo) ? stored : undefined;
  if (!isListOf(categories, isCategory)) return undefined;

  const menu = unpackMenu(categories as Shelf<Partial<PackedProduct>>[], asList(groups) as OptionGroup[]);
  return Array.isArray(stored) ? menu : { ...asRecord(stored), categories: menu };
}

function readRecord(cache: Cache): unknown {
  const { key } = cache;
  const text = storage.get(key);
  if (text === null) return undefined;

  const last = lastRead.get(key);
  if (last?.text === text) return last.record;

  const record = readWhole(storage.getJson(key), cache);
  lastRead.set(key, { text, record });
  return record;
}

/** The stored menu of this restaurant. A bare list does not say whose it is. */
function read(cache: Cache, restaurantId: string | undefined): unknown[] | undefined {
  const stored = readRecord(cache);
  if (Array.isArray(stored)) return stored;
  if (!isRecord(stored)) return undefined;

  const isOfAnother = restaurantId !== undefined && stored.restaurantId && stored.restaurantId !== restaurantId;
  if (isOfAnother) return undefined;

  const content = stored[cache.list];
  return Array.isArray(content) ? content : undefined;
}

/**
 * Gives back the stored content when it is the same: a large menu is fetched every minute, and writing it down
 * each time would hold up the till.
 */
function write<T extends unknown[]>(
  cache: Cache,
  restaurantId: string,
  content: T,
  packed: string,
  rest?: { former: FormerCategory[] },
): T {
  const { key, list } = cache;
  const start = `{"restaurantId":${storedJson(restaurantId)},${packed},`;
  if (storage.get(key)?.startsWith(start)) return (read(cache, restaurantId) as T | undefined) ?? content;

  const text = `${start}"cachedAt":"${new Date().toISOString()}"}`;
  if (storage.set(key, text)) lastRead.set(key, { text, record: { restaurantId, [list]: content, ...rest } });
  return content;
}

export const readMenuCache = (restaurantId?: string) => read(MENU, restaurantId) as MenuCategory[] | undefined;
export const readCombosCache = (restaurantId?: string) => read(COMBOS, restaurantId) as Combo[] | undefined;
export const readFormerCategories = (restaurantId?: string) => (read(FORMER, restaurantId) ?? []) as FormerCategory[];

export function writeMenuCache(restaurantId: string, categories: MenuCategory[]): MenuCategory[] {
  const onSale = new Set(flattenCategories(categories).map(({ id }) => id));
  const last = flattenCategories(readMenuCache(restaurantId) ?? []).map(({ id, parentId, items }) => ({
    id,
    parentId,
    items: items.map((product) => ({ id: product.id, categoryId: product.categoryId })),
  }));
  const former = [...readFormerCategories(restaurantId), ...last].filter(({ id }) => !onSale.has(id));
  return write(MENU, restaurantId, categories, `${packMenu(categories)},"former":${storedJson(former)}`, { former });
}

export const writeCombosCache = (restaurantId: string, combos: Combo[]): Combo[] =>
  write(COMBOS, restaurantId, combos, `"combos":${storedJson(combos)}`);
