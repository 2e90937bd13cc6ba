import type { MenuCategory, Product } from "@/core/menu/menu";

export interface FlatCategory {
  id: string;
  name: string;
  /** 0 for a top-level category. */
  depth: number;
}

export interface FlatProduct {
  id: string;
  name: string;
  categoryId: string;
  categoryName: string;
  /** The products that can be chosen in a formula. */
  choiceProductIds?: string[];
  /** It has such choices, and somebody cooks it all the same: a steak whose side is an article. */
  isDish?: true;
}

export const flattenMenuCategories = (categories: readonly MenuCategory[], depth = 0): FlatCategory[] =>
  categories.flatMap(({ id, name, children }) => [
    { id, name, depth },
    ...flattenMenuCategories(children ?? [], depth + 1),
  ]);

export function choiceProductIdsOf(product: Pick<Product, "optionGroups">): string[] | undefined {
  const ids = (product.optionGroups ?? [])
    .flatMap(({ items }) => items)
    .flatMap(({ productId }) => (productId ? [productId] : []));

  return ids.length > 0 ? [...new Set(ids)] : undefined;
}

/** More is chosen of it than articles, such as how it is cooked. */
const isDish = ({ optionGroups = [] }: Pick<Product, "optionGroups">): boolean =>
  optionGroups.some(({ items }) => items.length > 0 && !items.some(({ productId }) => productId));

interface Listing {
  product: Product;
  category: MenuCategory;
}

const listings = (categories: readonly MenuCategory[]): Listing[] =>
  categories.flatMap((category) => [
    ...category.items.map((product) => ({ product, category })),
    ...listings(category.children ?? []),
  ]);

/** Every product once, under its own category when it is listed there. */
export function flattenMenuProducts(categories: readonly MenuCategory[]): FlatProduct[] {
  const isGuest = ({ product, category }: Listing) => Boolean(product.categoryId) && product.categoryId !== category.id;
  const all = listings(categories);
  const taken = new Map<string, FlatProduct>();

  for (const { product, category } of [...all.filter((listing) => !isGuest(listing)), ...all.filter(isGuest)]) {
    if (taken.has(product.id)) continue;
    const choiceProductIds = choiceProductIdsOf(product);
    taken.set(product.id, {
      id: product.id,
      name: product.name,
      categoryId: category.id,
      categoryName: category.name,
      ...(choiceProductIds ? { choiceProductIds, ...(isDish(product) ? { isDish: true } : {}) } : {}),
    });
  }

  return [...taken.values()];
}
