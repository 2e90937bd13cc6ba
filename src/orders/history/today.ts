import type { Order } from "@/core/orders/order";
import { round2 } from "@/core/lib/money";

/** Since midnight on this till's clock. */
export const isToday = (moment: string): boolean => new Date(moment).getTime() >= new Date().setHours(0, 0, 0, 0);

/** Today's part of the orders listed. */
export function todayFigures(orders: readonly Order[]): { count: number; collected: number } {
  const today = orders.filter(({ createdAt }) => isToday(createdAt));
  const paid = today.filter(({ status }) => status === "PAID" || status === "COMPLETED");
  return { count: today.length, collected: round2(paid.reduce((sum, { totalAmount }) => sum + totalAmount, 0)) };
}
