import {
  isTypedPrice,
  isTypedPriceOrBlank,
  parseOptionalPrice,
  parsePrice,
  parsePriceInput,
} from "@/back_office/shared/catalogue/prices";
import type { NewProduct, ProductChanges } from "@/back_office/shared/catalogue/products";
import type { AdminProduct, Translations } from "@/back_office/shared/catalogue/records";
import { withStart } from "@/core/lib/edits";
import { isSameJson } from "@/core/lib/json";

/** What every tab of the editor is given. */
export interface ProductTabProps {
  form: ProductFormState;
  set: <Field extends keyof ProductFormState>(field: Field, value: ProductFormState[Field]) => void;
  /** The required fields to mark, once a save was refused for them. */
  missing: readonly RequiredProductField[];
}

/** A product while it is edited: texts are exactly what was typed. */
export interface ProductFormState {
  name: string;
  description: string;
  price: string;
  categoryId: string;
  vatRate: string;
  pricingType: AdminProduct["pricingType"];
  image: string;
  takeawayPrice: string;
  isVegetarian: boolean;
  isVegan: boolean;
  isGlutenFree: boolean;
  isSpicy: boolean;
  allergens: string[];
  visibleOnKiosk: boolean;
  visibleOnline: boolean;
  /** The further categories that show it. */
  additionalCategoryIds: string[];
  /** In the order in which the till asks. */
  optionGroupIds: string[];
  translations: Translations;
  /** What no control edits goes back with each save. */
  carried: ReturnType<typeof carriedOf>;
}

function carriedOf(product: Partial<AdminProduct>) {
  const { isNew = false, isPopular = false, isPromo = false, happyHourEnabled = false, tieredPricing } = product;
  const happyHour = happyHourEnabled ? product : {};

  return {
    isNew,
    isPopular,
    isPromo,
    promoPrice: isPromo ? (product.promoPrice ?? null) : null,
    happyHourEnabled,
    happyHourPrice: happyHour.happyHourPrice ?? null,
    happyHourFrom: happyHour.happyHourFrom || null,
    happyHourTo: happyHour.happyHourTo || null,
    happyHourDays: happyHour.happyHourDays ?? [],
    happyHourLabel: product.happyHourLabel?.trim() || null,
    imageUrls: product.imageUrls ?? [],
    tieredPricing: tieredPricing?.length ? tieredPricing : null,
  };
}

export const PRODUCT_FORM_DEFAULTS: ProductFormState = {
  name: "",
  description: "",
  price: "",
  categoryId: "",
  vatRate: "10",
  pricingType: "UNIT",
  image: "",
  takeawayPrice: "",
  isVegetarian: false,
  isVegan: false,
  isGlutenFree: false,
  isSpicy: false,
  allergens: [],
  visibleOnKiosk: true,
  visibleOnline: true,
  additionalCategoryIds: [],
  optionGroupIds: [],
  translations: {},
  carried: carriedOf({}),
};

export const productForm = (product: AdminProduct): ProductFormState => ({
  name: product.name,
  description: product.description ?? "",
  price: String(product.price),
  categoryId: product.categoryId,
  vatRate: String(product.vatRate),
  pricingType: product.pricingType,
  image: product.image ?? "",
  takeawayPrice: String(product.takeawayPrice ?? ""),
  isVegetarian: product.isVegetarian,
  isVegan: product.isVegan,
  isGlutenFree: product.isGlutenFree,
  isSpicy: product.isSpicy,
  allergens: product.allergens,
  visibleOnKiosk: product.visibleOnKiosk,
  visibleOnline: product.visibleOnline,
  additionalCategoryIds: product.categoryLinks.map((link) => link.categoryId).filter((id) => id !== product.categoryId),
  optionGroupIds: product.optionGroups.map(({ id }) => id),
  translations: product.translations ?? {},
  carried: carriedOf(product),
});

export type ProductTab = "info" | "pricing" | "options" | "diet" | "stock" | "translations";

/** Where each field is that a save cannot do without, in the order in which people are led to them. */
export const REQUIRED_PRODUCT_FIELDS = [
  { field: "name", tab: "info", input: "product-name" },
  { field: "categoryId", tab: "info", input: "product-category" },
  { field: "price", tab: "pricing", input: "product-price" },
  { field: "takeawayPrice", tab: "pricing", input: "product-takeaway-price" },
] as const satisfies ReadonlyArray<{ field: keyof ProductFormState; tab: ProductTab; input: string }>;
export type RequiredProductField = (typeof REQUIRED_PRODUCT_FIELDS)[number]["field"];

export function validateProductForm(form: ProductFormState): RequiredProductField[] {
  const isFilled = {
    name: form.name.trim() !== "",
    categoryId: form.categoryId !== "",
    price: isTypedPrice(form.price),
    takeawayPrice: isTypedPriceOrBlank(form.takeawayPrice),
  };

  return REQUIRED_PRODUCT_FIELDS.map(({ field }) => field).filter((field) => !isFilled[field]);
}

/** The whole product as a save sends it. */
export function buildPayload(form: ProductFormState): NewProduct {
  const vatRate = parsePrice(form.vatRate);

  return {
    name: form.name.trim(),
    description: form.description.trim() || null,
    price: parsePriceInput(form.price),
    categoryId: form.categoryId,
    vatRate: Number.isFinite(vatRate) ? vatRate : 10,
    pricingType: form.pricingType,
    image: form.image || null,
    allergens: form.allergens,
    optionGroupIds: form.optionGroupIds,
    isVegetarian: form.isVegetarian,
    isVegan: form.isVegan,
    isGlutenFree: form.isGlutenFree,
    isSpicy: form.isSpicy,
    visibleOnKiosk: form.visibleOnKiosk,
    visibleOnline: form.visibleOnline,
    takeawayPrice: parseOptionalPrice(form.takeawayPrice),
    additionalCategoryIds: form.additionalCategoryIds.filter((id) => id !== form.categoryId),
    translations: Object.keys(form.translations).length > 0 ? form.translations : null,
    ...form.carried,
  };
}

/** The save of a product that exists. Its option groups go only when they were touched. */
export function productEdit(form: ProductFormState, loaded: ProductFormState): ProductChanges {
  const { optionGroupIds, ...fields } = buildPayload(form);

  return withStart(
    { ...fields, ...(isSameJson(optionGroupIds, loaded.optionGroupIds) ? {} : { optionGroupIds }) },
    buildPayload(loaded),
  );
}

/** The same product again, beside the first. What belongs to one moment or one place stays with the original. */
export const productCopy = (product: AdminProduct): NewProduct => ({
  ...buildPayload({ ...productForm(product), carried: PRODUCT_FORM_DEFAULTS.carried }),
  name: `${product.name} (copie)`,
  isNew: product.isNew,
  isPopular: product.isPopular,
  isPromo: product.isPromo,
  promoPrice: product.promoPrice,
  additionalCategoryIds: [],
  translations: null,
});
