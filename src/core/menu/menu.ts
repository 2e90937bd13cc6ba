/** The menu as the till sells it: what `normalizeProduct` and `fetchMenu` make of the server’s records. */
export interface ProductStock {
  quantity: number | null;
  isAvailable: boolean;
  /** ISO time at which a temporary shortage ends. */
  temporaryUnavailableUntil: string | null;
}

export type OptionGroupType = "SINGLE" | "MULTIPLE" | "QUANTITY" | "INGREDIENT";

export interface OptionItem {
  id: string;
  name: string;
  price: number;
  isDefault: boolean;
  image: string | null;
  /** The catalogue product that the option stands for. */
  productId: string | null;
  isAvailable: boolean;
  /** How often it can be taken, where that differs from the rest of its group. */
  maxQuantity?: number | null;
}

export interface OptionGroup {
  id: string;
  name: string;
  type: OptionGroupType;
  minSelect: number;
  /** Null: no limit. */
  maxSelect: number | null;
  /** How many items are included in the price. */
  freeCount: number;
  /** How often one option can be taken. Null: no limit. */
  maxQtyPerItem?: number | null;
  items: OptionItem[];
}

export interface PriceTier {
  minQty: number;
  price: number;
}

export interface Product {
  id: string;
  name: string;
  description?: string | null;
  price: number;
  takeawayPrice: number | null;
  vatRate?: number;
  barcode?: string;
  image: string | null;
  /** The main category. */
  categoryId: string;
  active: boolean;
  allergens: string[];
  /** The price before an offer. */
  originalPrice?: number;
  offerBadge?: string;
  /** The price that applies now, and what set it: "promo", "happy-hour", "takeaway" or "menu". */
  effectivePrice?: number;
  priceSource?: string;
  priceLabel: string | null;
  tieredPricing: PriceTier[] | null;
  isHappyHour?: boolean;
  stock?: ProductStock;
  optionGroups: OptionGroup[];
}

export interface MenuCategory {
  id: string;
  name: string;
  parentId: string | null;
  image: string | null;
  items: Product[];
  /** Direct subcategories; only a top-level category has any. */
  children?: MenuCategory[];
  /** Categories that are not on show themselves: what is sold with their products is offered here. */
  standsFor?: string[];
}

export interface ComboStepProduct {
  id?: string;
  productId: string;
  extraPrice: number;
  product: Product;
  [field: string]: unknown;
}

export interface ComboStep {
  id: string;
  name: string;
  order: number;
  minSelect: number;
  maxSelect: number;
  products: ComboStepProduct[];
  [field: string]: unknown;
}

/** A fixed-price menu with steps. */
export interface Combo {
  id: string;
  name: string;
  description?: string | null;
  image: string | null;
  price: number;
  active: boolean;
  steps: ComboStep[];
  [field: string]: unknown;
}

/** Every category of a tree, each before those below it. */
export const flattenCategories = <T extends { children?: readonly T[] }>(categories: readonly T[]): T[] =>
  categories.flatMap((category) => [category, ...flattenCategories(category.children ?? [])]);
