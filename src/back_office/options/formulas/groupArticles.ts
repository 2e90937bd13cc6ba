import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { textFinder } from "@/core/lib/text";
import type { FormulaGroup } from "@/pricing/formulaEngine";
import { type CategoryOption, chainOf, type MenuCatalogue } from "../shared/catalogueTree";

/** The articles that a group covers: those it names, and all below its categories. */
export const productsOfGroup = (
  { productIds, categoryIds }: Pick<FormulaGroup, "productIds" | "categoryIds">,
  { products, chains }: MenuCatalogue,
): AdminProduct[] =>
  products.filter(
    (product) =>
      productIds.includes(product.id) ||
      (categoryIds.length > 0 && [...chainOf(product, chains)].some((id) => categoryIds.includes(id))),
  );

export function countArticles({ products, chains }: MenuCatalogue): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const product of products) for (const id of chainOf(product, chains)) counts.set(id, (counts.get(id) ?? 0) + 1);
  return counts;
}

/** The rows of the picker: what a search finds with all that is above it, else what is unfolded. */
export function visiblePickerCategories(
  categories: readonly CategoryOption[],
  search: string,
  unfolded: ReadonlySet<string>,
): CategoryOption[] {
  if (search.trim() === "") return categories.filter(({ above }) => above.every(({ id }) => unfolded.has(id)));
  const isFound = textFinder(search.trim());
  const found = new Set(
    categories
      .filter(({ name }) => isFound(name))
      .flatMap(({ id, above }) => [id, ...above.map((category) => category.id)]),
  );

  return categories.filter(({ id }) => found.has(id));
}
