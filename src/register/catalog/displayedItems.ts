import { textFinder } from "@/core/lib/text";
import type { Combo, MenuCategory, Product } from "@/core/menu/menu";
import { tr } from "@/i18n";
import { categorySubtreeIds, type Menu, onlySoldText } from "@/pricing/menuSelection";
import { flattenCatalogItems, uniqueById } from "./catalogHelpers";

interface Shown {
  search: string;
  activeCategory: MenuCategory | null | undefined;
  activeSubCatId: string | null | undefined;
}

/** A search looks through everything; else the open category or sub-category shows its own products. */
export function getDisplayedItems({
  search,
  activeCategory,
  activeSubCatId,
  visibleMenuItems,
}: Shown & { visibleMenuItems: readonly Product[] }): Product[] {
  if (search.trim() !== "") {
    const isFound = textFinder(search.trim());
    return uniqueById(visibleMenuItems.filter((item) => item.active && isFound(item.name)));
  }

  const category = activeSubCatId
    ? activeCategory?.children?.find((child) => child.id === activeSubCatId)
    : activeCategory;

  return uniqueById((category?.items ?? []).filter((item) => item.active));
}

/** A combo is shown in the category of the products of its first step. */
function homeCategories(combo: Combo): string[] {
  const steps = [...combo.steps].sort((a, b) => a.order - b.order);

  for (const step of steps) {
    const ids = step.products.map(({ product }) => product.categoryId).filter(Boolean);
    if (ids.length > 0) return ids;
  }

  return [];
}

export function getDisplayedCombos({
  combos,
  search,
  activeCategory,
  activeSubCatId,
}: Shown & { combos: readonly Combo[] }): Combo[] {
  if (search.trim() !== "") {
    const isFound = textFinder(search.trim());

    return combos.filter(
      (combo) =>
        isFound(combo.name) ||
        combo.steps.some((step) => isFound(step.name) || step.products.some(({ product }) => isFound(product.name))),
    );
  }

  if (!activeCategory) return [];
  const wanted = activeSubCatId
    ? new Set([activeSubCatId])
    : new Set([...categorySubtreeIds(activeCategory), ...(activeCategory.standsFor ?? [])]);

  return combos.filter((combo) => homeCategories(combo).some((id) => wanted.has(id)));
}

export const hasCatalogResults = (counts: {
  displayedItemsCount: number;
  filteredCombosCount: number;
  displayedSubCategoriesCount: number;
}): boolean =>
  counts.displayedItemsCount > 0 || counts.filteredCombosCount > 0 || counts.displayedSubCategoriesCount > 0;

export const emptyCatalogMessage = ({ search, rawSearch }: { search: string; rawSearch: string }): string =>
  search.trim() === "" ? tr("Aucune categorie disponible") : tr('Aucun resultat pour "{{p0}}"', { p0: rawSearch });

/** Why a search finds nothing that the restaurant has all the same: the menus in force leave it out. */
export function leftOutHint(
  search: string,
  categories: readonly MenuCategory[],
  menus: readonly Menu[],
): string | undefined {
  if (search === "" || menus.length === 0) return undefined;
  const isFound = textFinder(search);
  const isKnown = flattenCatalogItems(categories).some((item) => item.active && isFound(item.name));
  return isKnown ? onlySoldText(categories, menus) : undefined;
}
