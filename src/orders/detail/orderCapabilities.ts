import { OFFLINE_ORDER_PREFIX, type Order } from "@/core/orders/order";
import { isUnpaidKitchenOrder } from "@/core/orders/classifyOrders";
import { creditableAmount } from "./orderMoney";

/** Taken and not paid: to be collected later. An order that was closed without a payment still is. */
export function isDeferredUnpaid({ paymentStatus, status, paymentDeferred }: Pick<Order, "status"> & { paymentStatus?: string | undefined; paymentDeferred?: boolean | undefined }): boolean {
  if (paymentStatus === "SUCCEEDED" || status === "CANCELLED") return false;
  return paymentDeferred === true || status === "PREPARING" || status === "READY" || status === "COMPLETED";
}

/** Its money can be taken. A sale that stopped before its payment was opened is still pending. */
export const awaitsPayment = (order: Pick<Order, "status" | "paymentStatus" | "paymentDeferred">): boolean =>
  isDeferredUnpaid(order) || (isCancellable(order) && order.paymentStatus !== "SUCCEEDED");

export const isCancellable = ({ status }: Pick<Order, "status">): boolean => status === "PENDING" || status === "AWAITING_PAYMENT";

const PAID_STATUSES: readonly string[] = ["PAID", "PREPARING", "READY", "COMPLETED"];
export const isRefundable = ({ status, paymentStatus }: Pick<Order, "status" | "paymentStatus">): boolean => paymentStatus === "SUCCEEDED" && PAID_STATUSES.includes(status);

/** Paid, and not all given back already. */
export const canIssueCreditNote = (order: Order): boolean => isRefundable(order) && (creditableAmount(order) > 0 || order.refundedAmount === undefined);

/** How the lines of an order are changed: in the register, one by one, or with a settlement of what was paid. */
export type OrderEditMode = "FULL_EDIT" | "ITEMS_ONLY" | "ADJUST_FINALIZED";

const IN_PROGRESS: readonly string[] = ["PAID", "PREPARING", "READY"];

export function orderEditMode(order: Order): OrderEditMode {
  // Whatever is in it: what the change costs must be settled.
  if (order.paymentStatus === "SUCCEEDED") return "ADJUST_FINALIZED";
  // The register cannot take a combo apart again.
  if (order.items.some((item) => item.comboMenuId)) return "ITEMS_ONLY";
  if (isCancellable(order) || isUnpaidKitchenOrder(order)) return "FULL_EDIT";
  return IN_PROGRESS.includes(order.status) ? "ADJUST_FINALIZED" : "ITEMS_ONLY";
}

/** A sale that has not reached the server yet has nothing there to change. */
export const isEditable = (order: Pick<Order, "id" | "status">): boolean => (isCancellable(order) || IN_PROGRESS.includes(order.status)) && !order.id.startsWith(OFFLINE_ORDER_PREFIX);
