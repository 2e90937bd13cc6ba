import type { Order } from "@/core/orders/order";

/** Taken and not paid: to be collected later. An order that was closed without a payment still is. */
export function isDeferredUnpaid({ paymentStatus, status, paymentDeferred }: Pick<Order, "status"> & { paymentStatus?: string | undefined; paymentDeferred?: boolean | undefined }): boolean {
  if (paymentStatus === "SUCCEEDED" || status === "CANCELLED") return false;
  return paymentDeferred === true || status === "PREPARING" || status === "READY" || status === "COMPLETED";
}
