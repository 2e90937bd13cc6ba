import type { ReportSalesFigures } from "@/core/cash/reports";
import type { SelectedOption } from "@/core/orders/order";
import type { OrderCharge } from "@/core/orders/orderActs";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import type { TaxPart } from "@/pricing/vat";

export type OrderStatus = "PENDING" | "AWAITING_PAYMENT" | "PAID" | "PREPARING" | "READY" | "COMPLETED" | "CANCELLED";
export const OPEN_ORDER_STATUSES: readonly OrderStatus[] = [
  "PENDING",
  "AWAITING_PAYMENT",
  "PAID",
  "PREPARING",
  "READY",
];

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
  subOptions?: SelectedOption[];
}

/**
 * An ingredient that a dish was made with as it stands on the menu: something counted that nobody chose or took out.
 */
export type KeptIngredient = Pick<OrderOption, "productId" | "catalogId">;

export interface OrderComboSelection {
  stepId: string;
  stepName: string;
  productId: string;
  productName: string;
  extraPrice: number;
  options: OrderOption[];
  ingredients?: KeptIngredient[];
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
  /** What an offer of the menu had taken off one unit before that. */
  offerUnitAmount?: number;
  /** That offer; a happy hour or a dish of the day has a name only. */
  offerId?: string;
  offerName?: string;
  /** One unit as the receipt names it: after the line's own discount, before formula and group. */
  unitPrice: number;
  /** The whole line, after its own discount, its formula share and the customer group. */
  subtotal: number;
  /** Of a combo with dishes of several rates, the one that most of it has. */
  taxRate: number;
  /** What of the price of one unit is taxed at which rate, where there are several. */
  taxParts?: TaxPart[];
  selectedOptions?: OrderOption[] | OrderComboSelection[];
  ingredients?: KeptIngredient[];
  comboMenuId?: string;
  /** With the member who granted it. Without one, that is who took the order. */
  lineDiscount?: { type: "percent" | "amount" | "free"; value: number; grantedBy?: string | undefined };
  /** What the line's own discount, its formula share and the customer group took off. */
  discountAmount: number;
  formulaName?: string;
  formulaAmount: number;
  groupAmount: number;
  /** What the order's loyalty reward paid of this dish. It is part of the order's `loyaltyDiscountAmount`. */
  rewardAmount?: number;
  isHeld?: boolean;
  /** 0: it had one, and waits until it is called for. */
  holdDelayMinutes?: number;
  /** On a held line: the kitchen had it before it was put on hold. */
  firedAt?: string;
  courseNumber?: number;
  note?: string;
}

/** What the customer chose on the line, by name. */
export const optionNames = (line: OrderLine): string[] =>
  (line.selectedOptions ?? []).map((entry) => ("stepId" in entry ? entry.productName : entry.name));

/** The discount on a whole order: it comes and goes with all of these (`server/orders/prices/orderDiscount.ts`). */
export interface OrderDiscountFields {
  discountType?: "percent" | "amount";
  discountValue?: number;
  discountGrantedBy?: string;
  /** The discount is the order's share of one on its whole table, which the table may change or take back. */
  isDiscountOfTable?: true;
}

