import { round2 } from "@/core/lib/money";
import type { PaymentLeg, TableSession } from "@/tables/store/tableData";
import { bookedLegs, givenLegs } from "./money";

/** What of this money is a tip. */
export const tipIn = (legs: readonly PaymentLeg[] = []): number =>
  round2(legs.reduce((sum, { tip = 0 }) => sum + tip, 0));

/** The same money, as much of it a tip as there is. */
export function withTip(legs: readonly PaymentLeg[], tip: number): PaymentLeg[] {
  let left = tip;

  return legs.map((leg) => {
    const part = round2(Math.min(left, leg.amount));
    left = round2(left - part);
    return part > 0 ? { ...leg, tip: part } : leg;
  });
}

type TippedTable = Pick<TableSession, "tip" | "orders" | "payments">;

/** What guests gave with their parts, and no paid order has yet. `isCounted`: of their money. */
export function givenTip(session: Pick<TippedTable, "orders" | "payments">, isCounted = (_leg: PaymentLeg) => true) {
  const tipOf = (legs: readonly PaymentLeg[]) => tipIn(legs.filter(isCounted));
  return Math.max(0, round2(tipOf(givenLegs(session)) - tipOf(bookedLegs(session))));
}

/** A tip is paid by the guest who is being served: what others gave with their parts is not asked for again. */
export const openTip = (session: TippedTable): number => Math.max(0, round2((session.tip ?? 0) - givenTip(session)));

/**
 * What a guest is asked for beside their dishes. Nobody who pays here has chosen the tip of a waiters' bill: it is
 * asked for with the last of the table.
 */
export const tipToAsk = (session: TippedTable & Pick<TableSession, "tipFromApp">, isLast: boolean): number =>
  session.tipFromApp && !isLast ? 0 : openTip(session);
