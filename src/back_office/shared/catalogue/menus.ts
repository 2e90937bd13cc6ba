import {
  isRetriableAdminError,
  makeOfflineTempId,
  OFFLINE_TEMP_PREFIX,
  sendOrQueueAdminMutation,
} from "@/core/adminQueue/adminMutations";
import { knowsAdditions } from "@/core/http/additions";
import { eachOf } from "@/core/lib/eachOf";
import { type Edit, withoutStart, withStart } from "@/core/lib/edits";
import { isSameJson } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { entryChanges, entryInput, type MenuOverrideInput } from "@/core/menu/menuEntries";
import { menuTopCategoryIds } from "@/pricing/menuSelection";
import { fetchMenus as fetchRegisterMenus, normalizeRegisterMenu, readMenusCache } from "@/register/catalog/menus";
import { ADMIN_CACHES, appended, readAdminCache, readListOrNone, updateAdminCache, withoutId } from "./adminCache";
import { findCategoryInTree } from "./categories";
import { type AdminCategory, type AdminProduct, categoryBranchIds } from "./records";

export interface MenuCategoryLink {
  id: string;
  menuId: string;
  categoryId: string;
  order: number;
  category: { id: string; name: string; image: string | null; parentId: string | null };
}

/** One product of a menu, with its price there. */
export interface MenuProductOverride {
  id: string;
  menuId: string;
  productId: string;
  priceOverride: number | string | null;
  isVisible: boolean;
  product: { id: string; name: string; price: number; image: string | null; categoryId: string };
}

/** A named selection of the catalogue, with prices of its own, in force at certain hours. */
export interface Menu {
  id: string;
  restaurantId: string;
  name: string;
  description: string | null;
  image: string | null;
  position: number;
  active: boolean;
  scheduleEnabled: boolean;
  scheduleFrom: string | null;
  scheduleTo: string | null;
  /** 0 is Sunday; empty means every day. */
  scheduleDays: number[];
  categoryLinks: MenuCategoryLink[];
  productOverrides: MenuProductOverride[];
  createdAt: string;
  updatedAt: string;
}

export interface MenuInput extends Partial<
  Pick<
    Menu,
    | "name"
    | "description"
    | "image"
    | "position"
    | "active"
    | "scheduleEnabled"
    | "scheduleFrom"
    | "scheduleTo"
    | "scheduleDays"
  >
> {
  /** In the order in which the menu shows them. */
  categoryIds?: string[];
  productIds?: string[];
}

/** The categories that a menu shows whole, with those below them. */
export const menuBranchIds = (menu: Menu, categories: readonly AdminCategory[]): Set<string> =>
  new Set(menuTopCategoryIds(menu, categories).flatMap((id) => [...categoryBranchIds(categories, id)]));

const PATH = "/api/admin/menus";

const isTemporary = (id: string) => id.startsWith(OFFLINE_TEMP_PREFIX);
const change = (edit: (menus: Menu[]) => Menu[]) => updateAdminCache<Menu[]>(ADMIN_CACHES.menus, [], edit);
const cachedMenu = (id: string) => readMenusCache<Menu>().find((menu) => menu.id === id);

/** Every menu with its entries; as last seen here when the server cannot be read, and a failure when none ever was. */
export async function fetchMenus(): Promise<Menu[]> {
  const menus = await fetchRegisterMenus<Menu>();
  // The register sells without menus. Here, "none" would invite people to make them again.
  if (menus.length === 0 && storage.get(ADMIN_CACHES.menus) === null) throw new Error("The menus could not be read");
  return menus;
}

function buildMenuLinks(menuId: string, categoryIds: readonly string[]): MenuCategoryLink[] {
  const categories = readAdminCache<AdminCategory[]>(ADMIN_CACHES.categories, []);

  return categoryIds.map((categoryId, order) => {
    const { name = "", image = null, parentId = null } = findCategoryInTree(categories, categoryId) ?? {};

    return {
      id: `${OFFLINE_TEMP_PREFIX}menu-link:${menuId}:${categoryId}:${order}`,
      menuId,
      categoryId,
      order,
      category: { id: categoryId, name, image, parentId },
    };
  });
}

/** A product that is in the menu already keeps its price and its visibility. */
function buildMenuEntries(
  menuId: string,
  productIds: readonly string[],
  known: readonly MenuProductOverride[],
): MenuProductOverride[] {
  const products = new Map(
    readAdminCache<AdminProduct[]>(ADMIN_CACHES.products, []).map((product) => [product.id, product]),
  );
  const entries = new Map(known.map((entry) => [entry.productId, entry]));

  return productIds.map((productId) => {
    const entry = entries.get(productId);
    const { name = "", price = 0, image = null, categoryId = "" } = products.get(productId) ?? entry?.product ?? {};

    return {
      id: entry?.id ?? `${OFFLINE_TEMP_PREFIX}menu-product:${menuId}:${productId}`,
      menuId,
      productId,
      priceOverride: entry?.priceOverride ?? null,
      isVisible: entry?.isVisible ?? true,
      product: { id: productId, name, price, image, categoryId },
    };
  });
}

function buildTempMenu({ categoryIds = [], productIds = [], ...fields }: MenuInput & { name: string }): Menu {
  const id = makeOfflineTempId("menu");
  const now = new Date().toISOString();

  return {
    id,
    restaurantId: "",
    description: null,
    image: null,
    position: 0,
    active: true,
    scheduleEnabled: false,
    scheduleFrom: null,
    scheduleTo: null,
    scheduleDays: [],
    ...fields,
    categoryLinks: buildMenuLinks(id, categoryIds),
    productOverrides: buildMenuEntries(id, productIds, []),
    createdAt: now,
    updatedAt: now,
  };
}

