import { isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { Combo, MenuCategory } from "./menu";

interface Cache {
  key: string;
  /** Where the record holds its list. */
  list: "categories" | "combos";
}

const MENU: Cache = { key: "caisse_menu_cache", list: "categories" };
const COMBOS: Cache = { key: "caisse_combos_cache", list: "combos" };

/** What this window last read or wrote, so that an unchanged menu stays the same object for whoever compares. */
const lastRead = new Map<string, { text: string; record: unknown }>();

function readRecord(key: string): unknown {
  const text = storage.get(key);
  if (text === null) return undefined;
  const last = lastRead.get(key);
  if (last?.text === text) return last.record;
  const record = storage.getJson(key);
  lastRead.set(key, { text, record });
  return record;
}

/** An older till wrote the bare list; a record of another restaurant is nobody's menu here. */
function read({ key, list }: Cache, restaurantId: string | undefined): unknown[] | undefined {
  const stored = readRecord(key);
  if (Array.isArray(stored)) return stored;
  if (!isRecord(stored) || (restaurantId !== undefined && stored.restaurantId && stored.restaurantId !== restaurantId)) return undefined;
  const content = stored[list];
  return Array.isArray(content) ? content : undefined;
}

/**
 * Gives back the stored content when it is the same: a large menu is fetched every minute, and writing it down
 * each time would hold up the till.
 */
function write<T extends unknown[]>(cache: Cache, restaurantId: string, content: T): T {
  const { key, list } = cache;
  const start = `{"restaurantId":${JSON.stringify(restaurantId)},"${list}":${JSON.stringify(content)},`;
  if (storage.get(key)?.startsWith(start)) return (read(cache, restaurantId) as T | undefined) ?? content;
  const text = `${start}"cachedAt":"${new Date().toISOString()}"}`;
  if (storage.set(key, text)) lastRead.set(key, { text, record: { restaurantId, [list]: content } });
  return content;
}

export const readMenuCache = (restaurantId?: string) => read(MENU, restaurantId) as MenuCategory[] | undefined;
export const readCombosCache = (restaurantId?: string) => read(COMBOS, restaurantId) as Combo[] | undefined;
export const writeMenuCache = (restaurantId: string, categories: MenuCategory[]): MenuCategory[] => write(MENU, restaurantId, categories);
export const writeCombosCache = (restaurantId: string, combos: Combo[]): Combo[] => write(COMBOS, restaurantId, combos);

/** Every category of the two-level tree, each top one before its subcategories. */
export const flattenMenu = (menu: readonly MenuCategory[]): MenuCategory[] => menu.flatMap((category) => [category, ...(category.children ?? [])]);
