import { type Menu, menuBranchIds } from "@/back_office/shared/catalogue/menus";
import { type AdminCategory, type AdminProduct, categoryBranchIds } from "@/back_office/shared/catalogue/records";
import { searchMatcher } from "@/back_office/shared/catalogue/search";
import { isProductAvailable } from "@/core/menu/availability";
import { atMenuPrices, isProductInCategories, menuVisibleProductIds } from "@/pricing/menuSelection";

export type StatusFilter = "all" | "available" | "unavailable";
export type SortKey = "photo" | "name" | "category" | "price";
export type Sort = { key: SortKey; direction: "asc" | "desc" } | undefined;

export interface ArticleFilters {
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  menus: readonly Menu[];
  filterMenuId: string | undefined;
  filterCatId: string | undefined;
  filterStatus: StatusFilter;
  search: string;
}

export function filterProducts({
  products,
  categories,
  menus,
  filterMenuId,
  filterCatId,
  filterStatus,
  search,
}: ArticleFilters): AdminProduct[] {
  const menu = menus.find(({ id }) => id === filterMenuId);
  const ofMenu = menu && {
    products: new Set(menuVisibleProductIds(menu)),
    categories: menuBranchIds(menu, categories),
  };
  const branch = filterCatId === undefined ? undefined : categoryBranchIds(categories, filterCatId);
  const names = new Map(categories.map(({ id, name }) => [id, name]));
  const matches = searchMatcher(search);

  return atMenuPrices(products, menu).filter((product) => {
    if (ofMenu && !ofMenu.products.has(product.id) && !isProductInCategories(product, ofMenu.categories)) return false;
    if (branch && !isProductInCategories(product, branch)) return false;
    if (filterStatus !== "all" && isProductAvailable(product) !== (filterStatus === "available")) return false;

    return matches([
      product.name,
      product.description,
      names.get(product.categoryId) ?? product.category?.name,
      ...product.optionGroups.map(({ name }) => name),
    ]);
  });
}

const shownPrice = ({ isPromo, promoPrice, price }: AdminProduct) => (isPromo ? (promoPrice ?? price) : price);
const collator = new Intl.Collator("fr", { sensitivity: "base" });

export function sortProducts(
  products: readonly AdminProduct[],
  categories: readonly AdminCategory[],
  sort: Sort,
): AdminProduct[] {
  if (!sort) return [...products];

  const names = new Map(categories.map(({ id, name }) => [id, name]));
  const categoryName = ({ categoryId }: AdminProduct) => names.get(categoryId) ?? "";
  const compare: Record<SortKey, (a: AdminProduct, b: AdminProduct) => number> = {
    photo: (a, b) => Number(Boolean(b.image)) - Number(Boolean(a.image)),
    name: (a, b) => collator.compare(a.name, b.name),
    category: (a, b) => collator.compare(categoryName(a), categoryName(b)),
    price: (a, b) => shownPrice(a) - shownPrice(b),
  };
  const direction = sort.direction === "asc" ? 1 : -1;
  return [...products].sort((a, b) => direction * compare[sort.key](a, b));
}

/** One press after the other: up, down, as it was. */
export function nextSortState(sort: Sort, key: SortKey): Sort {
  if (sort?.key !== key) return { key, direction: "asc" };
  return sort.direction === "asc" ? { key, direction: "desc" } : undefined;
}

export const productCountLabel = (search: string, shown: number, total: number): string =>
  search.trim() ? `${shown}/${total}` : `${total}`;

export interface CategoryChip {
  id: string;
  name: string;
  count: number;
}

function chip(
  category: AdminCategory,
  categories: readonly AdminCategory[],
  products: readonly AdminProduct[],
): CategoryChip {
  const branch = categoryBranchIds(categories, category.id);

  return {
    id: category.id,
    name: category.name,
    count: products.filter(({ categoryId }) => branch.has(categoryId)).length,
  };
}

export const topCategoryChips = (
  categories: readonly AdminCategory[],
  products: readonly AdminProduct[],
): CategoryChip[] =>
  categories.filter(({ parentId }) => !parentId).map((category) => chip(category, categories, products));

export function subcategoryChips(
  categories: readonly AdminCategory[],
  products: readonly AdminProduct[],
  filterCatId: string | undefined,
) {
  const chosen = categories.find(({ id }) => id === filterCatId);
  if (!chosen) return undefined;

  const hasChildren = categories.some(({ parentId }) => parentId === chosen.id);
  const parent = hasChildren ? chosen : categories.find(({ id }) => id === chosen.parentId);
  if (!parent) return undefined;

  const items = categories
    .filter(({ parentId }) => parentId === parent.id)
    .map((category) => chip(category, categories, products));

  return items.length > 0 ? { parentId: parent.id, parentName: parent.name, items } : undefined;
}

/** The products of each category in the chosen one's branch, in the order of the list. */
export function reorderGroupsByCategory(
  products: readonly AdminProduct[],
  categories: readonly AdminCategory[],
  filterCatId: string,
): Array<{ categoryId: string; productIds: string[] }> {
  const branch = categoryBranchIds(categories, filterCatId);
  const groups = new Map<string, string[]>();
  for (const { id, categoryId } of products)
    if (branch.has(categoryId)) groups.set(categoryId, [...(groups.get(categoryId) ?? []), id]);
  return [...groups].map(([categoryId, productIds]) => ({ categoryId, productIds }));
}