export async function createMenu(input: MenuInput & { name: string }): Promise<Menu> {
  const optimistic = buildTempMenu(input);
  const answer = await sendOrQueueAdminMutation(
    "post",
    PATH,
    input,
    { menu: optimistic },
    { entityKind: "menu", tempId: optimistic.id, responseKey: "menu" },
  );
  const menu = normalizeRegisterMenu<Menu>(answer.menu);
  change((menus) => appended(menus, menu));
  return menu;
}

export async function updateMenu(id: string, changes: Edit<MenuInput>): Promise<Menu> {
  const { categoryIds, productIds, ...fields } = withoutStart(changes);
  const before = changes.ours?.startedFrom?.productIds;
  const chosen = isSameJson(productIds, before) ? undefined : productIds;
  const known = cachedMenu(id) ?? buildTempMenu({ ...fields, name: changes.name ?? "Menu" });
  const optimistic: Menu = {
    ...known,
    ...fields,
    id,
    updatedAt: new Date().toISOString(),
    categoryLinks: categoryIds ? buildMenuLinks(id, categoryIds) : (known.categoryLinks ?? []),
    productOverrides: chosen ? buildMenuEntries(id, chosen, known.productOverrides) : known.productOverrides,
  };

  const readNow = async () => {
    const now = (await readListOrNone(PATH, "menus")).find((menu) => menu.id === id);
    if (!now) return undefined;
    const links = [...(now as unknown as Menu).categoryLinks].sort((one, other) => one.order - other.order);
    return { ...now, categoryIds: links.map(({ categoryId }) => categoryId) };
  };

  const answer = await sendOrQueueAdminMutation("put", `${PATH}/${id}`, changes, { menu: optimistic }, { readNow });
  const menu = normalizeRegisterMenu<Menu>(answer.menu);
  change((menus) => menus.map((entry) => (entry.id === id ? menu : entry)));
  // Our back end has laid them over what colleagues have chosen meanwhile.
  if (chosen && answer.menu !== optimistic && !knowsAdditions()) await syncMenuEntries(id, before ?? [], chosen);
  return menu;
}

export async function deleteMenu(id: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/${id}`);
  change((menus) => withoutId(menus, id));
}

export async function reorderMenus(menuIds: string[]): Promise<void> {
  await sendOrQueueAdminMutation("put", `${PATH}/reorder`, { menuIds });
  const places = new Map(menuIds.map((id, position) => [id, position]));
  change((menus) =>
    menus
      .map((menu) => ({ ...menu, position: places.get(menu.id) ?? menu.position }))
      .sort((a, b) => a.position - b.position),
  );
}

/** The entries of one menu. A failure is a failure: whoever took it for "none" would wipe every price of the menu. */
export async function fetchMenuOverrides(id: string): Promise<MenuProductOverride[]> {
  if (isTemporary(id)) return cachedMenu(id)?.productOverrides ?? [];
  return (await readListOrNone(`${PATH}/${id}/overrides`, "overrides")) as unknown as MenuProductOverride[];
}

const changeEntries = (menuId: string, edit: (entries: MenuProductOverride[]) => MenuProductOverride[]) =>
  change((menus) =>
    menus.map((menu) =>
      menu.id === menuId
        ? { ...menu, productOverrides: edit(menu.productOverrides ?? []), updatedAt: new Date().toISOString() }
        : menu,
    ),
  );

/** With `before`, a colleague's change of what was not edited here stays. */
export async function upsertMenuOverride(
  id: string,
  input: MenuOverrideInput,
  before?: Partial<Omit<MenuOverrideInput, "productId">>,
): Promise<MenuProductOverride> {
  const { productId: _product, ...fields } = input;
  const body = before ? { ...input, ...withStart(fields, before) } : input;
  const [entry] = buildMenuEntries(id, [input.productId], cachedMenu(id)?.productOverrides ?? []);
  const optimistic = { ...entry, ...input } as MenuProductOverride;
  const { override } = await sendOrQueueAdminMutation(
    "put",
    `${PATH}/${id}/overrides`,
    body,
    { override: optimistic },
    {
      readNow: async () => {
        const now = (await fetchMenuOverrides(id)).find(({ productId }) => productId === input.productId);
        return now && entryInput(input.productId, now);
      },
    },
  );

  changeEntries(id, (entries) =>
    entries.some(({ productId }) => productId === input.productId)
      ? entries.map((known) => (known.productId === input.productId ? override : known))
      : [...entries, override],
  );
  return override;
}

export async function deleteMenuOverride(id: string, productId: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/${id}/overrides/${productId}`);
  changeEntries(id, (entries) => entries.filter((entry) => entry.productId !== productId));
}

/**
 * After a menu was saved with the `chosen` products, writes their entries: only our back end does that by itself. For a
 * save that waits for the server, the queue does it.
 */
export async function syncMenuEntries(id: string, before: readonly string[], chosen: readonly string[]): Promise<void> {
  if (isTemporary(id)) return;
  const { written, removed } = entryChanges(await fetchMenuOverrides(id), before, chosen);
  await eachOf(written, (entry) => upsertMenuOverride(id, entry));
  await eachOf(removed, (productId) => deleteMenuOverride(id, productId));
}

/**
 * The entries as the server has them, else as this menu was last seen. A menu whose entries nobody knows is a failure.
 */
export async function readMenuEntries(menu: Menu): Promise<MenuProductOverride[]> {
  try {
    return await fetchMenuOverrides(menu.id);
  } catch (error) {
    if (menu.productOverrides.length > 0 && isRetriableAdminError(error)) return menu.productOverrides;
    throw error;
  }
}
