import type { LineDiscount, OrderStatus } from "@/core/orders/order";
import type { TableDiscount, TableEvent } from "./tableData";

/** The table that has an order open, as the server names it. */
export interface PayAt {
  tableId: string;
  tableName: string;
  deviceId: string | null;
}

export interface TableBillOption {
  id: string;
  name: string;
  price: number;
  groupName?: string | null;
  removed?: boolean | null;
  isDefault?: boolean | null;
  productId?: string | null;
}

export interface TableBillItem {
  id?: string;
  name: string;
  quantity: number;
  /** After the line's discount. */
  unitPrice: number;
  productId?: string | null;
  note?: string | null;
  /** The names of what was chosen; `selectedOptions` says more, where the server knows it. */
  options?: string[];
  selectedOptions?: TableBillOption[] | null;
  /** `amount` is what the whole line lost. */
  lineDiscount?: (Omit<LineDiscount, "type"> & { type: string; amount: number }) | null;
}

export interface TableBillOrder {
  id: string;
  status: OrderStatus;
  paymentStatus: string;
  total: number;
  orderedAt?: string;
  items?: TableBillItem[];
  /** The table of another till at which it is open. */
  openAt?: PayAt;
}

/** A table of the waiters' app, as the server keeps it. */
export interface TableBill {
  id: string;
  /** Missing where the app knows the table by its name alone. */
  tableId?: string | null;
  tableName: string;
  status: "OPEN" | "BILL_REQUESTED";
  covers: number;
  orders: TableBillOrder[];
  tip?: number | null;
  discount?: TableDiscount | null;
  paidAmount: number;
  remainingAmount: number;
  billRequestedAt?: string | null;
  /** Put aside as unpaid. */
  deferred?: boolean;
  events?: TableEvent[];
}
