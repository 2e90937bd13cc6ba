import { BLANK_CATEGORY, BLANK_PRODUCT } from "../menu/blankRecords";
import type { CategoryRecord, ProductRecord } from "../model";

const createdAt = "2026-01-01T00:00:00.000Z";

/** Records of a menu, with nothing special to them. */
export const categoryRecord = (id: string, changes: Partial<CategoryRecord> = {}): CategoryRecord => ({
  ...BLANK_CATEGORY,
  id,
  name: id,
  order: 0,
  createdAt,
  ...changes,
});

export const productRecord = (id: string, price: number, changes: Partial<ProductRecord> = {}): ProductRecord => ({
  ...BLANK_PRODUCT,
  id,
  name: id,
  price,
  vatRate: 10,
  categoryId: "plats",
  order: 0,
  createdAt,
  ...changes,
});
