import { round2 } from "@/core/lib/money";
import { keptBalance } from "./keptBalances";
import { OFFLINE_ORDER_PREFIX, type Order } from "./order";
import { isMoneyTaken, isPaid, type OrderDue } from "./orderActs";
import { isDeferredUnpaid } from "./orderCapabilities";

/**
 * What is owed for an order. One that does not say so itself is added up here, without a deposit: see `withDeposit`.
 */
export function owedFor(
  order: Pick<Order, "id" | "due" | "totalAmount" | "tip" | "paymentStatus" | "status">,
): OrderDue {
  const { due, totalAmount: total, tip = 0, status } = order;
  if (due) return due;
  const open = isPaid(order) ? keptBalance(order) : round2(total + tip);
  return { total, tip, deposit: 0, takenAtTable: 0, left: status === "CANCELLED" ? 0 : open, toReturn: 0 };
}

/** Still to be paid, and its server does not say what was taken for it in advance. */
export const lacksDue = ({ id, due, status, paymentStatus }: Order): boolean =>
  !due && status !== "CANCELLED" && !isMoneyTaken(paymentStatus) && !id.startsWith(OFFLINE_ORDER_PREFIX);

/** Such an order with the deposit that was asked for apart from it. */
export function withDeposit(order: Order, deposit: number): Order {
  if (!lacksDue(order)) return order;
  const due = owedFor(order);
  const open = round2(due.left - deposit);
  return { ...order, due: { ...due, deposit, left: Math.max(0, open), toReturn: Math.max(0, -open) } };
}

/** Such an order with the table at which it is paid, where that was asked for too. */
export const withPayPlace = (order: Order, place: Partial<OrderDue> | undefined): Order =>
  order.due && place?.payAt
    ? { ...order, due: { ...order.due, payAt: place.payAt, takenAtTable: place.takenAtTable ?? 0 } }
    : order;

/** What the guests of its open table have handed over for it. Once that table is closed, the order is paid whole. */
export const paidAtTable = ({ due }: Pick<Order, "due">): number => (due?.payAt ? due.takenAtTable : 0);

/**
 * What is still to be handed over for it. Undefined while nobody knows what was taken in advance: that is no sum to ask
 * for. It is taken on orders that are paid later, so nobody waits to pay another one.
 */
export const leftToPay = (order: Order): number | undefined =>
  lacksDue(order) && isDeferredUnpaid(order)
    ? undefined
    : Math.max(0, round2(owedFor(order).left - paidAtTable(order)));

/** A guest has paid all of it in cash at the table, which settles it: a deposit leaves a cent to be paid. */
export const isLastCent = (order: Order): boolean => owedFor(order).deposit > 0 && (leftToPay(order) ?? 1) <= 0.01;

/** What all of them still owe, or undefined while that is not known of each. */
export const leftOfAll = (orders: readonly Order[]): number | undefined =>
  orders
    .map(leftToPay)
    .reduce((sum, left) => (sum === undefined || left === undefined ? undefined : round2(sum + left)), 0);

/** What the customer hands over, below zero what they get back. */
export const amountToPay = (order: Parameters<typeof owedFor>[0]): number => {
  const { left, toReturn } = owedFor(order);
  return round2(left - toReturn);
};

/** What a paid order costs more since it was changed, and nobody has collected yet. */
export const balanceOf = (order: Parameters<typeof owedFor>[0]): number => (isPaid(order) ? owedFor(order).left : 0);
