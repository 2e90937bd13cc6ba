import { createStore } from "zustand/vanilla";
import { isRecord } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { storedRecords } from "@/core/lib/storedRecords";
import type { Order } from "./order";

/** A paid order that was changed on this till. */
interface ChangedOrder {
  orderId: string;
  /** What the customer has paid for it. */
  paid: number;
  /** What it costs since the change. Nothing as long as no answer has said so. */
  total?: number;
}

type Priced = Pick<Order, "id" | "totalAmount" | "due">;

const isChangedOrder = (value: unknown): value is ChangedOrder =>
  isRecord(value) && typeof value.orderId === "string" && typeof value.paid === "number";
const records = storedRecords("caisse_kept_balances", isChangedOrder, ({ orderId }) => orderId, { most: 100 });
/** Whoever shows what is owed follows it. */
export const keptBalancesStore = createStore(() => ({ changed: records.read() }));
records.watch(() => keptBalancesStore.setState({ changed: records.read() }));

/**
 * What a change of a paid order left to collect. A plain server says it once, to the till that made the change: that
 * one remembers. `there`: another till has changed the order since, was told the whole balance, and asks for it.
 */
function leftOf({ id, totalAmount }: Priced): { here: number; there: number } {
  const known = keptBalancesStore.getState().changed.find(({ orderId }) => orderId === id);
  const left = known ? Math.max(0, round2(totalAmount - known.paid)) : 0;
  const isChangedThere = known?.total !== undefined && known.total !== totalAmount;
  return isChangedThere ? { here: 0, there: left } : { here: left, there: 0 };
}

export const keptBalance = (order: Priced): number => leftOf(order).here;
export const balanceElsewhere = (order: Priced): number => leftOf(order).there;

export const forgetBalance = (orderId: string): void => {
  if (keptBalancesStore.getState().changed.some((known) => known.orderId === orderId)) records.drop(orderId);
};

/** What the server has said is still to be paid for a changed order. */
export function keepBalance({ id, totalAmount, due }: Priced, left: number): void {
  if (due || left <= 0) forgetBalance(id);
  else records.put({ orderId: id, paid: round2(totalAmount - left), total: totalAmount });
}

/** Before a change is sent: the page may be closed, or the answer lost, when the kitchen has the dish already. */
export function expectBalance(order: Priced): void {
  if (!order.due) records.put({ orderId: order.id, paid: round2(order.totalAmount - keptBalance(order)) });
}
