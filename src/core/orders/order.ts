import type { OrderStatus } from "@/core/business/orderStatus";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import type { OrderCharge, OrderDue } from "./orderActs";

export type { OrderStatus };

export type ServiceMode = "DINE_IN" | "TAKEAWAY" | "DELIVERY";

/** Where an order was taken. An order of a delivery platform carries that platform's name. */
export type OrderSource = "POS" | "KIOSK" | "TABLE_QR" | "CLICK_COLLECT" | "DELIVERY" | "WAITER_APP" | (string & {});

/** A discount on one line: a percentage, an amount off the unit price, or the whole line offered. */
export interface LineDiscount {
  type: "percent" | "amount" | "free";
  /** Ignored when the line is offered. */
  value: number;
  /** The member who granted it: somebody else may collect the money. */
  grantedBy?: string;
}

/** A discount on the whole order. */
export interface OrderDiscount {
  type: "amount" | "percent";
  value: number;
  grantedBy?: string;
}

/** One chosen option, as a cart or table line keeps it. A removed ingredient is "Sans …" at the price 0. */
export interface SelectedOption {
  id: string;
  name: string;
  price: number;
  groupId?: string;
  groupName?: string | null;
  /** The catalogue product that the option stands for. */
  productId?: string | null;
  isDefault?: boolean | null;
  removed?: boolean | null;
  subOptions?: SelectedOption[];
}

/** What a line keeps of its discount once it is priced. */
export interface AppliedLineDiscount extends LineDiscount {
  /** What the whole line lost. */
  amount: number;
  /** The unit price before the discount. */
  originalUnitPrice: number;
}

/** The part of a formula deal that a line was given. */
export interface AppliedFormula {
  name: string;
  amount: number;
}

export interface OrderItemOption {
  id?: string;
  name: string;
  price: number;
  groupName?: string | null;
  removed?: boolean | null;
  isDefault?: boolean | null;
  productId?: string | null;
  /** On kitchen tickets: said of the whole dish, so that every cook of a combo has to read it. */
  isForAll?: boolean;
  /** On tickets of changes: it stays as it is, and says which of several dishes is meant. */
  isKept?: boolean;
  [field: string]: unknown;
}

/** Where a paper of the kitchen came out: at a preparation zone, or else at the main kitchen. */
export interface PaperPlace {
  zoneId?: string;
  printerPath: string;
  /** The zone whose own printer did not answer. */
  standsInFor?: string;
}

/** By product. Null: a paper that still waits for its printer. */
export type DishPapers = Readonly<Record<string, ReadonlyArray<PaperPlace | null>>>;

export interface OrderItem {
  id: string;
  menuItemId: string;
  categoryId?: string | null;
  name: string;
  quantity: number;
  unitPrice: number;
  totalPrice: number;
  taxRate?: number;
  /** A combo's dishes, each at its own rate; and what a loyalty reward paid of this dish alone. */
  taxParts?: Array<{ rate: number; amount: number }>;
  rewardAmount?: number;
  options?: OrderItemOption[];
  isHeld: boolean;
  /** When the kitchen is to prepare a dish that waits, as its ticket says it; and in how many minutes that is. */
  wanted?: string;
  wantedIn?: number;
  /**
   * On tickets of changes, which name only what is new: the products of all its choices, null for one without. They say
   * which cooks have the dish.
   */
  choices?: Array<string | null>;
  /** On tickets of changes, of a dish that the kitchen has: where the papers of its order are. */
  papers?: DishPapers;
  /** On tickets of a table, which may be about several of its orders: the one that the dish is in. */
  orderNumber?: string;
  orderId?: string;
  note?: string;
  firedAt: string | null;
  courseNumber: number | null;
  comboMenuId?: string | null;
  lineDiscount?: AppliedLineDiscount | null;
  formula?: AppliedFormula | null;
}

