import { round2, ROUNDING } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { unpaidQuantity } from "@/tables/rules/lines";
import { moneyInHand } from "@/tables/rules/money";
import { openTip } from "@/tables/rules/tips";
import { creditFor, restByMoney, type SessionTotals, withRemaining } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";

/** An order of the table that is still to be paid, as the server charges it. */
export interface ChargedOrder {
  order: Order;
  /** Without the tip. */
  total: number;
  tip: number;
  /** What of the table's cash stands on it already. */
  deposit?: number;
}

/** What is due at a table, tip included, and how its lines share it. */
export interface BillFigures {
  /** Below zero when more was taken than the table costs by now. */
  left: number;
  /** All that the table gives, also what guests have paid with their parts. */
  tip: number;
  /** The part of it that the credit note pays. */
  credit: number;
  /** What the amount of a selection is worked out with. */
  totals: SessionTotals;
}

/** What the till makes of it by itself, maybe a few cents off: by the lines, unless more is in hand than they say. */
function estimate(session: TableSession, totals: SessionTotals): number {
  const byLines = round2(totals.remainingToPay + openTip(session));
  const byMoney = restByMoney(session, totals);
  return byMoney < byLines - ROUNDING ? Math.max(0, byMoney) : byLines;
}

/** `orders`: what the server asks, or null when it has not said so. */
export function billFigures(
  session: TableSession,
  totals: SessionTotals,
  orders: readonly ChargedOrder[] | null,
): BillFigures {
  const sessionTip = round2(session.tip ?? 0);
  const isAllCharged = session.items.every((line) => line.sent || unpaidQuantity(line) <= 0);
  let [tip, credit] = [sessionTip, totals.creditApplied];
  let left: number;
  // The money is there, and the server is about to hear of it.
  if (session.booking) left = 0;
  else if (orders && isAllCharged) {
    const gross = round2(orders.reduce((sum, { total }) => sum + total, 0));
    // A tip can only be added to an order that is still to be paid. Without one, the tip is what the orders already
    // have.
    if (session.tipFromApp || orders.length === 0) tip = round2(orders.reduce((sum, order) => sum + order.tip, 0));
    credit = creditFor(session, gross);
    left = round2(gross + tip - credit - moneyInHand(session));
  } else left = estimate(session, totals);

  const remaining = withRemaining({ ...totals, creditApplied: credit }, round2(left - openTip(session)));
  return { left, tip, credit, totals: remaining };
}
