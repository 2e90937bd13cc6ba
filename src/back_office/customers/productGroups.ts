import type { CustomerCatalogCategory } from "@/customers/customerService";

export interface ProductGroup {
  id: string;
  /** "Plats › Viandes" for a subcategory. */
  name: string;
  products: CustomerCatalogCategory["products"];
}

/** Each category followed by its subcategories, once each: the server also lists subcategories on their own. */
export function listProductGroups(catalogue: readonly CustomerCatalogCategory[]): ProductGroup[] {
  const below = new Set(catalogue.flatMap(({ children = [] }) => children.map(({ id }) => id)));

  return catalogue
    .filter(({ id }) => !below.has(id))
    .flatMap(({ id, name, products, children = [] }) => [
      { id, name, products: products ?? [] },
      ...children.map((child) => ({ id: child.id, name: `${name} › ${child.name}`, products: child.products ?? [] })),
    ]);
}
