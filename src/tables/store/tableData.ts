import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import type { FloorDecor, FloorRoom, FloorTable } from "./floorData";

/** The target is the table that the server is told. */
export interface OpenMove {
  quantity: number;
  targetId: string;
  targetName: string;
  /** The visit of the guests there, who may change tables before the move has ended. */
  targetVisit?: string;
  key: string;
}

/** One line of what a table ordered. */
export interface TableLine {
  id: string;
  menuItemId: string;
  productId?: string;
  name: string;
  /** The unit price charged: options in, line discount off. */
  price: number;
  /** The unit price before the line discount; there exactly when there is one. */
  originalPrice?: number;
  lineDiscount?: LineDiscount | null;
  /** What its quantity has changed of that price, until the line is sent. */
  tierDelta?: number;
  quantity: number;
  /** Worked out from the payments and the paid orders whenever the table changes. */
  paidQuantity: number;
  /** The line is in a server order. */
  sent: boolean;
  /** When the server took the order: the deals of that moment hold. */
  orderedAt?: string;
  isHeld?: boolean;
  /** The kitchen has the line, and was told to wait with it. */
  isKeptBack?: boolean;
  /** So many minutes after it was sent it is called for by itself. `wanted`: how its ticket says it. */
  wantedIn?: number;
  wanted?: string;
  note?: string;
  /** What was said of the whole order while this dish had to wait, or before it went to another table. */
  orderNote?: string;
  selectedOptions?: SelectedOption[];
  backendOrderId?: string;
  backendLineId?: string;
  /** The table on the kitchen's ticket of it, once the line has come from there. */
  ticketTableId?: string;
  /** `isPressed`: somebody has sent it, and it goes out by itself as soon as the server answers. */
  pendingOptions?: { selectedOptions: SelectedOption[]; basePrice: number; isPressed?: boolean } | null;
  /** `isOpen`: the server may have done it already, no answer came. Until one does, it stays as it is. */
  pendingCancel?: { quantity: number; reason: string; isOpen?: boolean; isPressed?: boolean } | null;
  /** Units that the server may have put on another table: no answer came. */
  openMove?: OpenMove | null;
}

/** Something that happened to a table: who took it over, or what was changed on it. */
export interface TableEvent {
  /** Never changes: other services remember by it what they have already sent. */
  id: string;
  type: string;
  fromName: string | null;
  toName: string;
  toId?: string;
  byName?: string;
  at: string;
  reason?: string;
  quantity?: number;
}

export interface CancelledItem {
  id: string;
  name: string;
  quantity: number;
  price: number;
  reason: string;
  by: string | null;
  at: string;
}

/** How money is taken at a table. `MIXED` only sums several legs up for a receipt: a session never keeps it. */
export type PaymentLegMethod = "CASH" | "COUNTER" | "CREDIT_NOTE" | "MIXED";

export interface PaymentLeg {
  method: PaymentLegMethod;
  amount: number;
  /** The part of it that is a tip. */
  tip?: number;
  /** Taken at another till, and nobody has said how: no server does. */
  isUnnamed?: true;
}

/** So many units of one line. */
export interface PaymentSelectionEntry {
  itemId: string;
  quantity: number;
  /** What they cost together, after their deals, when a guest paid for them. */
  worth?: number;
}

/** The use of loyalty by somebody who pays a part of the table. */
export interface LoyaltyRedeemChoice {
  points: number;
  value: number;
  /** The product given as a reward. */
  productId?: string;
  rewardName?: string;
  rewardId?: string;
}

export interface TablePayer {
  phone: string;
  name?: string;
  customerId?: string;
}

/** What a guest has handed over of their part, as long as it is no payment yet: in no book, but in somebody's hands. */
export interface GuestPart {
  /** How many units of each line they pay for. */
  units: Readonly<Record<string, number>>;
  legs: readonly PaymentLeg[];
  payer?: TablePayer | null;
  redeem?: LoyaltyRedeemChoice | null;
  /** The open dialog that shares the bill out, as long as only that one has noted this. */
  sharesId?: string;
  /** Cash of it which the till that had the table before took, and which the cash book has in that drawer. */
  counted?: number;
  /** It was to settle the table while the server was away: the drawer has opened, and the guests may have left. */
  isLast?: true;
}

export interface TableDiscount {
  type: "percent" | "amount";
  value: number;
  /** The member who granted it: somebody else may collect the money. */
  grantedBy?: string;
}

export interface TableCreditNote {
  code: string;
  available: number;
}

/** What a guest paid, for their points. */
export interface ShareRequest {
  /** The table's orders that are still to be paid. */
  orderIds: readonly string[];
  amountPaid: number;
  /** What the person's dishes cost: points are worth no more. */
  maxValue: number;
  tableName: string;
}

export interface TableLoyaltyShare {
  id: string;
  shareKey: string;
  phone: string;
  name?: string;
  pointsRedeemed: number;
  redeemValue: number;
  rewardName?: string | null;
  /** As long as the server does not know the share. */
  unsent?: ShareRequest;
}

export type ReceiptStatus = "off" | "pending" | "printed" | "failed";

export interface PaidItem {
  name: string;
  quantity: number;
  /** The line's options as one text. */
  detail?: string;
  total?: number;
  options?: Array<{ name: string; price: number; removed?: true }>;
}

