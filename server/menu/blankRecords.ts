/*
 * Holds the starting values for four kinds of menu record, each checked against its record type
 * while keeping its own literal types. A spread copies only the references to the empty lists, so
 * replace a list and never push into it.
 */
import type { CategoryRecord, DailySpecialRecord, OfferRecord, ProductRecord } from "../model";

/** What the records of a menu say wherever nothing was chosen. */
export const BLANK_CATEGORY = {
  description: null,
  image: null,
  active: true,
  parentId: null,
  availableFrom: null,
  availableTo: null,
  availableDays: [],
} satisfies Partial<CategoryRecord>;

export const BLANK_PRODUCT = {
  description: null,
  takeawayPrice: null,
  image: null,
  categoryLinks: [],
  optionGroupIds: [],
  active: true,
  allergens: [],
  pricingType: "UNIT",
  tieredPricing: null,
} satisfies Partial<ProductRecord>;

/**
 * Catalogue reads two empty id lists as an offer on the whole menu, but skips it while
 * discountType is null.
 */
export const BLANK_OFFER = {
  description: null,
  image: null,
  badgeText: null,
  discountType: null,
  discountValue: null,
  productIds: [],
  categoryIds: [],
  endsAt: null,
  availableFrom: null,
  availableTo: null,
  availableDays: [],
  active: true,
  priority: 0,
} satisfies Partial<OfferRecord>;

export const BLANK_DAILY_SPECIAL = {
  productId: null,
  customName: null,
  customDescription: null,
  customImageUrl: null,
  customPrice: null,
  specialPrice: null,
  discountPercent: null,
  date: null,
  dayOfWeek: null,
  badge: null,
  highlightColor: null,
  isActive: true,
} satisfies Partial<DailySpecialRecord>;
