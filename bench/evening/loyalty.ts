import { COMPTOIR } from "../../server/demo/signIn";
import type { Kinds, OrderRecord } from "../../server/model";
import { earnedBy, type loyaltyProgram } from "../../server/orders/money/loyalty";
import { cents } from "./money";

type Program = ReturnType<typeof loyaltyProgram>;

/** A balance is its history, and its history is what the orders earned and used. */
export function loyaltyProblems(shared: Kinds, program: Program, orders: readonly OrderRecord[]): string[] {
  const problems: string[] = [];
  const moves = shared.loyaltyTransactions.list(COMPTOIR.id);
  const accounts = shared.loyaltyAccounts.list(COMPTOIR.id);
  const sumOf = (own: typeof moves) => own.reduce((total, move) => total + move.points, 0);
  for (const { id, customerName, points } of accounts) {
    const history = sumOf(moves.filter(({ accountId }) => accountId === id));
    if (points !== history || points < 0) problems.push(`${customerName} has ${points} points, ${history} by their history`);
  }
  for (const order of orders) {
    const { total, deliveryFee, refundedAmount = 0, loyaltyPointsRedeemed = 0 } = order;
    const isPartlyRefunded = refundedAmount > 0 && cents(refundedAmount) < cents(total);
    if (isPartlyRefunded) continue;
    const isKept = order.isFinalized && refundedAmount === 0;
    const expected = isKept ? (order.customerPhone ? earnedBy(program, total - deliveryFee) : 0) - loyaltyPointsRedeemed : 0;
    const points = sumOf(moves.filter(({ orderId }) => orderId === order.id));
    if (points !== expected) problems.push(`#${order.displayOrderNumber} of ${order.customerName} (${order.status}, ${total}) moved ${points} points in place of ${expected}`);
  }
  return problems;
}
