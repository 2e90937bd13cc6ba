import { getClient } from "@/core/http/client";
import { asList, asRecord, isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { Menu, MenuProductOverride } from "@/pricing/menuSelection";

const CACHE_KEY = "caisse_admin_menus_cache";
/** Menus made while the server was away have no entries there yet. */
const TEMPORARY_ID = "offline-temp:";

/** What reads menus: the till's client, or the one that the menu administration was given. */
export interface MenusClient {
  get: (url: string) => Promise<{ data: unknown }>;
}

/** Some answers name the list of entries in the singular. */
export const normalizeRegisterMenu = <T extends Menu = Menu>(value: unknown): T => {
  const menu = asRecord(value);
  return { ...menu, productOverrides: menu.productOverrides ?? menu.productOverride ?? [] } as unknown as T;
};

const readMenus = <T extends Menu>(value: unknown): T[] =>
  asList(value)
    .filter(isRecord)
    .map((menu) => normalizeRegisterMenu<T>(menu));

/** The timed menus as last received. */
export const readMenusCache = <T extends Menu = Menu>(): T[] => readMenus<T>(storage.getJson(CACHE_KEY));

/** Every menu with its entries. Never fails: without the server, the last list received holds. */
export async function fetchMenus<T extends Menu = Menu>(client: MenusClient = getClient()): Promise<T[]> {
  let listed: T[];

  try {
    listed = readMenus<T>(asRecord((await client.get("/api/admin/menus")).data).menus);
  } catch {
    return readMenusCache<T>();
  }

  const menus = await Promise.all(
    listed.map(async (menu) => {
      if (menu.productOverrides.length > 0 || menu.id.startsWith(TEMPORARY_ID)) return menu;

      try {
        const { data } = await client.get(`/api/admin/menus/${menu.id}/overrides`);
        return { ...menu, productOverrides: asList(asRecord(data).overrides) as MenuProductOverride[] };
      } catch {
        // One lost answer must not put a lunch menu back to full price: its last known entries stay.
        return {
          ...menu,
          productOverrides: readMenusCache<T>().find(({ id }) => id === menu.id)?.productOverrides ?? [],
        };
      }
    }),
  );

  storage.setJson(CACHE_KEY, menus);
  return menus;
}
