import { isInKitchen } from "@/core/kitchen/inKitchen";
import { withoutOtherWindows } from "@/core/lib/windowLock";
import type { Order } from "@/core/orders/order";
import { fetchOrder, fetchOrders } from "@/core/orders/service/orderService";
import { tellTakenBack } from "@/kitchen/changes/kitchenChanges";
import { findKitchenRetry } from "@/kitchen/queue/kitchenRetryQueue";
import { awaitedOrders, endAwaited, isTicketOut } from "@/kitchen/tickets/cooksOfOrder";

/**
 * A customer or a delivery service cancels at no till, and a plain server writes no ticket of that: the till that has
 * printed the order tells the cooks. An order does not say who cancelled it, so what a colleague gives back at another
 * till may come out at both.
 */

const isAwaited = (orderId: string): boolean => awaitedOrders().includes(orderId);

function tellCooks(order: Order, itemIds: readonly string[] = []): void {
  if (itemIds.length === 0) endAwaited(order.id);
  // They have it from this till, paid or not.
  void tellTakenBack(isInKitchen(order) ? order : { ...order, status: "PREPARING" }, itemIds);
}

/** A ticket that is late here leaves the queue by itself, or has come out at another till, which tells the cooks. */
const isPrintedHere = (orderId: string): boolean =>
  isTicketOut(orderId) || (findKitchenRetry(orderId)?.state.step ?? "late") !== "late";

/** What was handed over is eaten, whatever becomes of its money. */
export async function hearOfOutsideOrder(order: Order): Promise<void> {
  const { id, status, paymentStatus } = order;
  if (status === "COMPLETED") return endAwaited(id);
  if (status !== "CANCELLED" && paymentStatus !== "REFUNDED") return;
  if (!isAwaited(id) || !isPrintedHere(id)) return;

  // All windows of the till hear of it in the same moment.
  await withoutOtherWindows("outside_orders", async () => {
    if (isAwaited(id)) tellCooks(order);
  });
}

/** The event only names the order. */
export async function hearOfRefund(orderId: string): Promise<void> {
  if (isAwaited(orderId)) await hearOfOutsideOrder(await fetchOrder(orderId));
}

const MOST_CANCELLED = 100;

/** Tells of what was cancelled while this till heard nothing. Some servers may leave what was refunded open. */
export async function catchUpCancelledOrders(open: readonly Order[]): Promise<void> {
  if (awaitedOrders().length === 0) return;
  const { orders } = await fetchOrders(1, MOST_CANCELLED, undefined, undefined, { status: "CANCELLED" });
  for (const order of [...open, ...orders]) await hearOfOutsideOrder(order);
}

/** Cancels an order at this till, or gives back all or some of it, and tells its cooks. */
export async function takeBackHere<T>(
  order: Order,
  takeBack: () => Promise<T>,
  itemIds?: readonly string[],
): Promise<T> {
  const wasAwaited = isAwaited(order.id);
  const result = await takeBack();
  if (!wasAwaited) void tellTakenBack(order, itemIds);
  // Else its event came before the answer, and the cooks have read it.
  else if (isAwaited(order.id)) tellCooks(order, itemIds);
  return result;
}
