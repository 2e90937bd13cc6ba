import type { CategoryRecord, ProductRecord } from "../model";

const createdAt = "2026-01-01T00:00:00.000Z";

/** Records of a menu, with nothing special to them. */
export const categoryRecord = (id: string, changes: Partial<CategoryRecord> = {}): CategoryRecord => ({
  id,
  name: id,
  description: null,
  image: null,
  order: 0,
  active: true,
  parentId: null,
  availableFrom: null,
  availableTo: null,
  availableDays: [],
  createdAt,
  ...changes,
});

export const productRecord = (id: string, price: number, changes: Partial<ProductRecord> = {}): ProductRecord => ({
  id,
  name: id,
  description: null,
  price,
  takeawayPrice: null,
  vatRate: 10,
  image: null,
  categoryId: "plats",
  categoryLinks: [],
  optionGroupIds: [],
  active: true,
  order: 0,
  allergens: [],
  pricingType: "UNIT",
  tieredPricing: null,
  createdAt,
  ...changes,
});
