import type { PermissionKey } from "@/core/permissions/catalogue";
import { isUnpaidKitchenOrder } from "./classifyOrders";
import { OFFLINE_ORDER_PREFIX, type Order } from "./order";
import { isMoneyTaken, isPaid, type OrderAct, rightsToAct } from "./orderActs";

/** Taken and not paid: to be collected later. An order that was closed without a payment still is. */
export function isDeferredUnpaid({
  paymentStatus,
  status,
  paymentDeferred,
}: Pick<Order, "status"> & { paymentStatus?: string | undefined; paymentDeferred?: boolean | undefined }): boolean {
  if (isMoneyTaken(paymentStatus) || status === "CANCELLED") return false;
  return paymentDeferred === true || status === "PREPARING" || status === "READY" || status === "COMPLETED";
}

/** A customer owes it: one without a name has nobody to be asked. */
export const isDebt = (order: Order): boolean =>
  isDeferredUnpaid(order) && Boolean(order.customerId || order.customerName);

/**
 * Whether a member may do this with the order as it is. A sale that has not reached the server yet has nothing there to
 * change.
 */
export function mayAct(
  act: OrderAct,
  order: Pick<Order, "id" | "status" | "paymentStatus">,
  can: (right: PermissionKey) => boolean,
): boolean {
  const rights = order.id.startsWith(OFFLINE_ORDER_PREFIX) ? undefined : rightsToAct(act, order);
  return rights !== undefined && (rights.length === 0 || rights.some(can));
}

/** How the lines of an order are changed: in the register, one by one, or with a settlement of what was paid. */
export type OrderEditMode = "FULL_EDIT" | "ITEMS_ONLY" | "ADJUST_FINALIZED";

const IN_PROGRESS: readonly string[] = ["PAID", "PREPARING", "READY"];
const isBeforePayment = ({ status }: Pick<Order, "status">): boolean =>
  status === "PENDING" || status === "AWAITING_PAYMENT";

export function orderEditMode(order: Order): OrderEditMode {
  // Whatever is in it: what the change costs must be settled.
  if (isPaid(order)) return "ADJUST_FINALIZED";
  // The register cannot take a combo apart again.
  if (order.items.some((item) => item.comboMenuId)) return "ITEMS_ONLY";
  if (isBeforePayment(order) || isUnpaidKitchenOrder(order)) return "FULL_EDIT";
  return IN_PROGRESS.includes(order.status) ? "ADJUST_FINALIZED" : "ITEMS_ONLY";
}

/** What was handed over is eaten: it is changed no more. */
export const isInProgress = (order: Pick<Order, "status">): boolean =>
  isBeforePayment(order) || IN_PROGRESS.includes(order.status);
