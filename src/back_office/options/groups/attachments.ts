/*
 * Works out what offers an option group and uses that for labels and search. Links hold ids, which
 * are matched against the loaded categories and articles to get names. The label and the search
 * both build on those names, while the list of offering articles works on ids and also follows
 * categories.
 */
import { OPTION_TYPE_LABELS } from "@/back_office/shared/catalogue/optionTypes";
import type { AdminCategory, AdminOptionGroup, AdminProduct } from "@/back_office/shared/catalogue/records";
import { searchMatcher } from "@/back_office/shared/catalogue/search";
import { tr } from "@/i18n";
import { isProductInCategories } from "@/pricing/menuSelection";

/**
 * Display names, not ids. A link whose record is not in the loaded lists is left out.
 */
export interface Attachments {
  categories: string[];
  products: string[];
}

/**
 * Sorts in place, so it must be given an array that nobody else holds; both callers pass a fresh
 * one from flatMap.
 */
const sorted = (names: string[]) => names.sort((a, b) => a.localeCompare(b, "fr"));

/** What offers the group, by name. */
export const groupAttachments = (
  group: AdminOptionGroup,
  categories: readonly AdminCategory[],
  products: readonly AdminProduct[],
): Attachments => ({
  categories: sorted(
    (group.categories ?? []).flatMap(({ categoryId }) => categories.find(({ id }) => id === categoryId)?.name ?? []),
  ),
  products: sorted(
    (group.products ?? []).flatMap(({ productId }) => products.find(({ id }) => id === productId)?.name ?? []),
  ),
});

const MAX_ATTACHMENT_NAMES = 3;

/**
 * Up to three names are shown in full, categories first. Five names give the first two and "+3";
 * the cut keeps two, so the remainder is at least 2.
 */
export function attachmentLabel({ categories, products }: Attachments): string {
  const names = [...categories.map((name) => `${tr("Catégorie")} ${name}`), ...products];

  return names.length <= MAX_ATTACHMENT_NAMES
    ? names.join(", ")
    : `${names.slice(0, 2).join(", ")} +${names.length - 2}`;
}

/** The articles that offer the group, by themselves or through one of their categories. */
export function offeringProductIds(
  { categories = [], products: links = [] }: Pick<AdminOptionGroup, "categories" | "products">,
  products: readonly AdminProduct[],
): string[] {
  const categoryIds = new Set(categories.map(({ categoryId }) => categoryId));
  const through = products.filter((product) => isProductInCategories(product, categoryIds)).map(({ id }) => id);
  // An article linked directly and also through a category appears once. Direct links come first
  // and are kept even if the article is not in products.
  return [...new Set([...links.map(({ productId }) => productId), ...through])];
}

export function findGroups(
  groups: readonly AdminOptionGroup[],
  categories: readonly AdminCategory[],
  products: readonly AdminProduct[],
  search: string,
): AdminOptionGroup[] {
  // A blank search returns a copy of the whole list in its existing order.
  if (search.trim() === "") return [...groups];
  const matches = searchMatcher(search);

  return groups.filter((group) => {
    const attached = groupAttachments(group, categories, products);

    // The names of options, categories and articles count too, so searching for an article finds
    // the groups linked to it directly.
    return matches([
      group.name,
      group.description,
      group.notes,
      OPTION_TYPE_LABELS[group.type]?.() ?? group.type,
      ...group.items.map(({ name }) => name),
      ...attached.categories,
      ...attached.products,
    ]);
  });
}
