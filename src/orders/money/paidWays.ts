import { PAYMENT_METHOD_LABELS } from "@/core/business/paymentMethods";
import { knowsAdditions } from "@/core/http/additions";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { mayHavePaidApart } from "@/tables/tableOfOrder";

/**
 * A plain server names one way in which an order was paid, and not that a part had been taken in advance, in cash: of
 * an order that was paid later, or at its table.
 */
export const mayHaveAdvance = (order: Order): boolean =>
  order.paymentMethod !== "CASH" && (order.paymentDeferred === true || mayHavePaidApart(order));

const isUnsure = (order: Order): boolean =>
  !knowsAdditions() && !order.paymentLines && order.paymentMethod !== "MIXED" && mayHaveAdvance(order);

const labelOf = (method: string): string => PAYMENT_METHOD_LABELS[method] ?? method;

/** Each way in which a paid order was paid. Without an amount, it paid all of it. */
export function paidWays(order: Order): Array<{ label: string; amount?: number }> {
  const { paymentMethod, paymentLines = [] } = order;
  const sums = new Map<string, number>();
  for (const { method, amount } of paymentLines) sums.set(method, round2((sums.get(method) ?? 0) + amount));
  if (sums.size > 1) return [...sums].map(([method, amount]) => ({ label: labelOf(method), amount }));

  const [only = paymentMethod] = sums.keys();
  return only && !isUnsure(order) ? [{ label: labelOf(only) }] : [];
}

/** For its paper, which says nothing that may be wrong. */
export const withKnownWay = (order: Order): Order => (isUnsure(order) ? { ...order, paymentMethod: null } : order);
