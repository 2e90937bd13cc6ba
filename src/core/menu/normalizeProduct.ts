import { asList, asRecord, isMissing, isRecord, type JsonRecord, toNumber, withNumbers } from "@/core/lib/json";
import { resolveApiImageUrl } from "./imageUrl";
import type { Combo, ComboStep, OptionGroup, OptionItem, PriceTier, Product } from "./menu";

const imageOf = (record: JsonRecord): string | null => resolveApiImageUrl(record.image as string | null | undefined);

export const readTiers = (value: unknown): PriceTier[] | null =>
  Array.isArray(value)
    ? value.filter(isRecord).map((tier) => withNumbers(tier as unknown as PriceTier, "price"))
    : null;

const normalizeOption = (option: JsonRecord): OptionItem => ({
  id: option.id as string,
  name: option.name as string,
  price: toNumber(option.price),
  isDefault: (option.isDefault ?? false) as boolean,
  image: imageOf(option),
  productId: (option.productId ?? null) as string | null,
  isAvailable: (option.isAvailable ?? true) as boolean,
  ...(isMissing(option.maxQuantity) ? {} : { maxQuantity: toNumber(option.maxQuantity) }),
});

const GROUP_TYPES: readonly unknown[] = ["MULTIPLE", "QUANTITY", "INGREDIENT"];

/** A product lists its groups themselves, or links that hold them. */
function normalizeGroup(entry: JsonRecord): OptionGroup {
  const group = isRecord(entry.optionGroup) ? entry.optionGroup : entry;

  return {
    id: group.id as string,
    name: (group.name ?? "") as string,
    type: GROUP_TYPES.includes(group.type) ? (group.type as OptionGroup["type"]) : "SINGLE",
    minSelect: (group.minSelect ?? 0) as number,
    maxSelect: (group.maxSelect ?? null) as number | null,
    freeCount: (group.freeCount ?? 0) as number,
    ...(isMissing(group.maxQtyPerItem) ? {} : { maxQtyPerItem: toNumber(group.maxQtyPerItem) }),
    items: asList(group.items).map((item) => normalizeOption(asRecord(item))),
  };
}

const numberField = (name: "originalPrice" | "effectivePrice", value: unknown): Partial<Product> =>
  isMissing(value) ? {} : { [name]: toNumber(value) };

/** Fields that a product has only when the server names them. */
const named = (product: JsonRecord, fields: ReadonlyArray<keyof Product>): Partial<Product> =>
  Object.fromEntries(fields.filter((field) => !isMissing(product[field])).map((field) => [field, product[field]]));

export function normalizeProduct(serverProduct: object): Product {
  const product = asRecord(serverProduct);
  const vatRate = isMissing(product.vatRate) ? Number.NaN : Number(product.vatRate);

  return {
    id: product.id as string,
    name: product.name as string,
    description: product.description as string | null | undefined,
    price: toNumber(product.price),
    takeawayPrice: isMissing(product.takeawayPrice) ? null : toNumber(product.takeawayPrice),
    ...(Number.isFinite(vatRate) ? { vatRate } : {}),
    image: imageOf(product),
    categoryId: product.categoryId as string,
    active: product.active as boolean,
    allergens: asList(product.allergens) as string[],
    ...numberField("originalPrice", product.originalPrice),
    ...numberField("effectivePrice", product.effectivePrice),
    ...named(product, ["barcode", "offerBadge", "priceSource", "isHappyHour", "stock"]),
    priceLabel: (product.priceLabel ?? null) as string | null,
    tieredPricing: readTiers(product.tieredPricing),
    optionGroups: asList(product.optionGroups).map((group) => normalizeGroup(asRecord(group))),
  };
}

const normalizeStep = (step: JsonRecord): ComboStep =>
  ({
    ...step,
    products: asList(step.products).map((entry) => {
      const choice = asRecord(entry);

      return {
        ...choice,
        extraPrice: toNumber(choice.extraPrice),
        product: normalizeProduct(asRecord(choice.product)),
      };
    }),
  }) as unknown as ComboStep;

export const normalizeCombo = (combo: JsonRecord): Combo =>
  ({
    ...combo,
    price: toNumber(combo.price),
    image: imageOf(combo),
    steps: asList(combo.steps).map((step) => normalizeStep(asRecord(step))),
  }) as unknown as Combo;