/** What one guest has paid at the table. */
export interface TablePaymentRecord {
  id: string;
  /** Empty when an earlier version took it and did not write down when. */
  at: string;
  /** Empty when loyalty paid the whole share. */
  legs: PaymentLeg[];
  items: PaidItem[];
  by: string | null;
  /** What the table still owed afterwards, tip included. */
  remainingAfter?: number;
  /** The units that were paid for. None: an amount for no dish in particular. */
  selection?: PaymentSelectionEntry[];
  receipt: ReceiptStatus;
  loyalty?: Pick<TableLoyaltyShare, "phone" | "name" | "pointsRedeemed" | "redeemValue" | "rewardName"> &
    Partial<Pick<TableLoyaltyShare, "shareKey">>;
}

export interface SessionCustomer {
  id?: string;
  name: string;
  phone?: string;
}

export interface ExternalBillTerms {
  tip?: number;
  discount?: TableDiscount | null;
  /** All that it knows to be taken at the table, here or at another till. */
  taken?: number;
  /** The same sum as it was last sent, as long as no answer has come. */
  telling?: number;
}

/** How one order of the server is paid when its table settles. */
export interface OrderSettlement {
  orderId: string;
  method: PaymentLegMethod;
  /** Only when the method is `MIXED`: one entry a method. */
  payments?: PaymentLeg[];
  /** So much cash has to stand on the order first. It is paid beside that. */
  deposit?: number;
}

/**
 * How the server is told that a table is paid: written down before it is, so that a lost answer or a reload changes
 * nothing.
 */
export interface TableBooking {
  /** One entry an order, in the order in which they are paid. */
  orders: Array<OrderSettlement & { due: number; tip: number }>;
  creditNoteCode?: string;
}

/** The reservation that a table was kept for when guests sat down there. */
export interface TableReservation {
  id: string;
  /** Whoever opened the table has said whether they are those guests, or others who leave before them. */
  isTheirs: boolean;
}

/** An order of the server that a table has. */
export interface TableOrder {
  id: string;
  /** Where it was paid, once it is. "shared": elsewhere, and a part taken here may have been counted. */
  paid?: "here" | "elsewhere" | "shared";
  /** The orders that were paid while this one was on the bill too: they may have deals together, which stand. */
  paidBeside?: readonly string[];
  /**
   * What of the table's money it has. Before it is paid that is cash, which a plain server has as its deposit: other
   * tills ask for the rest. With "shared", also the card that may have been counted.
   */
  legs?: readonly PaymentLeg[];
  /** What another till has taken off it: a discount of the whole table takes its place. */
  discountElsewhere?: number;
}

/**
 * A table that is open on this till. Lives on the device; the server sees its orders. Guests' money comes in by
 * `payments` and goes out by `orders`: see `tables/rules/money.ts`.
 */
export interface TableSession {
  tableId: string;
  couverts: number;
  items: TableLine[];
  openedAt: string;
  /** Their bill was asked for. */
  billRequestedAt?: string;
  servedBy?: { id: string; name: string };
  customer?: SessionCustomer | null;
  /** What the kitchen is to know of all that is sent next. */
  kitchenNote?: string;
  reservation?: TableReservation;
  /** All that the server has of it, paid or not. */
  orders: readonly TableOrder[];
  /** All that guests have paid, the first one first. */
  payments: readonly TablePaymentRecord[];
  guestPart?: GuestPart;
  /** All that the table gives, also what guests have paid with their parts. */
  tip?: number;
  /** The waiters' app has it on the orders already, and may change it. */
  tipFromApp?: true;
  discount?: TableDiscount | null;
  creditNote?: TableCreditNote | null;
  cancelledItems?: CancelledItem[];
  handoffs?: TableEvent[];
  /** The waiter app's bills that this table took over. */
  externalBillIds?: string[];
  /** What each of them last said, or was told: only a change of it concerns the till. */
  externalBillTerms?: Record<string, ExternalBillTerms>;
  /** The server has refused one: what it has no deposit for was told as the table's cash, and so is the next. */
  takesNoDeposit?: true;
  loyaltyShares?: TableLoyaltyShare[];
  /** All is paid, and the server may not have it yet. */
  booking?: TableBooking;
  /** Set once these guests have changed to another table: see `visitOf`. */
  visitId?: string;
  /** The visits of other tables that joined this one. */
  joinedVisits?: string[];
  /** The ids of what a former till of this table sent afterwards, so that a repeat is not added twice. */
  receivedRests?: string[];
}

export interface ClosedTableSession {
  id: string;
  tableId: string;
  tableName: string;
  couverts: number;
  openedAt: string;
  closedAt: string;
  closeReason: "paid" | "forced";
  /** This till has not taken the last of the money. */
  isPaidElsewhere?: true;
  /** The table with its payments, where they are in no book and go back to the guests. */
  withMoney?: TableSession;
  itemCount: number;
  revenue: number;
}

/** What the till keeps of its tables, written whole at each change. */
export interface TableData {
  rooms: FloorRoom[];
  tables: FloorTable[];
  decor: FloorDecor[];
  sessions: Record<string, TableSession>;
  currentRoomId: string | null;
  history: ClosedTableSession[];
}
