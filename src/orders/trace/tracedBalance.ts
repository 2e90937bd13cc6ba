import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { keepBalance, keptBalance } from "@/core/orders/keptBalances";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { fetchOrderTrace, type TraceEntry } from "@/core/orders/service/orderTrace";
import { getPermissions } from "@/core/permissions/usePermissions";
import { isBalanceOnItsWay } from "../money/collectBalance";
import { onOrderHeard, ordersStore } from "../ordersStore";

/**
 * What the change of a paid order left to collect, for the tills that did not make it: a plain server says it to that
 * one alone. The order's history has the change and every payment, for whoever may read it.
 */

/** Undefined where the history does not tell. */
function leftByTrace({ totalAmount }: Pick<Order, "totalAmount">, trace: readonly TraceEntry[]): number | undefined {
  const sale = trace.find(({ action }) => action === "ORDER_FINALIZED");
  const since = trace.filter(({ at }) => sale && Date.parse(at) > Date.parse(sale.at));
  const isGivenBack = since.some(({ action }) => /REFUND|CREDIT/.test(action));
  const paid = toNumber(sale?.detail?.total);
  if (isGivenBack || paid === 0 || !since.some(({ action }) => action === "ORDER_ADJUSTMENT")) return undefined;
  return Math.max(0, round2(since.reduce((left, { detail }) => left - toNumber(detail?.amount), totalAmount - paid)));
}

export function noteTracedBalance(order: Order, trace: readonly TraceEntry[]): void {
  if (order.due || !isPaid(order) || isBalanceOnItsWay(order.id)) return;
  const left = leftByTrace(order, trace);
  if (left !== undefined && left !== keptBalance(order)) keepBalance(order, left);
}

/** It costs more than what was paid for it, or did. */
function mayOwe(order: Order): boolean {
  if (order.due || !isPaid(order)) return false;
  const before = ordersStore.getState().orders.find(({ id }) => id === order.id);
  return keptBalance(order) > 0 || (before !== undefined && isPaid(before) && before.totalAmount < order.totalAmount);
}

onOrderHeard((order) => {
  if (!mayOwe(order) || !getPermissions().can("view_activity_log")) return;
  // Without it the order's panel asks again.
  fetchOrderTrace(order.id).then(
    (trace) => noteTracedBalance(order, trace),
    () => undefined,
  );
});
