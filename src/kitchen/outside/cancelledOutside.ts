import { createTurns } from "@/core/lib/turns";
import { withoutOtherWindows } from "@/core/lib/windowLock";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { currentTime } from "@/core/time/clock";
import { tellTakenBack } from "@/kitchen/changes/kitchenChanges";
import { awaitedOrders, noteAwaited } from "@/kitchen/tickets/cooksOfOrder";

/** After that, the number may be another customer's, whose dishes the cooks would leave. */
const SAME_NUMBER_MS = 12 * 3_600_000;

const { inTurn } = createTurns();

/**
 * Cancels an order at this till, or gives it back, and tells its cooks. The server's event may come before its answer:
 * it waits, or the cooks would read the same twice.
 */
export const takeBackHere = <T>(order: Order, takeBack: () => Promise<T>, itemIds?: readonly string[]): Promise<T> =>
  inTurn(order.id, async () => {
    const result = await takeBack();
    void tellTakenBack(order, itemIds);
    return result;
  });

async function tellIfCancelled(orderId: string): Promise<void> {
  const order = await fetchOrder(orderId).catch(() => undefined);
  // What this till has cancelled itself, it has told of meanwhile.
  if (!order || !awaitedOrders().includes(orderId)) return;

  const { status, paymentStatus, createdAt } = order;
  const isMade = status === "READY" || status === "COMPLETED";
  const isCancelled = status === "CANCELLED" || paymentStatus === "REFUNDED";
  const isOfToday = currentTime().getTime() - Date.parse(createdAt) < SAME_NUMBER_MS;
  if (isCancelled && !isMade && isOfToday) void tellTakenBack(order);
  else if (isCancelled || isMade) noteAwaited(orderId, false);
}

/**
 * A customer or a delivery service cancels at no till, and a plain server writes no ticket of that: the till that has
 * printed the order tells the cooks. An order does not say who cancelled it, so what a colleague gives back at another
 * till may come out at both.
 */
export async function hearOfOutsideOrder(orderId: string): Promise<void> {
  if (awaitedOrders().includes(orderId))
    await withoutOtherWindows("outside_orders", () => inTurn(orderId, () => tellIfCancelled(orderId)));
}

/** What was cancelled while this till heard nothing is on no list of open orders. */
export async function hearOfGoneOrders(open: readonly Order[]): Promise<void> {
  for (const orderId of awaitedOrders()) if (!open.some(({ id }) => id === orderId)) await hearOfOutsideOrder(orderId);
}
