/*
 * Declares the shapes in which the menu and what hangs on it are kept: products, categories,
 * options, combos, formulas, offers, suggestions, suppliers and stock movements. Nothing here
 * runs, so these types check no value at run time. Records point at each other by id, as a product
 * does with `categoryId` and `optionGroupIds`, while parts that belong to one owner, such as
 * option items, combo steps and price tiers, are nested inside it. Stock takes two forms: nested
 * in a product, flat on a shared ingredient.
 */
import type { MovementType } from "@/core/menu/stockRules";

/**
 * The count and the switch are stored apart: the type allows a product with eight left that is
 * switched off, so one cannot be read from the other.
 */
export interface StockState {
  /** Null: not followed, always sellable. */
  quantity: number | null;
  isAvailable: boolean;
  temporaryUnavailableUntil: string | null;
  temporaryUnavailableReason?: string | null;
  lowStockThreshold?: number;
  lastRestockedAt?: string | null;
  autoReorder?: boolean;
  reorderQuantity?: number | null;
  supplierId?: string | null;
  /**
   * Lets further fields pass, at the price that a misspelt name compiles too and reads as
   * `unknown`. The declared fields keep their own types.
   */
  [field: string]: unknown;
}

/**
 * The type sets no order for the tiers of a product and does not rule out two with the same
 * `minQty`.
 */
export interface PriceTier {
  minQty: number;
  price: number;
}

export interface ProductRecord {
  id: string;
  name: string;
  description: string | null;
  price: number;
  takeawayPrice: number | null;
  vatRate: number;
  image: string | null;
  categoryId: string;
  /** The further categories that list it, with its place in each. */
  categoryLinks: Array<{ categoryId: string; order?: number }>;
  /** The option groups attached to the product itself, in order. Those of its categories are added when it is read. */
  optionGroupIds: string[];
  active: boolean;
  order: number;
  allergens: string[];
  pricingType: "UNIT" | "WEIGHT";
  /**
   * Absent and null are both possible, here and in the other fields that are optional and
   * nullable: a test with `=== null` misses the absent ones.
   */
  barcode?: string | null;
  tieredPricing: PriceTier[] | null;
  isPromo?: boolean;
  promoPrice?: number | null;
  happyHourEnabled?: boolean;
  happyHourPrice?: number | null;
  happyHourFrom?: string | null;
  happyHourTo?: string | null;
  happyHourDays?: number[];
  happyHourLabel?: string | null;
  availableFrom?: string | null;
  availableTo?: string | null;
  availableDays?: number[];
  /**
   * `stock?.quantity` gives undefined for a product without this field and null for one whose
   * stock is not followed.
   */
  stock?: StockState;
  /** Made by the back end for its own use (a free-price line); left out of the lists unless asked for. */
  isSystem?: boolean;
  createdAt: string;
  updatedAt?: string;
  /** Further fields of the editor: diet flags, visibility, photos, translations. */
  [field: string]: unknown;
}

export interface CategoryRecord {
  id: string;
  name: string;
  description: string | null;
  image: string | null;
  order: number;
  active: boolean;
  parentId: string | null;
  availableFrom: string | null;
  availableTo: string | null;
  availableDays: number[];
  createdAt: string;
  [field: string]: unknown;
}

export interface OptionItemRecord {
  id: string;
  name: string;
  price: number;
  image: string | null;
  isDefault: boolean;
  active: boolean;
  order: number;
  /** The product that the option stands for. */
  productId: string | null;
  maxQuantity: number | null;
  /** The shared ingredient it is linked to, whose stock it uses. */
  catalogId: string | null;
  isAvailable?: boolean;
  [field: string]: unknown;
}

export interface OptionGroupRecord {
  id: string;
  name: string;
  description: string | null;
  notes?: string | null;
  type: "SINGLE" | "MULTIPLE" | "QUANTITY" | "INGREDIENT";
  minSelect: number;
  /**
   * Null needs a case of its own: JavaScript compares it as 0, so with `count > maxSelect` a
   * single choice would already be too many.
   */
  maxSelect: number | null;
  freeCount: number;
  maxQtyPerItem: number | null;
  items: OptionItemRecord[];
  /** The categories all of whose products have the group. Single products name it in their `optionGroupIds`. */
  categoryIds: string[];
  order: number;
  createdAt: string;
  [field: string]: unknown;
}

