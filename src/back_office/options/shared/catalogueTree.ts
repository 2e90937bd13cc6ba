import { type CategoryOption, categoryOptions } from "@/back_office/shared/catalogue/categoryOptions";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";

export { type CategoryOption, categoryOptions };

/** The categories that list a product themselves. */
export const categoryIdsOf = ({
  categoryId,
  categoryLinks,
}: Pick<AdminProduct, "categoryId" | "categoryLinks">): string[] =>
  [...new Set([categoryId, ...categoryLinks.map((link) => link.categoryId)])].filter(Boolean);

/** A category as it is named where it stands alone. */
export function categoryLabel({ name, above }: Pick<CategoryOption, "name" | "above">): string {
  const parent = above.at(-1);
  return parent ? `${parent.name} › ${name}` : name;
}

/** What a product belongs to: its categories and everything above them. */
export type CategoryChains = ReadonlyMap<string, readonly string[]>;

export const categoryChains = (categories: readonly CategoryOption[]): CategoryChains =>
  new Map(categories.map(({ id, above }) => [id, [id, ...above.map((category) => category.id)]]));

export const chainOf = (product: AdminProduct, chains: CategoryChains): Set<string> =>
  new Set(categoryIdsOf(product).flatMap((id) => chains.get(id) ?? []));

export interface MenuCatalogue {
  products: readonly AdminProduct[];
  categories: readonly CategoryOption[];
  chains: CategoryChains;
}

/** The catalogue as the forms of this room choose from it. */
export function menuCatalogue(products: readonly AdminProduct[], categories: readonly AdminCategory[]): MenuCatalogue {
  const options = categoryOptions(categories);
  return { products, categories: options, chains: categoryChains(options) };
}
