import { knowsAdditions } from "@/core/http/additions";
import type { Order } from "@/core/orders/order";
import { isDebt } from "@/core/orders/orderCapabilities";
import { readDebts } from "@/core/orders/service/orderCaches";
import { fetchOrders, readAgain } from "@/core/orders/service/orderService";
import { isOlder } from "@/orders/liveOrders";

const PAGE_SIZE = 100;
/** A plain server answers with its whole history, the latest first. */
const PAGES_OF_HISTORY = 3;

const oldestFirst = (orders: readonly Order[]): Order[] =>
  [...orders].sort((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));

export interface UnpaidOrders {
  orders: Order[];
  /** While the server is away they come from this till's own memory: there may be others. */
  isLastSeen: boolean;
}

/**
 * Every order that a customer still owes, the oldest first. Our back end picks them out of the whole history. To the
 * latest orders of a plain server the till adds what it has seen there before.
 */
export async function loadUnpaidOrders(): Promise<UnpaidOrders> {
  const found = new Map<string, Order>();
  let isLastSeen = false;

  for (let page = 1, totalPages = 1; page <= totalPages; page += 1) {
    const answer = await fetchOrders(page, PAGE_SIZE, undefined, undefined, { extra: { unpaid: "true" } });
    for (const order of answer.orders) found.set(order.id, order);
    isLastSeen ||= answer.isLastSeen;
    totalPages = knowsAdditions() ? answer.totalPages : Math.min(answer.totalPages, PAGES_OF_HISTORY);
  }

  const seen = knowsAdditions() ? [] : readDebts();
  const older = isLastSeen ? seen : await readAgain(seen, [...found.values()]);
  for (const order of older) found.set(order.id, order);
  // What this till remembers has paid orders among them.
  return { orders: oldestFirst([...found.values()].filter(isDebt)), isLastSeen };
}

/**
 * The list with what was heard of its orders since: what a colleague has taken on another till must not be asked for
 * here as well. One that is paid by now stays known, for whoever has it open.
 */
export function withHeard(listed: readonly Order[], heard: Iterable<Order>): Order[] {
  const orders = new Map(listed.map((order) => [order.id, order]));

  for (const order of heard) {
    const known = orders.get(order.id);
    if (known ? !isOlder(order, known) : isDebt(order)) orders.set(order.id, order);
  }

  return oldestFirst([...orders.values()]);
}
