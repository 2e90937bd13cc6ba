import { isProductAvailable } from "@/core/menu/availability";
import { flattenCategories, type MenuCategory, type Product } from "@/core/menu/menu";
import { currentTime } from "@/core/time/clock";
import { isWithinSchedule } from "@/pricing/schedule";

/** The hours at which a product sells, when the server sends them. */
interface ProductSchedule {
  availableFrom?: string | null;
  availableTo?: string | null;
  availableDays?: number[] | null;
}

/** A titled block of tiles. */
export interface CatalogSection {
  id: string;
  title: string;
  items: Product[];
}

export const uniqueById = <T extends { id: string }>(items: readonly T[]): T[] => {
  const byId = new Map<string, T>();
  for (const item of items) if (!byId.has(item.id)) byId.set(item.id, item);
  return [...byId.values()];
};

/** Every product of the tree once. */
export const flattenCatalogItems = (categories: readonly MenuCategory[]): Product[] =>
  uniqueById(flattenCategories(categories).flatMap((category) => category.items));

export const findCatalogProduct = (categories: readonly MenuCategory[], id: string): Product | undefined => {
  for (const category of categories) {
    const found = category.items.find((item) => item.id === id) ?? findCatalogProduct(category.children ?? [], id);
    if (found) return found;
  }

  return undefined;
};

/** Whether the product may be sold at that moment: active, in stock and within its hours. */
export const isProductAvailableNow = (product: Product & ProductSchedule, now: Date = currentTime()): boolean =>
  isProductAvailable(product, now) &&
  isWithinSchedule(product.availableFrom, product.availableTo, product.availableDays, now);

/** Top-level categories with what can be sold now, that of their sub-categories included; empty ones are left out. */
export const availableTopCategories = (
  categories: readonly MenuCategory[],
  now: Date = currentTime(),
): MenuCategory[] =>
  categories
    .map((category) => ({
      ...category,
      items: flattenCatalogItems([category]).filter((item) => isProductAvailableNow(item, now)),
    }))
    .filter((category) => category.items.length > 0);

/** The sub-categories that have something to show. */
export const activeChildCategories = (
  category: MenuCategory | null | undefined,
): Array<MenuCategory & { activeItemCount: number }> =>
  (category?.children ?? [])
    .map((child) => ({ ...child, activeItemCount: child.items.filter((item) => item.active).length }))
    .filter((child) => child.activeItemCount > 0);

export const categorySections = (categories: readonly MenuCategory[]): CatalogSection[] =>
  categories
    .map((category) => ({
      id: category.id,
      title: category.name,
      items: flattenCatalogItems([category]).filter((item) => item.active),
    }))
    .filter((section) => section.items.length > 0);
