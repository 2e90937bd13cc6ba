import type { LineDiscount, SelectedOption } from "@/core/orders/order";

export interface FloorZone {
  id: string;
  name: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Positions and sizes are in pixels of the room's plan. */
export interface FloorRoom {
  id: string;
  name: string;
  order: number;
  backgroundUrl?: string;
  canvasWidth?: number;
  canvasHeight?: number;
  zones?: FloorZone[];
}

export interface FloorTable {
  id: string;
  name: string;
  seats: number;
  roomId: string;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation?: number;
  shape: "rect" | "round";
  /** The server's revision of the table. */
  version?: number;
  /** The server may not know the table as it stands here. */
  pendingSync?: boolean;
}

export type DecorType = "wall" | "bar" | "door" | "window" | "plant" | "text" | "polywall";

export interface FloorDecor {
  id: string;
  roomId: string;
  type: DecorType;
  x: number;
  y: number;
  width: number;
  height: number;
  rotation?: number;
  label?: string;
  /** The corners of a drawn wall, as x, y pairs from the item's own corner. */
  points?: number[];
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
  quantity: number;
  paidQuantity: number;
  /** The line is in a server order. */
  sent: boolean;
  isHeld?: boolean;
  note?: string;
  selectedOptions?: SelectedOption[];
  backendOrderId?: string;
  backendLineId?: string;
  pendingOptions?: { selectedOptions: SelectedOption[]; basePrice: number } | null;
  pendingCancel?: { quantity: number; reason: string } | null;
}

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

export interface PaymentLeg {
  method: string;
  amount: number;
}

export interface TableDiscount {
  type: "percent" | "amount";
  value: number;
}

export interface TableCreditNote {
  code: string;
  available: number;
}

export interface TableLoyaltyShare {
  id: string;
  shareKey: string;
  phone: string;
  name?: string;
  pointsRedeemed: number;
  redeemValue: number;
  rewardName?: string | null;
}

/** One partial payment, for the payments list and its receipts. */
export interface TablePaymentRecord {
  id: string;
  [field: string]: unknown;
}

/** A table that is open on this till. Lives on the device; the server sees its orders. */
export interface TableSession {
  tableId: string;
  couverts: number;
  items: TableLine[];
  openedAt: string;
  status: "open" | "bill_requested";
  billRequestedAt?: string;
  servedBy?: { id: string; name: string };
  customer?: { id?: string; name: string; phone?: string } | null;
  backendOrderIds?: string[];
  confirmedBackendOrderIds?: string[];
  pendingPayments?: PaymentLeg[];
  paymentLog?: TablePaymentRecord[];
  amountPaid?: number;
  tip?: number;
  tipFromApp?: boolean;
  discount?: TableDiscount | null;
  discountFromApp?: boolean;
  creditNote?: TableCreditNote | null;
  cancelledItems?: CancelledItem[];
  handoffs?: TableEvent[];
  externalBillIds?: string[];
  settledLegs?: PaymentLeg[];
  loyaltyShares?: TableLoyaltyShare[];
}

export interface ClosedTableSession {
  id: string;
  tableId: string;
  tableName: string;
  couverts: number;
  openedAt: string;
  closedAt: string;
  closeReason: "paid" | "forced";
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
