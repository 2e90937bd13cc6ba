import { knowsAdditions } from "@/core/http/additions";
import type { Order } from "@/core/orders/order";
import { fetchOrders } from "@/core/orders/service/orderService";
import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { isOlder } from "@/orders/liveOrders";
import { getDeposits } from "@/payments/credits/deposits";
import type { Deposits } from "./unpaidFigures";

const PAGE_SIZE = 100;
/** A plain server answers with its whole history, the latest first. */
const PAGES_OF_HISTORY = 3;
/** As many as one request asks for. */
const DEPOSITS_AT_ONCE = 200;

/** One without a customer has nobody to be asked. */
const isOwed = (order: Order): boolean => isDeferredUnpaid(order) && Boolean(order.customerId || order.customerName);

const oldestFirst = (orders: readonly Order[]): Order[] =>
  [...orders].sort((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));

export interface UnpaidOrders {
  orders: Order[];
  /** While the server is away they come from this till's own memory: there may be others. */
  isLastSeen: boolean;
}

/** Every order that a customer still owes, the oldest first. Our back end picks them out of the whole history. */
export async function loadUnpaidOrders(): Promise<UnpaidOrders> {
  const found = new Map<string, Order>();
  let isLastSeen = false;

  for (let page = 1, totalPages = 1; page <= totalPages; page += 1) {
    const answer = await fetchOrders(page, PAGE_SIZE, undefined, undefined, { extra: { unpaid: "true" } });
    for (const order of answer.orders) found.set(order.id, order);
    isLastSeen ||= answer.isLastSeen;
    totalPages = knowsAdditions() ? answer.totalPages : Math.min(answer.totalPages, PAGES_OF_HISTORY);
  }

  // What this till remembers has paid orders among them.
  return { orders: oldestFirst([...found.values()].filter(isOwed)), isLastSeen };
}

/** The deposits on these orders. Those of a request that failed are left out: they are unknown, not zero. */
export async function loadDeposits(orderIds: readonly string[]): Promise<Deposits> {
  const batches = Array.from({ length: Math.ceil(orderIds.length / DEPOSITS_AT_ONCE) }, (_, index) =>
    orderIds.slice(index * DEPOSITS_AT_ONCE, (index + 1) * DEPOSITS_AT_ONCE),
  );
  const answers = await Promise.all(
    batches.map((ids) =>
      getDeposits(ids).then(
        (balances) => ids.map((id) => [id, balances[id] ?? 0] as const),
        () => [],
      ),
    ),
  );

  return new Map(answers.flat());
}

/**
 * The list with what was heard of its orders since: what a colleague has taken on another till must not be asked for
 * here as well. One that is paid by now stays known, for whoever has it open.
 */
export function withHeard<T extends { orders: readonly Order[]; deposits: Deposits }>(
  list: T,
  heard: Iterable<Order>,
): T {
  const orders = new Map(list.orders.map((order) => [order.id, order]));
  const deposits = new Map(list.deposits);

  for (const order of heard) {
    const known = orders.get(order.id);
    if (known ? isOlder(order, known) : !isOwed(order)) continue;
    orders.set(order.id, order);
    if (order.due) deposits.set(order.id, order.due.deposit);
  }

  return { ...list, orders: oldestFirst([...orders.values()]), deposits };
}