export interface OrderRecord extends OrderDiscountFields {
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
  /** What the order's own discount comes to. */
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
  /** Its table was paid by several people who collect points, each for their own share. */
  hasLoyaltyShares?: true;
  /** The dishes that their points paid, and how much of it. */
  sharedRewards?: ReadonlyArray<{ productId: string; value: number }>;
  promoCode?: string;
  promoDiscountAmount: number;
  kitchenNote?: string;
  /** How it was paid: the method of its legs, or MIXED. */
  paymentMethod?: PaymentMethod;
  paymentStatus: "PENDING" | "SUCCEEDED" | "REFUNDED";
  paidAt?: string;
  /** What its receipt lists, when money taken in advance paid for a part of it. */
  paymentLines?: PaymentLine[];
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
  /** Grows with each change of what is in the order or of what it costs. Nothing: it never changed. */
  edition?: number;
  /**
   * The edit that changed it last, and the edition at which that began. The same edit sent again conflicts with nobody:
   * the changes that it has not seen are its own.
   */
  editedBy?: { editId: string; from: number };
  /** The till that is charging a card for it. */
  charging?: OrderCharge;
  /** What was sold before each change of the paid order, the first one first: money of then paid for that. */
  soldBefore?: SoldVersion[];
  /** When the kitchen began it, and when it was ready. */
  preparingAt?: string;
  readyAt?: string;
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
  /** What the till calls the table that it was sent from: not every table stands on the shared plan. */
  tableName?: string;
  /** The table on the kitchen's ticket of a dish that has moved. */
  ticketTable?: string;
  /** The orders that have dishes of it by now, at other tables. */
  movedTo?: string[];
  table?: { id: string; openedAt?: string; deviceId?: string; covers?: number };
  autoClosedAt?: string;
  /** Made once by the till; a repeated creation finds the order by it. */
  idempotencyKey?: string;
  /** What that creation asked for: the same key with other contents is another sale. */
  askedFor?: string;
  /** When the till made the order: for an offline sale, long before the back end heard of it. */
  createdAt: string;
  /**
   * The moment whose prices and deals apply, when it is not the moment of the order itself: its payment was opened
   * then, or its dishes were ordered at another table.
   */
  pricedAt?: string;
  updatedAt: string;
  /** When the back end received it. */
  receivedAt: string;
  /** Sold while the server was away, by this member. Its price is what the customer paid. */
  offlineBy?: string;
}

/** The fields of an order that say which dishes and which VAT its money was for. */
export interface SoldVersion extends Pick<
  OrderRecord,
  "items" | "total" | "deliveryFee" | "discountAmount" | "promoDiscountAmount" | "loyaltyDiscountAmount"
> {
  refundedItemIds: string[];
}

/**
 * One movement of money for an order. Reports sum these, never the orders: a cash session is the legs of its
 * device between two moments. The legs of an order add up to what was kept for it.
 *
 * - SALE: paid at the confirmation. `amount` includes the tip.
 * - ADJUSTMENT: the balance of a changed paid order, and the change itself (`exchanged`).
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
  /** The lines that a refund is for. Without them it is for a part of everything. */
  itemIds?: readonly string[];
  /** The lines that had been given back before: this money is not for them. */
  refundedItemIds: readonly string[];
  /** An advance (DEPOSIT, TABLE_PARTIAL) taken back because its order is now paid. */
  applied?: true;
  deviceId: string | null;
  userId: string | null;
  /** What that member was called then. */
  userName: string | null;
  /** When the back end booked it. A leg never falls into a cash session that was closed before. */
  at: string;
  /** An offline sale: when the till took the money. */
  collectedAt?: string;
  /** An offline sale: the opening of the cash session in which the till took it. */
  sessionOpenedAt?: string;
  /** An offline sale: the moment at which it counts, in all figures but X and Z. See `soldAt`. */
  soldAt?: string;
  /**
   * How often the paid order had been changed by then: the money is for the order as it was after that many changes.
   */
  version?: number;
  /**
   * Set on the entry of a change: what had been paid for the order by then. So much turnover moves from its old lines
   * to its new ones.
   */
  exchanged?: number;
  /**
   * On the balance of a changed order: what had been kept for it before. Its VAT is what this money adds to that of the
   * order, so that all of it together agrees with the receipt to the cent.
   */
  keptBefore?: number;
  /**
   * On the money with which the last of an order is given back: what the books still had of it. Parts that went back
   * before, each with its own rates and cents, would leave some.
   */
  salesLeft?: ReportSalesFigures;
  creditNoteCode?: string;
  transactionId?: string;
  cardBrand?: string;
  cardLast4?: string;
}

/** The day and hour to which money belongs, in all figures but those of cash sessions. */
export const soldAt = (leg: PaymentRecord): string => leg.soldAt ?? leg.at;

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

export interface DeliveryZoneRecord {
  id: string;
  name: string;
  fee: number;
  postalCodes: string[];
  active: boolean;
  createdAt: string;
}
