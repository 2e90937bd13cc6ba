import type { MenuCategory, OptionItem, Product } from "@/core/menu/menu";
import { flattenCatalogItems } from "../catalog/catalogHelpers";

let productsById: ReadonlyMap<string, Product> = new Map();

/** Lets an option open the options of the product it stands for. Each menu load replaces the index. */
export function indexCatalogProducts(categories: readonly MenuCategory[]): void {
  productsById = new Map(flattenCatalogItems(categories).map((item) => [item.id, item]));
}

/** The dish that an option stands for, where something of it can be chosen. */
export function linkedProduct({ productId }: OptionItem): Product | undefined {
  const product = productId ? productsById.get(productId) : undefined;
  return product?.optionGroups.some(({ items }) => items.length > 0) ? product : undefined;
}

export const hasOptionGroups = (product: Pick<Product, "optionGroups"> | null | undefined): boolean =>
  (product?.optionGroups?.length ?? 0) > 0;

/** The product under that id when it has options to choose. */
export function optionsProductById(products: ReadonlyMap<string, Product>, id: string): Product | undefined {
  const product = products.get(id);
  return hasOptionGroups(product) ? product : undefined;
}
