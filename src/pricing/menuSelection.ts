import { flattenCategories, type MenuCategory, type Product } from "@/core/menu/menu";
import { tr } from "@/i18n";
import { isWithinSchedule } from "./schedule";

export interface MenuProductOverride {
  productId: string;
  /** A number or a numeric text; anything else is no override. */
  priceOverride?: number | string | null;
  /** Only `false` hides. */
  isVisible?: boolean;
}

/** A named selection of the catalogue, in force at certain hours. */
export interface Menu {
  id: string;
  name: string;
  active?: boolean;
  scheduleEnabled?: boolean;
  scheduleFrom?: string | null;
  scheduleTo?: string | null;
  /** 0 is Sunday; empty means every day. */
  scheduleDays?: number[];
  categoryLinks?: Array<{ categoryId: string }>;
  productOverrides: MenuProductOverride[];
}

interface CategoryNode {
  id: string;
  parentId?: string | null;
  children?: readonly CategoryNode[];
}

/** The synthetic category of the products that a menu in force brings by itself. */
const ACTIVE_MENU_CATEGORY_ID = "__active-menu-products";

export const isMenuActiveNow = (menu: Menu, now: Date, timeZone?: string): boolean =>
  menu.active !== false &&
  (!menu.scheduleEnabled || isWithinSchedule(menu.scheduleFrom, menu.scheduleTo, menu.scheduleDays, now, timeZone));

/** The menus that change the register now: one without a schedule never does. */
export const menusInForce = <T extends Menu>(menus: readonly T[], now: Date, timeZone?: string): T[] =>
  menus.filter((menu) => menu.scheduleEnabled && isMenuActiveNow(menu, now, timeZone));

export function parsePriceOverride(value: unknown): number | null {
  if (value === null || value === undefined || (typeof value === "string" && value.trim() === "")) return null;
  const price = typeof value === "number" || typeof value === "string" ? Number(value) : Number.NaN;
  return Number.isFinite(price) && price >= 0 ? price : null;
}

const visibleOverrides = (menu: Pick<Menu, "productOverrides"> | null | undefined) =>
  (menu?.productOverrides ?? []).filter((override) => override.isVisible !== false);

export const menuVisibleProductIds = (menu: Pick<Menu, "productOverrides"> | null | undefined): string[] =>
  visibleOverrides(menu).map((override) => override.productId);

/** Product id → menu price; a later menu wins. */
export function menuPriceOverrides(
  menus: ReadonlyArray<Pick<Menu, "productOverrides"> | null | undefined>,
): Map<string, number> {
  const prices = new Map<string, number>();

  for (const { productId, priceOverride } of menus.flatMap(visibleOverrides)) {
    const price = parsePriceOverride(priceOverride);
    if (price !== null) prices.set(productId, price);
  }

  return prices;
}

/** The articles at what they cost in the menu, where it says so. */
export function atMenuPrices<T extends { id: string; price: number }>(
  products: readonly T[],
  menu: Pick<Menu, "productOverrides"> | undefined,
): T[] {
  const prices = menuPriceOverrides([menu]);

  return products.map((product) => {
    const price = prices.get(product.id);
    return price === undefined ? product : { ...product, price };
  });
}

export const categorySubtreeIds = (category: CategoryNode): Set<string> =>
  new Set(flattenCategories([category]).map(({ id }) => id));

/**
 * The categories that a menu shows whole. The register shows a sub-category with its parent or not at all, so a link to
 * one brings nothing.
 */
export function menuTopCategoryIds(
  { categoryLinks = [] }: Pick<Menu, "categoryLinks">,
  categories: readonly CategoryNode[],
): string[] {
  const parents = new Map(flattenCategories(categories).map(({ id, parentId }) => [id, parentId]));
  return categoryLinks.map(({ categoryId }) => categoryId).filter((id) => !parents.has(parents.get(id) ?? ""));
}

export function menuCategoryIds(menu: Pick<Menu, "categoryLinks">, categories: readonly CategoryNode[]): Set<string> {
  const known = new Map(flattenCategories(categories).map((category) => [category.id, category]));

  return new Set(
    menuTopCategoryIds(menu, categories).flatMap((id) => [...categorySubtreeIds(known.get(id) ?? { id })]),
  );
}

