import type { OrderStatus } from "@/core/business/orderStatus";
import type { OrderColumns } from "@/core/orders/classifyOrders";
import type { Order } from "@/core/orders/order";

export type ColumnKey = keyof OrderColumns;

export const COLUMN_KEYS: readonly ColumnKey[] = ["awaitingPayment", "toPrepare", "preparing", "ready"];

/** The ids of each column's orders as the staff has put them. */
export type ColumnOrder = Readonly<Record<ColumnKey, readonly string[]>>;

export const NO_ORDER: ColumnOrder = { awaitingPayment: [], toPrepare: [], preparing: [], ready: [] };

const isSame = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((id, index) => id === b[index]);

/**
 * Whoever stays keeps the place, new orders come last. Without a change the same value comes back: nothing is drawn
 * again.
 */
export function reconcileColumnOrder(manual: ColumnOrder, columns: OrderColumns): ColumnOrder {
  let next = manual;

  for (const key of COLUMN_KEYS) {
    const ids = new Set(columns[key].map(({ id }) => id));
    const kept = manual[key].filter((id) => ids.delete(id));
    const reconciled = [...kept, ...ids];
    if (!isSame(reconciled, manual[key])) next = { ...next, [key]: reconciled };
  }

  return next;
}

export function applyColumnOrder(orders: readonly Order[], ids: readonly string[]): Order[] {
  const byId = new Map(orders.map((order) => [order.id, order]));
  return ids.flatMap((id) => byId.get(id) ?? []);
}

/** The ids with one of them in the place of another; at the end when that one is not there. */
export function placedBefore(ids: readonly string[], id: string, beforeId: string | undefined): string[] {
  const rest = ids.filter((each) => each !== id);
  const index = beforeId === undefined ? -1 : rest.indexOf(beforeId);
  return index < 0 ? [...rest, id] : rest.toSpliced(index, 0, id);
}

/** What happens to an order that is dropped into another column. */
export type DropAction = { type: "advanceStatus"; status: OrderStatus } | { type: "revert" };

export function boardDropAction(status: OrderStatus, target: ColumnKey): DropAction | undefined {
  if (target === "preparing") {
    if (status === "PAID") return { type: "advanceStatus", status: "PREPARING" };
    if (status === "READY") return { type: "revert" };
  }

  return target === "ready" && status === "PREPARING" ? { type: "advanceStatus", status: "READY" } : undefined;
}

const COLUMN_PREFIX = "dashboard-column:";

export const boardColumnDroppableId = (key: ColumnKey): string => `${COLUMN_PREFIX}${key}`;

export const parseBoardColumnId = (id: string): ColumnKey | undefined =>
  COLUMN_KEYS.find((key) => id === boardColumnDroppableId(key));

export const paidOrderIdsToStart = (orders: readonly Order[]): string[] =>
  orders.filter(({ status, items }) => status === "PAID" && items.some(({ isHeld }) => !isHeld)).map(({ id }) => id);

/** One after the other: a till books one payment at a time. */
export async function confirmSequentially<T>(
  orders: readonly T[],
  confirm: (order: T) => Promise<unknown>,
): Promise<{ confirmedCount: number; failedCount: number }> {
  let failedCount = 0;
  for (const order of orders) await confirm(order).catch(() => (failedCount += 1));
  return { confirmedCount: orders.length - failedCount, failedCount };
}
