import { knowsAdditions } from "@/core/http/additions";
import { isNetworkError } from "@/core/http/failures";
import { isOlder, type Order } from "@/core/orders/order";
import { isDebt } from "@/core/orders/orderCapabilities";
import { cachedOrder, readDebts } from "@/core/orders/service/orderCaches";
import { fetchOrders, readAgain } from "@/core/orders/service/orderService";

const PAGE_SIZE = 100;
/** A plain server answers with its whole history, the latest first. */
const PAGES_OF_HISTORY = 3;
export const LATEST_ORDERS = PAGES_OF_HISTORY * PAGE_SIZE;

const oldestFirst = (orders: readonly Order[]): Order[] =>
  [...orders].sort((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));

export interface UnpaidOrders {
  orders: Order[];
  /** While the server is away they come from this till's own memory: there may be others. */
  isLastSeen: boolean;
  /** The server has older orders, of which this till knows only those that it has seen unpaid. */
  isCutOff: boolean;
}

/** The debts that are not among these. Nothing when the server does not answer. */
const readOlder = (latest: readonly Order[]): Promise<Order[] | undefined> =>
  readAgain(readDebts(), latest).catch((error: unknown) => {
    if (isNetworkError(error)) return undefined;
    throw error;
  });

/**
 * Every order that a customer still owes, the oldest first. Our back end picks them out of the whole history. To the
 * latest orders of a plain server the till adds what it has seen there before.
 */
export async function loadUnpaidOrders(): Promise<UnpaidOrders> {
  const found = new Map<string, Order>();
  let isLastSeen = false;
  let isCutOff = false;

  for (let page = 1, totalPages = 1; page <= totalPages; page += 1) {
    const answer = await fetchOrders(page, PAGE_SIZE, undefined, undefined, { extra: { ours: { unpaid: "true" } } });
    for (const order of answer.orders) found.set(order.id, order);
    isLastSeen ||= answer.isLastSeen;
    isCutOff = !knowsAdditions() && answer.totalPages > PAGES_OF_HISTORY;
    totalPages = isCutOff ? PAGES_OF_HISTORY : answer.totalPages;
  }

  if (!knowsAdditions()) {
    const older = isLastSeen ? undefined : await readOlder([...found.values()]);
    isLastSeen ||= !older;
    for (const order of older ?? readDebts().flatMap((id) => cachedOrder(id) ?? [])) found.set(order.id, order);
  }

  // What this till remembers has paid orders among them.
  return { orders: oldestFirst([...found.values()].filter(isDebt)), isLastSeen, isCutOff };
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
