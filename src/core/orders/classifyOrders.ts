import type { OrderStatus } from "@/core/business/orderStatus";
import type { Order } from "./order";
import { isMoneyTaken } from "./orderActs";

/** The live orders by stage. An order with held items may stand in two of them. */
export interface OrderColumns {
  awaitingPayment: Order[];
  toPrepare: Order[];
  preparing: Order[];
  ready: Order[];
}

type Placed = Pick<Order, "status" | "items">;

const hasHeldItem = (order: Placed) => order.items.some((item) => item.isHeld);
const hasSentItem = (order: Placed) => order.items.some((item) => !item.isHeld);

function isToPrepare(order: Placed): boolean {
  if (order.status === "AWAITING_PAYMENT") return false;
  return hasHeldItem(order) || (order.status === "PAID" && hasSentItem(order));
}

export const classifyOrders = (orders: readonly Order[]): OrderColumns => ({
  awaitingPayment: orders.filter((order) => order.status === "AWAITING_PAYMENT"),
  toPrepare: orders.filter(isToPrepare),
  preparing: orders.filter((order) => order.status === "PREPARING" && hasSentItem(order)),
  ready: orders.filter((order) => order.status === "READY"),
});

/** Orders that no count of the day includes: they may never be paid. */
export const UNCOUNTED_ORDER_STATUSES: readonly OrderStatus[] = ["AWAITING_PAYMENT", "CANCELLED"];
const REVENUE_STATUSES: readonly OrderStatus[] = ["PAID", "PREPARING", "READY", "COMPLETED"];

/** How many orders were taken since the day began, and what they brought in. */
export function computeTodayStats(orders: readonly Order[], start: Date): { orders: number; revenue: number } {
  const counted = orders.filter(
    (order) => Date.parse(order.createdAt) >= start.getTime() && !UNCOUNTED_ORDER_STATUSES.includes(order.status),
  );
  const revenue = counted
    .filter((order) => REVENUE_STATUSES.includes(order.status))
    .reduce((sum, { totalAmount, refundedAmount = 0 }) => sum + totalAmount - refundedAmount, 0);

  return { orders: counted.length, revenue };
}

/** In the kitchen or on the counter, and not paid yet. */
export const isUnpaidKitchenOrder = ({
  status,
  paymentStatus,
  isFinalized,
}: Pick<Order, "status" | "paymentStatus" | "isFinalized">): boolean =>
  (status === "PREPARING" || status === "READY") && !isMoneyTaken(paymentStatus) && !isFinalized;
