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

/** An older till wrote the bare list; a record of another restaurant is nobody's menu here. */
function read({ key, list }: Cache, restaurantId: string | undefined): unknown[] | undefined {
  const stored = storage.getJson(key);
  if (Array.isArray(stored)) return stored;
  if (!isRecord(stored) || (restaurantId !== undefined && stored.restaurantId && stored.restaurantId !== restaurantId)) return undefined;
  const content = stored[list];
  return Array.isArray(content) ? content : undefined;
}

const write = ({ key, list }: Cache, restaurantId: string, content: unknown[]): void =>
  void storage.setJson(key, { restaurantId, [list]: content, cachedAt: new Date().toISOString() });

export const readMenuCache = (restaurantId?: string) => read(MENU, restaurantId) as MenuCategory[] | undefined;
export const readCombosCache = (restaurantId?: string) => read(COMBOS, restaurantId) as Combo[] | undefined;
export const writeMenuCache = (restaurantId: string, categories: MenuCategory[]): void => write(MENU, restaurantId, categories);
export const writeCombosCache = (restaurantId: string, combos: Combo[]): void => write(COMBOS, restaurantId, combos);

/** Every category of the two-level tree, each top one before its subcategories. */
export const flattenMenu = (menu: readonly MenuCategory[]): MenuCategory[] => menu.flatMap((category) => [category, ...(category.children ?? [])]);
