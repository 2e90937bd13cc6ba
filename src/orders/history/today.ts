import { startOfToday } from "@/core/business/today";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { isMoneyTaken } from "@/core/orders/orderActs";
import { balanceOf } from "@/core/orders/owedFor";

/**
 * The kitchen moves an order on after its payment, and hands over orders that are paid later: the status alone says
 * neither that there was money nor that there was none.
 */
const isCollected = ({ status, paymentStatus }: Order): boolean =>
  status === "PAID" || (status !== "CANCELLED" && isMoneyTaken(paymentStatus));

/** How many of these orders are of today, and what was collected for them and not given back. */
export function todayFigures(orders: readonly Order[]): { count: number; collected: number } {
  const start = startOfToday().getTime();
  const today = orders.filter(({ createdAt }) => Date.parse(createdAt) >= start);
  const paid = today.filter(isCollected);

  return {
    count: today.length,
    collected: round2(
      paid.reduce((sum, order) => sum + order.totalAmount - (order.refundedAmount ?? 0) - balanceOf(order), 0),
    ),
  };
}
