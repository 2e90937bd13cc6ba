import { useState } from "react";
import type { MenuSettings } from "@/back_office/shared/catalogue/menuSettings";
import { type AdminCategory, type AdminProduct, categoryBranchIds } from "@/back_office/shared/catalogue/records";
import { overOthers } from "@/core/lib/edits";
import { isSameJson } from "@/core/lib/json";
import { owesNoVat } from "@/pricing/vatCountries";
import { PRODUCT_FORM_DEFAULTS, productForm, type ProductFormState, type ProductTabProps } from "./productForm";

interface ProductFormOptions {
  /** None for a new product. */
  product: AdminProduct | undefined;
  /** Every one of the restaurant. */
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  defaultCategoryId: string;
  settings: MenuSettings;
}

/**
 * The rate that all articles of a category have: a new wine is taxed as the others, and not as a dish. Where there are
 * none yet, those of its subcategories tell, or else those around it.
 */
export function sharedVatRate(
  categoryId: string,
  products: readonly AdminProduct[],
  categories: readonly AdminCategory[],
): number | undefined {
  const parentId = categories.find(({ id }) => id === categoryId)?.parentId;
  const places = [
    new Set([categoryId]),
    ...[categoryId, parentId ?? ""].map((id) => categoryBranchIds(categories, id)),
  ];
  const [rates] = places
    .map((ids) => new Set(products.filter((each) => ids.has(each.categoryId)).map(({ vatRate }) => vatRate)))
    .filter(({ size }) => size > 0);

  return rates?.size === 1 ? [...rates][0] : undefined;
}

/** The fields of the product editor. The latest record of the same product changes only what nobody has edited. */
export function useProductForm({ product, products, categories, defaultCategoryId, settings }: ProductFormOptions) {
  const { defaultVatRate } = settings;
  const [loaded, setLoaded] = useState<ProductFormState>(() =>
    // Without a rate until somebody chooses one: it goes by the category, which may be chosen last.
    product ? productForm(product) : { ...PRODUCT_FORM_DEFAULTS, categoryId: defaultCategoryId, vatRate: "" },
  );
  const [edited, setEdited] = useState(loaded);
  const [lastProduct, setLastProduct] = useState(product);

  if (product && lastProduct !== product) {
    const latest = productForm(product);
    setLastProduct(product);
    setLoaded(latest);
    setEdited(overOthers(loaded, edited, latest) as ProductFormState);
  }

  const [usualRate, setUsualRate] = useState(defaultVatRate);
  // The restaurant's settings may come late. They change no article that somebody is writing.
  if (usualRate !== defaultVatRate && edited.name === "" && edited.price === "") setUsualRate(defaultVatRate);

  // Of a business that owes no VAT any more, the articles from before keep theirs.
  const sharedRate = owesNoVat(settings) ? undefined : sharedVatRate(edited.categoryId, products, categories);
  const form = edited.vatRate ? edited : { ...edited, vatRate: String(sharedRate ?? usualRate) };
  const set: ProductTabProps["set"] = (field, value) => setEdited((current) => ({ ...current, [field]: value }));

  return { form, set, loaded, isDirty: !isSameJson(edited, loaded), noteSaved: () => setLoaded(edited) };
}