export interface CategorisedProduct {
  id: string;
  categoryId?: string | null;
  categoryLinks?: ReadonlyArray<{ categoryId: string }> | null;
}

export const isProductInCategories = (
  product: Omit<CategorisedProduct, "id">,
  categoryIds: ReadonlySet<string>,
): boolean =>
  (Boolean(product.categoryId) && categoryIds.has(product.categoryId as string)) ||
  (product.categoryLinks ?? []).some((link) => categoryIds.has(link.categoryId));

/** For one article at a time. Only tests call it: the till goes through whole menus. */
export const isProductInMenu = (
  product: CategorisedProduct,
  menu: Menu | null | undefined,
  categories: readonly CategoryNode[],
): boolean =>
  !menu ||
  menuVisibleProductIds(menu).includes(product.id) ||
  isProductInCategories(product, menuCategoryIds(menu, categories));

export const hasSomethingToSell = (category: MenuCategory): boolean =>
  flattenCategories([category]).some(({ items }) => items.some((item) => item.active));

/** Each product on sale, once: it may stand in several categories. */
function productsOnSale(categories: readonly MenuCategory[]): Map<string, Product> {
  const products = new Map<string, Product>();
  for (const item of flattenCategories(categories).flatMap(({ items }) => items))
    if (item.active && !products.has(item.id)) products.set(item.id, item);
  return products;
}

/** The categories of these products, with those above them. */
function categoriesOf(products: readonly Product[], categories: readonly MenuCategory[]): string[] {
  const own = new Set(products.map((product) => product.categoryId));

  return categories.flatMap((category) => {
    const held = [...categorySubtreeIds(category)].filter((id) => own.has(id));
    return held.length > 0 ? [...new Set([category.id, ...held])] : [];
  });
}

/** What each menu brings to sell. One that brings nothing must not empty the register, and is left out. */
function broughtBy(menus: readonly Menu[], categories: readonly MenuCategory[]) {
  const products = productsOnSale(categories);

  return menus
    .map((menu) => {
      const linkedIds = new Set((menu.categoryLinks ?? []).map((link) => link.categoryId));

      return {
        menu,
        categories: categories.filter((category) => linkedIds.has(category.id) && hasSomethingToSell(category)),
        products: menuVisibleProductIds(menu).flatMap((id) => products.get(id) ?? []),
      };
    })
    .filter((each) => each.categories.length > 0 || each.products.length > 0);
}

/** Of the menus in force, those beside which the register sells nothing else: without one it sells everything. */
export const narrowingMenus = (categories: readonly MenuCategory[], menus: readonly Menu[]): Menu[] =>
  broughtBy(menus, categories).map(({ menu }) => menu);

/** Names them with their hours, for whoever looks for something else. */
export function onlySoldText(categories: readonly MenuCategory[], menus: readonly Menu[]): string | undefined {
  const names = narrowingMenus(categories, menus).map(({ name, scheduleFrom, scheduleTo }) =>
    scheduleFrom && scheduleTo ? `${name} (${scheduleFrom}-${scheduleTo})` : name,
  );

  return names.length > 0 ? tr("À cette heure, la caisse ne vend que : {{p0}}.", { p0: names.join(", ") }) : undefined;
}

/** The categories on sale: those that a menu in force links, and first the products that it brings by itself. */
export function activeMenuCategories(categories: readonly MenuCategory[], menus: readonly Menu[]): MenuCategory[] {
  const brought = broughtBy(menus, categories);
  const [first, ...others] = brought;
  if (!first) return [...categories];

  const whole = new Set(brought.flatMap((each) => each.categories));
  const shown = categories.filter((category) => whole.has(category));
  const covered = new Set(
    shown.flatMap((category) => [category.id, ...(category.children ?? []).map((child) => child.id)]),
  );
  const extra = [...new Set(brought.flatMap((each) => each.products))].filter((item) => !covered.has(item.categoryId));
  if (extra.length === 0) return shown;

  const name = others.length === 0 ? first.menu.name : tr("Menus");
  const standsFor = categoriesOf(extra, categories);

  return [
    { id: ACTIVE_MENU_CATEGORY_ID, name, parentId: null, image: null, items: extra, children: [], standsFor },
    ...shown,
  ];
}