/** An order as every screen, receipt and cache knows it: what `normalizeOrder` makes of the server's record. */
export interface Order {
  id: string;
  orderNumber: string;
  displayOrderNumber?: string | null;
  status: OrderStatus;
  /** Without the tip. */
  totalAmount: number;
  tip?: number;
  deliveryFee?: number;
  discountType?: string | null;
  discountValue?: number | null;
  discountAmount?: number | null;
  customerGroupId?: string | null;
  customerGroupName?: string | null;
  groupDiscountPercent?: number | null;
  groupDiscountAmount?: number | null;
  loyaltyDiscountAmount?: number | null;
  promoCode?: string | null;
  promoDiscountAmount?: number | null;
  loyaltyPointsRedeemed?: number | null;
  loyaltyRewardName?: string | null;
  cashReceived?: number | null;
  cashChange?: number | null;
  /** What its receipt lists, when it was paid in several parts. */
  paymentLines?: PaymentLine[];
  paymentMethod: string | null;
  /** "SUCCEEDED" once paid; a sale that waits in the offline queue says "OFFLINE_PENDING_SYNC". */
  paymentStatus?: string;
  kioskId: string | null;
  kioskName: string | null;
  kitchenNote: string | null;
  paymentDeferred?: boolean;
  deferReason?: string | null;
  fiscalNumber: number | null;
  isFinalized: boolean;
  source?: OrderSource;
  /** The delivery platform's own record, as it came. */
  externalDeliveryOrder?: Record<string, unknown> | null;
  /** The waiter app's bill of the table that it was ordered at. */
  externalTableBillId?: string;
  /** What the till that sent it from a table calls that table. */
  tableName?: string;
  /** The orders that have dishes of it by now, at other tables. A plain server does not say. */
  movedTo?: readonly string[];
  serviceMode?: ServiceMode | null;
  deliveryZoneId?: string | null;
  deliveryAddress?: string | null;
  deliveryAddressComplement?: string | null;
  deliveryPostalCode?: string | null;
  deliveryCity?: string | null;
  deliveryInstructions?: string | null;
  customerId?: string | null;
  customerName: string | null;
  customerPhone: string | null;
  customerEmail: string | null;
  autoClosedAt?: string | null;
  createdAt: string;
  /** The moment whose prices and deals apply, when it is not the moment of the order itself. */
  pricedAt?: string;
  updatedAt: string;
  /** Who took it. */
  userName?: string;
  /** What was given back of a paid order, as money or as a credit note, and the lines that it was for. */
  refundedAmount?: number;
  refundedItemIds?: string[];
  /** What the customer had used on it, and gets back with refunded dishes. A plain server does not say. */
  loyaltyLeft?: { points: number; unit: "points" | "stamps"; isReward: boolean };
  /** What is owed for it, as the server says. `owedFor` reads it. */
  due?: OrderDue;
  /** Grows with each change of what is in it or of what it costs: an edit says which one it started from. */
  edition?: number;
  /** The till that is charging a card for it at this moment. */
  charging?: OrderCharge;
  items: OrderItem[];
}

/** The local stand-ins of sales that were made while the server was away begin with this. */
export const OFFLINE_ORDER_PREFIX = "offline-";

/** Free-text lines have no product: their id starts with this. */
export const CUSTOM_ITEM_PREFIX = "custom-";

/** As a till with French screens has written it, or one with English screens. */
const PAID_PRICE_NAMES: readonly string[] = ["Prix payé à la vente", "Price paid at the sale"];

/**
 * A line for what the customer paid more than the order costs by now: no dish, so nobody makes or counts it. A server
 * keeps nothing else of it that tells.
 */
export const isPaidPriceLine = ({ name }: Pick<OrderItem, "name">): boolean => PAID_PRICE_NAMES.includes(name);

export const isOlder = (order: Order, than: Order): boolean =>
  Boolean(order.updatedAt && than.updatedAt) && Date.parse(order.updatedAt) < Date.parse(than.updatedAt);

export const isClosedStatus = (status: string): boolean => status === "COMPLETED" || status === "CANCELLED";
