export interface CustomerRecord {
  id: string;
  name: string;
  phone: string | null;
  email: string | null;
  addressLine1: string | null;
  addressLine2: string | null;
  postalCode: string | null;
  city: string | null;
  notes: string | null;
  birthDate: string | null;
  allergens: string[];
  customerGroupId: string | null;
  /** Kept in step with the paid orders, so that a list of thousands needs no sums. */
  orderCount: number;
  totalSpent: number;
  consentGiven: boolean;
  consentDate: string | null;
  anonymizedAt: string | null;
  acquisitionSource: "ONLINE" | "MANUAL" | "ORDER" | "IMPORT";
  createdAt: string;
}

export interface CustomerGroupRecord {
  id: string;
  name: string;
  discountPercent: number;
  scope: "ALL" | "SELECTION";
  categoryIds: string[];
  productIds: string[];
  stackable: boolean;
  active: boolean;
  createdAt: string;
}

/** A balance of points or stamps, found by the digits of a phone number. */
export interface LoyaltyAccountRecord {
  id: string;
  phone: string;
  customerName: string | null;
  points: number;
  totalEarned: number;
  totalRedeemed: number;
  createdAt: string;
  /** The last visit or movement: what expiry counts from. */
  updatedAt: string;
}

export interface LoyaltyTransactionRecord {
  id: string;
  accountId: string;
  type: "EARN" | "REDEEM" | "REDEEM_REFUND" | "EARN_REVERSAL" | "ADJUST" | "EXPIRE";
  /** Signed: what the balance gained. */
  points: number;
  /** What was counted then: the program may have become another since. */
  unit: "points" | "stamps";
  orderId?: string;
  /** Which conversion of past orders brought it. */
  conversion?: string;
  note: string | null;
  createdAt: string;
}

/** The one loyalty program of a restaurant: the setting `loyalty`. */
export interface LoyaltyProgramSetting {
  enabled: boolean;
  mode: "POINTS" | "STAMPS" | "REWARDS";
  pointsPerEuro: number;
  eurosPer100: number;
  stampsRequired: number | null;
  rewardProductId: string | null;
  rewards: Array<{ id: string; productId: string; pointsCost: number }>;
  expiryMonths: number | null;
  kioskRedeem: boolean;
  collectPhone: boolean;
  savedAt?: string;
  /** When all balances were last set to zero: orders from before no longer move them. */
  balancesSince?: string;
  /** Since when points buy rewards instead of being money. */
  rewardsSince?: string;
}

export const LOYALTY_SETTING = "loyalty";
export const LOYALTY_DEFAULTS: LoyaltyProgramSetting = {
  enabled: false,
  mode: "POINTS",
  pointsPerEuro: 1,
  eurosPer100: 5,
  stampsRequired: null,
  rewardProductId: null,
  rewards: [],
  expiryMonths: null,
  kioskRedeem: false,
  collectPhone: false,
};

/** Phone numbers are compared by their digits, French ones with or without their country: "+33 6 12…" is "06 12…". */
export const phoneDigits = (phone: string | null | undefined): string | null =>
  phone?.replace(/\D/g, "").replace(/^(?:00)?330?(?=\d{9}$)/, "0") || null;
