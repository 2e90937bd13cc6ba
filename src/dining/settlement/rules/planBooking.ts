import { round2 } from "@/core/lib/money";
import { legsInHand, withoutReturned } from "@/tables/rules/money";
import type { PaymentLeg, TableBooking, TableSession } from "@/tables/store/tableData";
import type { BillFigures, ChargedOrder } from "./billFigures";
import { allocateBesideDeposits } from "./deposits";

export type BookingPlan =
  | {
      ok: true;
      booking: TableBooking;
      /** The orders whose deposit has to be given back first. */
      returned: string[];
    }
  | { ok: false; collected: number; due: number };

/** Which of the table's money pays which order, with what the last guest has just given. Pure. */
export function planBooking(
  session: TableSession,
  orders: readonly ChargedOrder[],
  given: readonly PaymentLeg[],
  { credit, left }: Pick<BillFigures, "credit" | "left">,
): BookingPlan {
  const creditNote: PaymentLeg[] = credit > 0 ? [{ method: "CREDIT_NOTE", amount: credit }] : [];
  const money = withoutReturned([...creditNote, ...legsInHand(session), ...given]);
  const dues = orders.map(({ order, total, tip }) => ({ id: order.id, due: round2(total + tip), tip }));
  const deposits = Object.fromEntries(orders.map(({ order, deposit = 0 }) => [order.id, deposit]));
  const { allocation, dues: asked, returned } = allocateBesideDeposits(dues, money, deposits, left < 0);
  if (!allocation.ok) return allocation;

  const paid = allocation.settlements.flatMap((settlement) => {
    const order = asked.find(({ id }) => id === settlement.orderId);
    return order ? [{ ...settlement, due: order.due, tip: order.tip }] : [];
  });
  const code = credit > 0 ? session.creditNote?.code : undefined;

  return { ok: true, booking: { orders: paid, ...(code ? { creditNoteCode: code } : {}) }, returned };
}
