import type { Menu, MenuProductOverride } from "@/back_office/shared/catalogue/menus";
import { type AdminCategory, type AdminProduct, categoryBranchIds } from "@/back_office/shared/catalogue/records";
import { textFinder } from "@/core/lib/text";
import { toggled } from "@/core/lib/toggled";
import { isProductInCategories, menuTopCategoryIds, menuVisibleProductIds } from "@/pricing/menuSelection";

/** What a menu is made of while it is edited. */
export interface MenuSelection {
  categoryIds: string[];
  productIds: string[];
}

interface Catalogue {
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
}

const topCategories = (categories: readonly AdminCategory[]) => categories.filter(({ parentId }) => !parentId);

/** Category id → what is listed in it or below it. */
export function productsByBranch(
  { categories, products }: Catalogue,
  ids: readonly string[],
): Map<string, AdminProduct[]> {
  return new Map(
    ids.map((id) => {
      const branch = categoryBranchIds(categories, id);
      return [id, products.filter((product) => isProductInCategories(product, branch))];
    }),
  );
}

/** The products of the linked categories, and those that the menu names itself. */
export function menuSelection(
  menu: Menu | undefined,
  entries: readonly MenuProductOverride[],
  catalogue: Catalogue,
): MenuSelection {
  if (!menu) return { categoryIds: [], productIds: [] };
  const categoryIds = menuTopCategoryIds(
    { categoryLinks: [...(menu.categoryLinks ?? [])].sort((a, b) => a.order - b.order) },
    catalogue.categories,
  );
  const linked = [...productsByBranch(catalogue, categoryIds).values()].flat().map(({ id }) => id);

  return {
    categoryIds,
    productIds: [...new Set([...linked, ...menuVisibleProductIds({ productOverrides: [...entries] })])],
  };
}

/** A menu may still name articles that were deleted since. */
export function countMenuProducts(menu: Menu, catalogue: Catalogue): number {
  const chosen = new Set(menuSelection(menu, menu.productOverrides, catalogue).productIds);
  return catalogue.products.filter(({ id }) => chosen.has(id)).length;
}

/** The top categories of which everything is chosen; an empty one is chosen by itself. */
export function deriveMenuCategoryIds({ categoryIds, productIds }: MenuSelection, catalogue: Catalogue): string[] {
  const chosen = new Set(productIds);
  const ids = topCategories(catalogue.categories).map(({ id }) => id);
  const inBranch = productsByBranch(catalogue, ids);

  return ids.filter((id) => {
    const products = inBranch.get(id) ?? [];
    return products.length > 0 ? products.every((product) => chosen.has(product.id)) : categoryIds.includes(id);
  });
}

export interface SelectionRow {
  category: AdminCategory;
  /** Those that the search finds. */
  products: AdminProduct[];
}

export function menuSelectionRows(catalogue: Catalogue, search: string): SelectionRow[] {
  const isFound = textFinder(search.trim());
  const names = new Map(catalogue.categories.map(({ id, name }) => [id, name]));
  const tops = topCategories(catalogue.categories);
  const inBranch = productsByBranch(
    catalogue,
    tops.map(({ id }) => id),
  );

  return tops
    .map((category) => ({
      category,
      products: (inBranch.get(category.id) ?? [])
        .filter((product) => isFound(product.name) || isFound(category.name) || isFound(names.get(product.categoryId)))
        .sort((a, b) => a.order - b.order || a.name.localeCompare(b.name)),
    }))
    .filter(({ category, products }) => products.length > 0 || isFound(category.name));
}

/**
 * After something was unticked, only categories that were chosen before may stay: one whose products all happen to be
 * ticked is not added.
 */
function without(selection: MenuSelection, productIds: string[], catalogue: Catalogue): MenuSelection {
  const categoryIds = deriveMenuCategoryIds({ ...selection, productIds }, catalogue).filter((id) =>
    selection.categoryIds.includes(id),
  );

  return { productIds, categoryIds };
}

const withMore = (selection: MenuSelection, productIds: string[], catalogue: Catalogue): MenuSelection => ({
  productIds,
  categoryIds: deriveMenuCategoryIds({ ...selection, productIds }, catalogue),
});

export function toggleProduct(selection: MenuSelection, id: string, catalogue: Catalogue): MenuSelection {
  const change = selection.productIds.includes(id) ? without : withMore;
  return change(selection, toggled(selection.productIds, id), catalogue);
}

/** All that the row shows, on or off; an empty category by itself. */
export function toggleRow(
  selection: MenuSelection,
  { category, products }: SelectionRow,
  catalogue: Catalogue,
): MenuSelection {
  if (products.length === 0) return { ...selection, categoryIds: toggled(selection.categoryIds, category.id) };

  const shown = new Set(products.map(({ id }) => id));
  const isAllOn = products.every(({ id }) => selection.productIds.includes(id));
  const others = selection.productIds.filter((id) => !shown.has(id));
  return isAllOn ? without(selection, others, catalogue) : withMore(selection, [...others, ...shown], catalogue);
}
