import type { Menu } from "@/back_office/shared/catalogue/menus";
import type { AdminCategory, AdminProduct, CategoryRef } from "@/back_office/shared/catalogue/records";
import { searchMatcher } from "@/back_office/shared/catalogue/search";
import { atMenuPrices, menuTopCategoryIds, menuVisibleProductIds } from "@/pricing/menuSelection";

/** `children-only` shows every subcategory as a card of its own, without products. */
export type TreeVariant = "overview" | "parents-only" | "children-only";

export const treeVariantFlags = (variant: TreeVariant) => ({
  showsInlineProducts: variant !== "children-only",
  allowsInlineSubcategoryCreation: variant === "parents-only",
});

/** A card of the tree, or one of its subcategories. */
export interface TreeNode {
  category: AdminCategory;
  children: TreeNode[];
  /** The products that are listed under it itself. */
  products: AdminProduct[];
}

export interface CategoryTreeModel {
  cards: TreeNode[];
  selectedMenu: Menu | undefined;
  displayedProducts: AdminProduct[];
}

interface TreeInput {
  variant: TreeVariant;
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
  menus: readonly Menu[];
  filterMenuId: string | null;
  search: string;
}

/**
 * The subcategories by what is above them. One whose parent is gone stands at the top: it must not be lost from sight.
 */
function byParent(categories: readonly AdminCategory[]) {
  const ids = new Set(categories.map(({ id }) => id));
  const below = new Map<string | null, AdminCategory[]>();

  for (const category of categories) {
    const parentId = category.parentId && ids.has(category.parentId) ? category.parentId : null;
    below.set(parentId, [...(below.get(parentId) ?? []), category]);
  }

  return below;
}

const categoriesOf = (product: AdminProduct): string[] =>
  [...new Set([product.categoryId, ...product.categoryLinks.map((link) => link.categoryId)])].filter(Boolean);

export function categoryTree({
  variant,
  categories,
  products,
  menus,
  filterMenuId,
  search,
}: TreeInput): CategoryTreeModel {
  const below = byParent(categories);
  const selectedMenu = menus.find(({ id }) => id === filterMenuId);
  const linked = new Set(selectedMenu && menuTopCategoryIds(selectedMenu, categories));
  const scope = new Set([...linked].flatMap((id) => [id, ...(below.get(id) ?? []).map((child) => child.id)]));
  const ownProducts = new Set(menuVisibleProductIds(selectedMenu));
  const names = new Map(categories.map(({ id, name }) => [id, name]));
  const matches = searchMatcher(search);
  const displayedProducts = atMenuPrices(products, selectedMenu)
    .filter(
      (product) => !selectedMenu || ownProducts.has(product.id) || categoriesOf(product).some((id) => scope.has(id)),
    )
    .filter((product) =>
      matches([
        product.name,
        product.description,
        product.category?.name ?? names.get(product.categoryId),
        ...product.optionGroups.map(({ name }) => name),
      ]),
    );

  const listed = new Map<string, AdminProduct[]>();

  for (const product of displayedProducts) {
    for (const id of categoriesOf(product)) {
      if (selectedMenu && id !== product.categoryId && !scope.has(id)) continue;
      const list = listed.get(id);
      if (list) list.push(product);
      else listed.set(id, [product]);
    }
  }

  const node = (category: AdminCategory): TreeNode => ({
    category,
    children: (below.get(category.id) ?? []).map(node),
    products: listed.get(category.id) ?? [],
  });
  const touched = new Set(displayedProducts.flatMap(categoriesOf));
  const isOfMenu = ({ category }: TreeNode): boolean => linked.has(category.id) || touched.has(category.id);
  const isShown = (card: TreeNode): boolean => !selectedMenu || [card, ...card.children].some(isOfMenu);
  const top =
    variant === "children-only"
      ? (below.get(null) ?? []).flatMap(({ id }) => below.get(id) ?? [])
      : (below.get(null) ?? []);

  return { cards: top.map(node).filter(isShown), selectedMenu, displayedProducts };
}

/** Everything listed under a card and its subcategories, each product once. */
export const productsUnder = ({ products, children }: TreeNode): AdminProduct[] => [
  ...new Map(
    [...products, ...children.flatMap((child) => child.products)].map((product) => [product.id, product]),
  ).values(),
];

/** The option groups that all the products have. */
export function sharedOptionGroups(products: readonly AdminProduct[]): CategoryRef[] {
  const [first, ...others] = products;

  return (first?.optionGroups ?? []).filter(({ id }) =>
    others.every((product) => product.optionGroups.some((group) => group.id === id)),
  );
}

export function countProductsByCategory(products: readonly AdminProduct[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const { categoryId } of products) counts.set(categoryId, (counts.get(categoryId) ?? 0) + 1);
  return counts;
}
