/*
 * Builds the category and product records that the screens can show before the server has made its
 * own. Each builder draws a temporary id, fills in what the input leaves out, and returns that id
 * beside the record, so that the caller can find the record again.
 */
import { makeOfflineTempId } from "@/core/adminQueue/tempIds";
import { toNumber } from "@/core/lib/json";
import { usualVatRate } from "./menuSettings";
import { PRODUCT_FLAGS } from "./records";

export { makeOfflineTempId };

/**
 * The values are unknown on purpose: they are passed on as they come, without a check.
 */
type Input<Fields extends string> = { [field in Fields]?: unknown };

export interface CategoryInput extends Input<"description" | "image" | "parentId" | "availableFrom" | "availableTo"> {
  name: string;
  order?: number;
  availableDays?: number[];
}

/**
 * Copies the named fields and nothing else. Undefined becomes null, but an empty text, 0 or false
 * stays: { description: "", image: undefined } gives { description: "", image: null }.
 */
const orNull = <T extends object, Field extends keyof T>(input: T, fields: readonly Field[]) =>
  Object.fromEntries(fields.map((field) => [field, input[field] ?? null])) as {
    [field in Field]: Exclude<T[field], undefined> | null;
  };

/** A category as the screens show it until the server has created it. */
export function buildTempCategory<T extends CategoryInput>(input: T) {
  const tempId = makeOfflineTempId("category");
  const category = {
    id: tempId,
    name: input.name,
    ...orNull(input as CategoryInput, ["description", "image", "parentId", "availableFrom", "availableTo"]),
    order: input.order ?? 0,
    active: true,
    availableDays: input.availableDays ?? [],
    children: [],
  };

  return { tempId, category };
}

/**
 * Both the type of the input and the copying in buildTempProduct use this list, so a name added
 * here is accepted and filled with null in one step.
 */
const PRICE_FIELDS = [
  "takeawayPrice",
  "promoPrice",
  "happyHourPrice",
  "happyHourFrom",
  "happyHourTo",
  "happyHourLabel",
  "imageUrls",
  "translations",
  "tieredPricing",
] as const;

export interface ProductInput
  extends
    Input<"description" | "image" | (typeof PRICE_FIELDS)[number]>,
    Partial<Record<(typeof PRODUCT_FLAGS)[number], boolean>> {
  name: string;
  categoryId: string;
  price?: number | string;
  vatRate?: number;
  active?: boolean;
  order?: number;
  allergens?: string[];
  optionGroupIds?: string[];
  pricingType?: "UNIT" | "WEIGHT";
  happyHourDays?: number[];
}

/** A product as the screens show it until the server has created it. */
export function buildTempProduct(input: ProductInput) {
  const tempId = makeOfflineTempId("product");
  // The price may come as text, hence toNumber. Option groups arrive as bare ids, so their names
  // stay empty. A missing flag counts as false, a missing active as true.
  const product = {
    id: tempId,
    name: input.name,
    ...orNull(input, ["description", "image", ...PRICE_FIELDS]),
    price: toNumber(input.price),
    vatRate: input.vatRate ?? usualVatRate(),
    categoryId: input.categoryId,
    category: null,
    active: input.active ?? true,
    order: input.order ?? 0,
    allergens: input.allergens ?? [],
    optionGroups: (input.optionGroupIds ?? []).map((id) => ({ id, name: "" })),
    pricingType: input.pricingType ?? "UNIT",
    ...(Object.fromEntries(PRODUCT_FLAGS.map((flag) => [flag, input[flag] ?? false])) as Record<
      (typeof PRODUCT_FLAGS)[number],
      boolean
    >),
    happyHourDays: input.happyHourDays ?? [],
    categoryLinks: [],
  };

  return { tempId, product };
}
