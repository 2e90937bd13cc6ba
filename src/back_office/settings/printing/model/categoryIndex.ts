import type { FlatCategory, FlatProduct } from "@/settings/printers/menuLists";

/** The menu's tree, for whoever ticks a category and means everything in it. */
export interface CategoryIndex {
  /** The product's category, then its ancestors. */
  chainOf: (product: Pick<FlatProduct, "categoryId">) => readonly string[];
  ancestorsOf: (categoryId: string) => readonly string[];
  hasChildren: (categoryId: string) => boolean;
  /** The products of the category and of all its sub-categories. */
  productsOf: (categoryId: string) => string[];
}

export function categoryChainIndex(
  categories: readonly FlatCategory[],
  products: readonly FlatProduct[],
): CategoryIndex {
  const chains = new Map<string, readonly string[]>();
  const parents = new Set<string>();
  let open: string[] = [];

  for (const { id, depth } of categories) {
    open = [id, ...open.slice(open.length - depth)];
    chains.set(id, open);
    for (const ancestor of open.slice(1)) parents.add(ancestor);
  }

  const chainOf = ({ categoryId }: Pick<FlatProduct, "categoryId">) => chains.get(categoryId) ?? [categoryId];

  return {
    chainOf,
    ancestorsOf: (categoryId) => chains.get(categoryId)?.slice(1) ?? [],
    hasChildren: (categoryId) => parents.has(categoryId),
    productsOf: (categoryId) => products.filter((product) => chainOf(product).includes(categoryId)).map(({ id }) => id),
  };
}
