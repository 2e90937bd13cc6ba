import type { Product } from "@/core/menu/menu";

/** A product as the till sells it, with nothing special to it. */
export const testProduct = (id: string, changes: Partial<Product> = {}): Product => ({
  id,
  name: id,
  price: 10,
  takeawayPrice: null,
  image: null,
  categoryId: "c",
  active: true,
  allergens: [],
  priceLabel: null,
  tieredPricing: null,
  optionGroups: [],
  ...changes,
});
