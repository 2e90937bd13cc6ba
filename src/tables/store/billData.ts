import type { LineDiscount, OrderStatus, SelectedOption } from "@/core/orders/order";
import type { PayAt } from "@/core/orders/orderActs";
import type { TableDiscount, TableEvent } from "./tableData";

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
  selectedOptions?: SelectedOption[] | null;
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
