import type { Order } from "@/core/orders/order";
import { isUnpaidKitchenOrder } from "@/core/orders/classifyOrders";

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

/** The register rewrites whole orders that are not paid. It cannot take a combo apart again. */
export const isEditedInRegister = (order: Order): boolean =>
  !order.items.some((item) => item.comboMenuId) && (isCancellable(order) || isUnpaidKitchenOrder(order));
