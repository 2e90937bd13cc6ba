import { createCategory } from "@/back_office/shared/catalogue/categories";
import { getDuplicateNameConflict } from "@/back_office/shared/catalogue/duplicateName";
import { createProduct, type NewProduct } from "@/back_office/shared/catalogue/products";
import { tr } from "@/i18n";
import { alcoholRateOf } from "@/pricing/vatCountries";
import { indexCatalogue } from "../../tools/catalogueIndex";
import type { StarterMenuTemplate } from "./starterMenuTemplates";

/** Somebody may have just made it on another till. */
async function createUnlessThere(product: NewProduct): Promise<boolean> {
  try {
    await createProduct(product);
    return true;
  } catch (error) {
    if (getDuplicateNameConflict(error)) return false;
    throw error;
  }
}

/**
 * Puts a template on the menu and gives back how many products it made. After a failure it goes on where it stopped.
 */
export async function applyTemplate(
  template: StarterMenuTemplate,
  onProgress: (text: string) => void,
): Promise<number> {
  const index = await indexCatalogue();
  let created = 0;

  for (const [order, { name, products }] of template.categories.entries()) {
    onProgress(tr("Création « {{p0}} »...", { p0: name }));
    let categoryId = index.categoryId(name);

    if (categoryId === undefined) {
      const category = await createCategory({ name, order });
      index.addCategory(category);
      categoryId = category.id;
    }

    for (const [place, { name: product, price, description = null, isAlcohol }] of products.entries()) {
      if (index.hasProduct(categoryId, product)) continue;
      onProgress(tr("Ajout « {{p0}} »...", { p0: product }));
      const vat = isAlcohol ? { vatRate: alcoholRateOf(index.settings) } : {};
      if (await createUnlessThere({ name: product, price, description, categoryId, order: place, ...vat }))
        created += 1;
    }
  }

  return created;
}
