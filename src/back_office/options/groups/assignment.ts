import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { categoryIdsOf, type CategoryOption } from "../shared/catalogueTree";

export interface CategoryTreeRow {
  id: string;
  name: string;
  depth: number;
  /** The articles that it lists itself, and those with everything below it. */
  productIds: string[];
  treeProductIds: string[];
}

/** The categories as a tree, each with the articles that a tick selects. */
export function categoryTreeRows(
  categories: readonly CategoryOption[],
  products: readonly AdminProduct[],
): CategoryTreeRow[] {
  const listed = new Map<string, string[]>();
  for (const product of products)
    for (const id of categoryIdsOf(product)) listed.set(id, [...(listed.get(id) ?? []), product.id]);

  return categories.map(({ id, name, depth }) => {
    const below = categories.filter(
      (category) => category.id === id || category.above.some((parent) => parent.id === id),
    );

    return {
      id,
      name,
      depth,
      productIds: listed.get(id) ?? [],
      treeProductIds: [...new Set(below.flatMap((category) => listed.get(category.id) ?? []))],
    };
  });
}

/** Takes all of them out when all were chosen, else adds those that are missing. */
export function toggleAll(chosen: readonly string[], ids: readonly string[]): string[] {
  return ids.every((id) => chosen.includes(id))
    ? chosen.filter((id) => !ids.includes(id))
    : [...new Set([...chosen, ...ids])];
}
