import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { isPaid, isUnpaid } from "@/core/orders/orderActs";
import { tr } from "@/i18n";
import type { TableBill, TableBillOrder } from "@/tables/store/billData";
import type { PaymentLeg, TableSession } from "@/tables/store/tableData";
import { bookedLegs, cardCountedElsewhere, isOrderPaid, givenLegs, moneyInHand, sumOfLegs } from "./money";
import { buildTablePaymentRecord } from "./paymentRecords";

/**
 * The money of a waiters' table that several tills collect. Its bill has one sum for all of them: each till tells what
 * was taken in all, and takes over what it did not know of. Pure.
 */

/**
 * What was taken on the bill and is in no paid order. A server may count the tip of those orders as paid, or a discount
 * as nothing left to pay: what both of its sums agree on is money.
 */
export function takenOnBill({ orders, tip, paidAmount, remainingAmount }: TableBill): number {
  const worth = (isWanted: (order: TableBillOrder) => boolean) =>
    orders.filter(isWanted).reduce((sum, { total }) => sum + toNumber(total), 0);
  const beyondPaid = toNumber(paidAmount) - worth(isPaid);
  const noLongerOwed = worth(isUnpaid) + toNumber(tip ?? 0) - toNumber(remainingAmount);
  return Math.max(0, round2(Math.min(beyondPaid, noLongerOwed)));
}

const knownOn = ({ externalBillTerms }: Pick<TableSession, "externalBillTerms">, billId: string): number =>
  externalBillTerms?.[billId]?.taken ?? 0;

/** The bill has all of this table's money. */
export function withToldMoney(session: TableSession, billId: string, taken: number): TableSession {
  const { telling: _answered, ...terms } = session.externalBillTerms?.[billId] ?? {};
  return { ...session, externalBillTerms: { ...session.externalBillTerms, [billId]: { ...terms, taken } } };
}

/** The bill is about to be told so much. */
export const withMoneyBeingTold = (session: TableSession, billId: string, telling: number): TableSession => ({
  ...session,
  externalBillTerms: {
    ...session.externalBillTerms,
    [billId]: { ...session.externalBillTerms?.[billId], telling },
  },
});

/** What the bill is still to be told, or null: it has one sum for the table, whatever was added to it. */
export function untoldSum(session: TableSession): { billId: string; taken: number } | null {
  const billId = session.externalBillIds?.[0];
  const taken = moneyInHand(session);
  return billId && taken !== knownOn(session, billId) ? { billId, taken } : null;
}

/** Whether money was taken here of which nobody knew who collected the table elsewhere: it belongs to the guests. */
export function hasMoneyOfItsOwn(session: TableSession): boolean {
  const billId = session.externalBillIds?.[0];
  const known = billId ? knownOn(session, billId) : 0;
  return round2(moneyInHand(session) + sumOfLegs(cardCountedElsewhere(session))) > known;
}

const isAllPaid = (session: TableSession): boolean =>
  session.items.every(({ backendOrderId }) => isOrderPaid(session, backendOrderId));

/**
 * What a guest was handing over when another till took the last of the table pays for nothing: it is in hand like what
 * the others had given, and goes back with it.
 */
export function withPartInHand(session: TableSession): TableSession {
  const { guestPart, ...others } = session;
  if (!guestPart || !isAllPaid(session)) return session;
  return { ...others, payments: [...others.payments, buildTablePaymentRecord({ legs: guestPart.legs })] };
}

/**
 * Whether all of this table was paid at other tills, and only its guests' own money is left: it would pay for what the
 * next ones eat. Not while somebody is paying here, or has points here that are to be settled, nor at a waiters' table:
 * its bill may be hearing of that money at this moment.
 */
export const isLeftToGuests = (session: TableSession): boolean =>
  isAllPaid(session) && !session.guestPart && !session.loyaltyShares?.length && !session.externalBillIds?.length;

/** The table with what other tills have taken of its bill, as a deposit. Null when this till knows of all of it. */
export function withMoneyOfBill(session: TableSession, bill: TableBill, now: Date): TableSession | null {
  const known = knownOn(session, bill.id);
  const taken = takenOnBill(bill);
  if (session.externalBillIds?.[0] !== bill.id || session.booking || taken <= known) return null;
  // Told by this till, which got no answer. Guests may have paid just as much at another one.
  if (taken === session.externalBillTerms?.[bill.id]?.telling) return withToldMoney(session, bill.id, taken);

  const leg: PaymentLeg = { method: "COUNTER", amount: round2(taken - known), isUnnamed: true };
  const payment = buildTablePaymentRecord({ time: now, legs: [leg], by: tr("Autre caisse") });
  return withToldMoney({ ...session, payments: [...session.payments, payment] }, bill.id, taken);
}

/** What was taken at other tills, and nobody has said how. What is booked by now stays as it was booked. */
export const unnamedMoney = (session: Pick<TableSession, "orders" | "payments">): number =>
  bookedLegs(session).length > 0 ? 0 : sumOfLegs(givenLegs(session).filter(({ isUnnamed }) => isUnnamed));

/**
 * Somebody has said it. The server knows of cash that lies in another drawer, and takes it off the cash that is booked
 * here: booked as anything else, it would be missing from what this drawer is to have.
 */
export function withNamedMoney(session: TableSession, method: "CASH" | "COUNTER"): TableSession {
  const named = (leg: PaymentLeg): PaymentLeg => (leg.isUnnamed ? { method, amount: leg.amount } : leg);

  return { ...session, payments: session.payments.map((payment) => ({ ...payment, legs: payment.legs.map(named) })) };
}