export interface OptionCatalogRecord {
  id: string;
  name: string;
  price: number;
  image: string | null;
  /**
   * A shared ingredient has its count and availability directly on the record, so code written for
   * `StockState` does not fit it as it stands.
   */
  stock: number | null;
  lowStockThreshold: number | null;
  isAvailable: boolean;
  temporaryUnavailableUntil: string | null;
  temporaryUnavailableReason: string | null;
  active: boolean;
  createdAt: string;
  updatedAt: string;
}

export interface ComboRecord {
  id: string;
  name: string;
  description: string | null;
  price: number;
  image: string | null;
  active: boolean;
  vatRate?: number;
  categoryId?: string | null;
  order: number;
  steps: Array<{
    id: string;
    name: string;
    order: number;
    minSelect: number;
    maxSelect: number;
    products: Array<{ id: string; productId: string; extraPrice: number }>;
  }>;
  createdAt: string;
  [field: string]: unknown;
}

export interface FormulaRecord {
  id: string;
  name: string;
  description: string | null;
  image: string | null;
  /**
   * The type does not tie the amounts below to the kind: testing `kind` narrows none of them, and
   * each still has to be checked for null.
   */
  kind: "FIXED_PRICE" | "BUY_X_GET_Y" | "PERCENT";
  price: number | null;
  buyQuantity: number | null;
  getQuantity: number | null;
  getPercent: number | null;
  percent: number | null;
  stackable: boolean;
  autoApply: boolean;
  active: boolean;
  availableFrom: string | null;
  availableTo: string | null;
  availableDays: number[];
  categoryId: string | null;
  order: number;
  groups: Array<{
    role: "COMPONENT" | "TRIGGER" | "TARGET";
    name: string;
    quantity: number;
    categoryIds: string[];
    productIds: string[];
    optional?: boolean;
    addOnPrice?: number | null;
  }>;
  createdAt: string;
}

export interface MenuRecord {
  id: string;
  name: string;
  description: string | null;
  image: string | null;
  position: number;
  active: boolean;
  scheduleEnabled: boolean;
  scheduleFrom: string | null;
  scheduleTo: string | null;
  scheduleDays: number[];
  categoryIds: string[];
  /**
   * One entry can do either thing alone: hide a product with `isVisible` while `priceOverride` is
   * null, or give it another price while it stays visible.
   */
  overrides: Array<{ id: string; productId: string; priceOverride: number | null; isVisible: boolean }>;
  createdAt: string;
  updatedAt: string;
}

export interface OfferRecord {
  id: string;
  name: string;
  description: string | null;
  image: string | null;
  badgeText: string | null;
  discountType: "PERCENT" | "FIXED" | null;
  discountValue: number | null;
  productIds: string[];
  categoryIds: string[];
  /**
   * An offer has a start in any case, but may have no end: a comparison with `endsAt` has to let
   * null through.
   */
  startsAt: string;
  endsAt: string | null;
  availableFrom: string | null;
  availableTo: string | null;
  availableDays: number[];
  active: boolean;
  priority: number;
  createdAt: string;
}

export interface DailySpecialRecord {
  id: string;
  productId: string | null;
  customName: string | null;
  customDescription: string | null;
  customImageUrl: string | null;
  customPrice: number | null;
  specialPrice: number | null;
  discountPercent: number | null;
  /** A calendar date, or a weekday (0 is Sunday) for a special of every week. */
  date: string | null;
  dayOfWeek: number | null;
  badge: string | null;
  highlightColor: string | null;
  /**
   * Called `active` in the other records that have such a switch, so a shared filter on that name
   * would miss the specials.
   */
  isActive: boolean;
  createdAt: string;
  updatedAt: string;
}

export interface UpsellRuleRecord {
  id: string;
  name: string;
  triggerProductId: string | null;
  triggerCategoryIds: string[];
  suggestedProductIds: string[];
  message: string | null;
  priority: number;
  createdAt: string;
}

/**
 * Has no index signature, and must not get one: `OptionMovementRecord` is made from it with
 * `Omit`, which would then lose the named fields and leave them `unknown`. `productName` is stored
 * beside the id, so a movement can be listed without looking the product up.
 */
export interface StockMovementRecord {
  id: string;
  productId: string;
  productName: string;
  type: MovementType;
  quantity: number;
  reason: string;
  createdAt: string;
  createdBy: string | null;
  orderId?: string;
}

export interface SupplierRecord {
  id: string;
  name: string;
  contactName: string | null;
  email: string | null;
  phone: string | null;
  notes: string | null;
  createdAt: string;
}

/** The same for a shared option ingredient. */
export interface OptionMovementRecord extends Omit<StockMovementRecord, "productId" | "productName"> {
  catalogId: string;
  itemName: string;
}
