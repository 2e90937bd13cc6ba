import type { Store } from "./kernel/store";

/**
 * The records that several families of endpoints read and write. A kind used by one family alone stays with
 * that family. Amounts are in the restaurant's currency, to the cent; moments are ISO texts in UTC.
 */

// ── The menu ────────────────────────────────────────────────────────────────────────────────────────────────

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
  [field: string]: unknown;
}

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

export interface StockMovementRecord {
  id: string;
  productId: string;
  productName: string;
  type: "IN" | "OUT" | "WASTE" | "ADJUSTMENT";
  quantity: number;
  reason: string;
  createdAt: string;
  createdBy: string | null;
  orderId?: string;
}

/** The same for a shared option ingredient. */
export interface OptionMovementRecord extends Omit<StockMovementRecord, "productId" | "productName"> {
  catalogId: string;
  itemName: string;
}

export interface DeliveryZoneRecord {
  id: string;
  name: string;
  fee: number;
  postalCodes: string[];
  active: boolean;
  createdAt: string;
}

// ── Customers ───────────────────────────────────────────────────────────────────────────────────────────────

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
  updatedAt: string;
}

export interface LoyaltyTransactionRecord {
  id: string;
  accountId: string;
  type: "EARN" | "REDEEM" | "REDEEM_REFUND" | "EARN_REVERSAL" | "ADJUST" | "EXPIRE";
  /** Signed: what the balance gained. */
  points: number;
  orderId?: string;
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

// ── Orders and money ────────────────────────────────────────────────────────────────────────────────────────

export type OrderStatus = "PENDING" | "AWAITING_PAYMENT" | "PAID" | "PREPARING" | "READY" | "COMPLETED" | "CANCELLED";
export const OPEN_ORDER_STATUSES: readonly OrderStatus[] = ["PENDING", "AWAITING_PAYMENT", "PAID", "PREPARING", "READY"];

export type PaymentMethod = "CASH" | "CARD" | "COUNTER" | "MEAL_VOUCHER" | "CREDIT_NOTE" | "MIXED";

export interface OrderOption {
  id?: string;
  name: string;
  price: number;
  groupName?: string | null;
  removed?: boolean;
  isDefault?: boolean;
  productId?: string | null;
  /** The shared ingredient whose stock it uses. */
  catalogId?: string;
  /** The options of an option that is itself a product. Their prices are part of `price`. */
  subOptions?: Array<{ id: string; name: string; price: number }>;
}

export interface OrderComboSelection {
  stepId: string;
  stepName: string;
  productId: string;
  productName: string;
  extraPrice: number;
  options: OrderOption[];
}

export interface OrderLine {
  id: string;
  /** Null for a free-price line. For a combo, the combo's id. */
  productId: string | null;
  productName: string;
  categoryId: string | null;
  quantity: number;
  /** One unit with its options, before any discount. */
  grossUnitPrice: number;
  /** One unit as the receipt names it: after the line's own discount, before formula and group. */
  unitPrice: number;
  /** The whole line, after its own discount, its formula share and the customer group. */
  subtotal: number;
  taxRate: number;
  selectedOptions?: OrderOption[] | OrderComboSelection[];
  comboMenuId?: string;
  lineDiscount?: { type: "percent" | "amount" | "free"; value: number };
  /** What the line's own discount, its formula share and the customer group took off. */
  discountAmount: number;
  formulaName?: string;
  formulaAmount: number;
  groupAmount: number;
  isHeld?: boolean;
  holdDelayMinutes?: number;
  firedAt?: string;
  courseNumber?: number;
  note?: string;
}

export interface OrderRecord {
  id: string;
  /** Business day, a dash, and the number of the day. */
  orderNumber: string;
  displayOrderNumber: string;
  status: OrderStatus;
  source: string;
  serviceMode: "DINE_IN" | "TAKEAWAY" | "DELIVERY";
  items: OrderLine[];
  /** What the lines, the order's discounts and the delivery fee come to. The tip is not in it. */
  total: number;
  tip: number;
  tipUserId?: string;
  deliveryFee: number;
  discountType?: "percent" | "amount";
  discountValue?: number;
  discountAmount: number;
  applyFormulas: boolean;
  customerGroupId?: string;
  customerGroupName?: string;
  groupDiscountPercent?: number;
  groupDiscountAmount: number;
  loyaltyRedeem?: { phone: string; points: number; rewardId?: string; rewardProductId?: string };
  loyaltyDiscountAmount: number;
  loyaltyPointsRedeemed?: number;
  loyaltyRewardName?: string;
  promoCode?: string;
  promoDiscountAmount: number;
  kitchenNote?: string;
  /** How it was paid: the method of its legs, or MIXED. */
  paymentMethod?: PaymentMethod;
  paymentStatus?: "PENDING" | "SUCCEEDED" | "REFUNDED";
  paidAt?: string;
  cashReceived?: number;
  cashChange?: number;
  paymentDeferred?: boolean;
  deferReason?: string;
  /** Gapless from the first confirmed order. Set once, with `isFinalized`. */
  fiscalNumber?: number;
  isFinalized: boolean;
  /** Returned to the customer so far, and the lines that were returned. */
  refundedAmount?: number;
  refundedItemIds?: string[];
  kioskId?: string;
  kioskName?: string;
  posId?: string;
  userId: string;
  user: { id: string; name: string };
  customerId?: string;
  customerName?: string;
  customerPhone?: string;
  customerEmail?: string;
  deliveryZoneId?: string;
  deliveryAddress?: string;
  deliveryAddressComplement?: string;
  deliveryPostalCode?: string;
  deliveryCity?: string;
  deliveryInstructions?: string;
  externalTableBillId?: string;
  table?: { id: string; openedAt?: string; deviceId?: string; covers?: number };
  autoClosedAt?: string;
  /** Made once by the till; a repeated creation finds the order by it. */
  idempotencyKey?: string;
  /** When the till made the order: for an offline sale, long before the back end heard of it. */
  createdAt: string;
  updatedAt: string;
  /** When the back end received it. */
  receivedAt: string;
}

/**
 * One movement of money for an order. Reports sum these, never the orders: a cash session is the legs of its
 * device between two moments. The legs of an order add up to what was kept for it.
 *
 * - SALE: paid at the confirmation. `amount` includes the tip.
 * - ADJUSTMENT: the balance of a changed paid order.
 * - REFUND: given back, negative.
 * - DEPOSIT: cash taken in advance on an unpaid order; negative when it is given back.
 * - TABLE_PARTIAL: cash received at a table whose orders are not settled yet.
 *
 * Neither of the last two is turnover yet: reports list them as cash put into the drawer. The confirmation books the
 * whole order as SALE (what was paid in advance as a CASH leg) and takes the advance back with a negative leg marked
 * `applied`, so that the drawer and the turnover each count it once.
 */
export interface PaymentRecord {
  id: string;
  orderId: string;
  orderNumber: string;
  kind: "SALE" | "ADJUSTMENT" | "REFUND" | "DEPOSIT" | "TABLE_PARTIAL";
  method: Exclude<PaymentMethod, "MIXED">;
  amount: number;
  /** How much of `amount` is tip. */
  tip: number;
  /** An advance (DEPOSIT, TABLE_PARTIAL) taken back because its order is now paid. */
  applied?: true;
  deviceId: string | null;
  userId: string | null;
  /** When the back end booked it. A leg never falls into a cash session that was closed before. */
  at: string;
  /** An offline sale: when the till took the money. */
  collectedAt?: string;
  creditNoteCode?: string;
  transactionId?: string;
  cardBrand?: string;
  cardLast4?: string;
}

export interface CreditNoteRecord {
  id: string;
  /** What the customer presents. */
  code: string;
  amount: number;
  remainingAmount: number;
  status: "ACTIVE" | "USED" | "EXPIRED";
  expiresAt: string | null;
  usedAt: string | null;
  usedOnOrderNumber: string | null;
  orderId: string;
  orderNumber: string;
  reason: string;
  customer: { id?: string; name: string } | null;
  itemIds: string[] | null;
  createdAt: string;
}

/** What somebody did: the trace of an order and the activity of a member. `action` is a code of the trace screens. */
export interface TraceRecord {
  id: string;
  at: string;
  action: string;
  label?: string;
  /** Name of the person, null for the system. */
  by: string | null;
  userId: string | null;
  orderId?: string;
  detail?: Record<string, unknown>;
}

// ── Tables ──────────────────────────────────────────────────────────────────────────────────────────────────

export interface RoomRecord {
  id: string;
  name: string;
  order: number;
  createdAt: string;
  /** Background, canvas size and zones, as the floor plan keeps them. */
  [field: string]: unknown;
}

export interface TableRecord {
  id: string;
  name: string;
  seats: number;
  roomId: string;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation: number;
  shape: string;
  version: number;
  createdAt: string;
  [field: string]: unknown;
}

/** Walls, plants and the like. */
export interface DecorRecord {
  id: string;
  roomId: string;
  kind: string;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation: number | null;
  label: string | null;
  points: number[] | null;
  createdAt: string;
}

/** All shared kinds over one data file. Cheap: a family calls it once, when its routes are registered. */
export function kinds(store: Store) {
  return {
    products: store.kind<ProductRecord>("product", { ref: (product) => product.barcode, state: (product) => product.categoryId, label: "Produit" }),
    /** Deleted products. An offline sale that names one is still priced, and old orders keep their category. */
    removedProducts: store.kind<ProductRecord>("removed-product"),
    categories: store.kind<CategoryRecord>("category", { state: (category) => category.parentId, label: "Catégorie" }),
    optionGroups: store.kind<OptionGroupRecord>("option-group", { label: "Groupe d'options" }),
    optionCatalog: store.kind<OptionCatalogRecord>("option-catalog", { label: "Option" }),
    combos: store.kind<ComboRecord>("combo", { label: "Formule" }),
    formulas: store.kind<FormulaRecord>("formula", { label: "Formule" }),
    menus: store.kind<MenuRecord>("menu", { label: "Menu" }),
    offers: store.kind<OfferRecord>("offer", { label: "Offre" }),
    dailySpecials: store.kind<DailySpecialRecord>("daily-special", { label: "Plat du jour" }),
    deliveryZones: store.kind<DeliveryZoneRecord>("delivery-zone", { label: "Zone de livraison" }),
    upsellRules: store.kind<UpsellRuleRecord>("upsell-rule", { label: "Suggestion" }),
    stockMovements: store.kind<StockMovementRecord>("stock-movement", { state: (movement) => movement.productId }),
    optionMovements: store.kind<OptionMovementRecord>("option-movement", { state: (movement) => movement.catalogId }),
    customers: store.kind<CustomerRecord>("customer", { ref: (customer) => phoneDigits(customer.phone), state: (customer) => customer.customerGroupId, label: "Client" }),
    customerGroups: store.kind<CustomerGroupRecord>("customer-group", { label: "Groupe client" }),
    loyaltyAccounts: store.kind<LoyaltyAccountRecord>("loyalty-account", { ref: (account) => phoneDigits(account.phone), label: "Compte fidélité" }),
    loyaltyTransactions: store.kind<LoyaltyTransactionRecord>("loyalty-transaction", { state: (transaction) => transaction.accountId }),
    /** Found again by the key of their creation; listed by status. */
    orders: store.kind<OrderRecord>("order", { ref: (order) => order.idempotencyKey, state: (order) => order.status, label: "Commande" }),
    /** `state` is the order: `payments.list(restaurantId, { state: orderId })`. By time: `{ from, to }`. */
    payments: store.kind<PaymentRecord>("payment", { state: (leg) => leg.orderId, at: (leg) => leg.at }),
    creditNotes: store.kind<CreditNoteRecord>("credit-note", { ref: (note) => note.code, state: (note) => note.status, label: "Avoir" }),
    /** `state` is the order. The activity of a member is read by time. */
    traces: store.kind<TraceRecord>("trace", { state: (trace) => trace.orderId, at: (trace) => trace.at }),
    rooms: store.kind<RoomRecord>("floor-room", { label: "Salle" }),
    tables: store.kind<TableRecord>("floor-table", { state: (table) => table.roomId, label: "Table" }),
    decor: store.kind<DecorRecord>("floor-decor", { state: (item) => item.roomId, label: "Élément" }),
  };
}

export type Kinds = ReturnType<typeof kinds>;

/** Phone numbers are compared by their digits, French ones with or without their country: "+33 6 12…" is "06 12…". */
export const phoneDigits = (phone: string | null | undefined): string | null => phone?.replace(/\D/g, "").replace(/^(?:00)?330?(?=\d{9}$)/, "0") || null;
