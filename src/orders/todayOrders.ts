import { createStore } from "zustand/vanilla";
import { startOfToday } from "@/core/business/today";
import { isOlder, OFFLINE_ORDER_PREFIX, type Order } from "@/core/orders/order";
import { readLatestOrders } from "@/core/orders/service/orderCaches";
import { fetchOrders } from "@/core/orders/service/orderService";
import { onLogout } from "@/core/session/restaurantSession";

const PAGE_SIZE = 100;

/**
 * Every order of today, as it was read last. What was heard since is in this till's memory. Undefined while neither may
 * know of one: that would be a wrong sum.
 */
export const todayStore = createStore<{ read: readonly Order[] | undefined }>(() => ({ read: undefined }));

/** From here on orders come and go without this till hearing of it, or have done so. */
export const forgetToday = (): void => todayStore.setState({ read: undefined });
onLogout(forgetToday);

/**
 * The day as it was read, with what this till has heard, sold and changed since. Its memory has orders of days before
 * too: whoever adds up takes those of today.
 */
export function withLatestOrders(read: readonly Order[]): Order[] {
  const orders = new Map(read.map((order) => [order.id, order]));

  for (const order of readLatestOrders()) {
    const before = orders.get(order.id);
    if (!before || !isOlder(order, before)) orders.set(order.id, order);
  }

  return [...orders.values()];
}

/** Reads every order of today that the server knows, or this till while the server is away. The newest come first. */
export async function readToday(signal: AbortSignal): Promise<void> {
  const start = startOfToday();
  const found: Order[] = [];

  for (let page = 1, isMore = true; isMore; page += 1) {
    const { orders, totalPages } = await fetchOrders(page, PAGE_SIZE, undefined, signal, {
      extra: { from: start.toISOString() },
    });

    found.push(...orders);
    const oldest = orders.at(-1);
    isMore = oldest !== undefined && page < totalPages && Date.parse(oldest.createdAt) >= start.getTime();
  }

  if (signal.aborted) return;

  // A sale made without the server gives way to the server's order in this till's memory alone.
  todayStore.setState({ read: found.filter(({ id }) => !id.startsWith(OFFLINE_ORDER_PREFIX)) });
}
