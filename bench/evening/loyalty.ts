import { pointsOfLines } from "@/pricing/refundShare";
import { COMPTOIR } from "../../server/demo/signIn";
import type { Kinds, OrderRecord } from "../../server/model";
import { earnedBy, type loyaltyProgram } from "../../server/orders/money/loyalty";
import { markOfOrder } from "./marks";
import type { Party } from "./parties";

type Program = ReturnType<typeof loyaltyProgram>;

/** A balance is its history, and its history is what the orders earned and used. */
export function loyaltyProblems(
  shared: Kinds,
  program: Program,
  orders: readonly OrderRecord[],
  parties: readonly Party[],
): string[] {
  const problems: string[] = [];
  const moves = shared.loyaltyTransactions.list(COMPTOIR.id);
  const accounts = shared.loyaltyAccounts.list(COMPTOIR.id);
  const sumOf = (own: typeof moves) => own.reduce((total, move) => total + move.points, 0);

  for (const { id, customerName, points } of accounts) {
    const history = sumOf(moves.filter(({ accountId }) => accountId === id));
    if (points !== history || points < 0)
      problems.push(`${customerName} has ${points} points, ${history} by their history`);
  }

  for (const order of orders) {
    const { items, total, deliveryFee, refundedAmount = 0, refundedItemIds = [] } = order;
    const { loyaltyPointsRedeemed: points = 0, loyaltyRedeem } = order;
    if (order.hasLoyaltyShares) continue;

    const isKept = order.status !== "CANCELLED";
    const earned =
      isKept && order.isFinalized && order.customerPhone ? earnedBy(program, total - deliveryFee - refundedAmount) : 0;
    const lines = items.map((line) => ({ ...line, totalPrice: line.subtotal }));
    const isReward = Boolean(loyaltyRedeem?.rewardProductId);
    // A dish that is given back brings its points along.
    const used = isKept ? points - pointsOfLines({ lines }, refundedItemIds, { points, isReward }) : 0;
    const expected = earned - used;
    const own = moves.filter(({ orderId }) => orderId === order.id);
    const said = own.map(({ type, points }) => `${type} ${points}`).join(", ");
    // Each part that is given back has its share of the points rounded.
    const tolerance = own.filter(({ type }) => type === "EARN_REVERSAL" || type === "REDEEM_REFUND").length;
    if (Math.abs(sumOf(own) - expected) > tolerance)
      problems.push(
        `#${order.displayOrderNumber} of ${order.customerName} (${order.source}, ${order.status}, ${total}) moved "${said}" in place of ${expected} points`,
      );
  }

  for (const { mark, customer, customerPaid = 0 } of parties) {
    const shared = new Set(
      orders.flatMap((order) => (order.hasLoyaltyShares && markOfOrder(order) === mark ? [order.id] : [])),
    );
    const points = sumOf(moves.filter(({ orderId }) => orderId && shared.has(orderId)));
    const expected = earnedBy(program, customerPaid / 100);
    if (points !== expected) problems.push(`${customer} has ${points} points of ${mark} in place of ${expected}`);
  }

  return problems;
}
