import type { Formula } from "./formulaEngine";

/** What a formula says wherever nothing was chosen. */
export const BLANK_FORMULA = {
  description: null,
  image: null,
  price: null,
  buyQuantity: null,
  getQuantity: null,
  getPercent: null,
  percent: null,
  stackable: false,
  autoApply: true,
  active: true,
  availableFrom: null,
  availableTo: null,
  availableDays: [],
  categoryId: null,
  order: 0,
} satisfies Partial<Formula>;
