import { getClient } from "@/core/http/client";
import { asRecord, isRecord, type JsonRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { sameRestaurant } from "@/core/session/sameRestaurant";

/**
 * What the back office last read of the menu and the stock, changed by each edit: it is what can be seen and sold
 * without the server.
 */
export const ADMIN_CACHES = {
  products: "caisse_admin_products_cache",
  categories: "caisse_admin_categories_cache",
  options: "caisse_admin_options_cache",
  optionCatalog: "caisse_admin_option_catalog_cache",
  dailySpecials: "caisse_admin_daily_specials_cache",
  menus: "caisse_admin_menus_cache",
  menuSettings: "caisse_admin_menu_settings_cache",
  stockProducts: "caisse_stock_products_cache",
  stockAlerts: "caisse_stock_alerts_cache",
  stockMovements: "caisse_stock_movements_cache",
} as const;

/** A large menu is a megabyte of text: it is parsed again only after somebody changed it. */
const lastRead = new Map<string, { text: string; value: unknown }>();

export function readAdminCache<T>(key: string, fallback: T): T {
  const text = storage.get(key);
  if (text === null) return fallback;

  const last = lastRead.get(key);
  if (last?.text === text) return last.value as T;

  const value = storage.getJson(key);
  if (value === undefined) return fallback;

  lastRead.set(key, { text, value });
  return value as T;
}

/** A full storage keeps what it had: the screen goes on with what it holds. */
export const writeAdminCache = (key: string, value: unknown): void => void storage.setJson(key, value);

export const updateAdminCache = <T>(key: string, fallback: T, change: (current: T) => T): void =>
  writeAdminCache(key, change(readAdminCache(key, fallback)));

interface Identified {
  id: string;
}

export const withoutId = <T extends Identified>(list: readonly T[], id: string): T[] =>
  list.filter((record) => record.id !== id);
export const appended = <T extends Identified>(list: readonly T[], record: T): T[] => [
  ...withoutId(list, record.id),
  record,
];
export const patched = <T extends Identified>(list: readonly T[], id: string, changes: object): T[] =>
  list.map((record) => (record.id === id ? { ...record, ...changes } : record));

/**
 * One list of the server. What is no list is a failure: a proxy's error page answers 200 as well, and is no empty menu.
 */
export async function readList(path: string, field: string, absent?: []): Promise<JsonRecord[]> {
  const { data } = await getClient().get<unknown>(path);
  const list = isRecord(data) ? (data[field] ?? absent) : undefined;
  if (!Array.isArray(list)) throw new Error(`${path} was answered without ${field}`);
  return list.map(asRecord);
}

/** One that a server may leave out of its answer while it is empty. */
export const readListOrNone = (path: string, field: string): Promise<JsonRecord[]> => readList(path, field, []);

/**
 * The list as the server has it, else as last seen here. With neither it fails: a menu that could not be read must
 * never look like an empty one.
 */
export async function readListOrCache<T>(key: string, read: () => Promise<T[]>): Promise<T[]> {
  const isOurs = sameRestaurant();

  try {
    const list = await read();
    if (isOurs()) writeAdminCache(key, list);
    return list;
  } catch (error) {
    if (!isOurs()) throw error;
    const cached = readAdminCache<T[] | null>(key, null);
    if (Array.isArray(cached)) return cached;
    throw error;
  }
}
