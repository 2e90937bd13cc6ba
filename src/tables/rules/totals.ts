import { round2 } from "@/core/lib/money";
import type { PaymentSelectionEntry, TableLine, TableSession } from "@/tables/store/tableData";
import { unpaidQuantity } from "./lines";
import { tableDiscountAmount } from "./sessionDiscounts";

/**
 * What a table comes to. Formula deals, discount and credit note count on the whole bill and are spread over every
 * line.
 */
export interface SessionTotals {
  /** All lines, paid ones included. */
  full: number;
  remainingFull: number;
  formulaDiscount: number;
  discountAmount: number;
  creditApplied: number;
  /** What is asked of each euro of a line. */
  ratio: number;
  amountPaid: number;
  /** Without the tip. */
  remainingToPay: number;
}

const worth = (lines: readonly TableLine[], quantityOf: (line: TableLine) => number) =>
  round2(lines.reduce((sum, line) => sum + line.price * quantityOf(line), 0));

export function computeSessionTotals(
  session: Pick<TableSession, "items" | "discount" | "creditNote" | "amountPaid">,
  formulaSaving = 0,
): SessionTotals {
  const full = worth(session.items, ({ quantity }) => quantity);
  const remainingFull = worth(session.items, unpaidQuantity);
  const formulaDiscount = round2(Math.min(full, Math.max(0, formulaSaving)));
  const base = full - formulaDiscount;
  const discountAmount = tableDiscountAmount(base, session.discount);
  const creditApplied = session.creditNote
    ? round2(Math.max(0, Math.min(session.creditNote.available, base - discountAmount)))
    : 0;
  const ratio = full <= 0 ? 1 : Math.max(0, (full - formulaDiscount - discountAmount - creditApplied) / full);
  const amountPaid = round2(session.amountPaid ?? 0);

  return {
    full,
    remainingFull,
    formulaDiscount,
    discountAmount,
    creditApplied,
    ratio,
    amountPaid,
    remainingToPay: Math.max(0, round2(remainingFull * ratio - amountPaid)),
  };
}

/** What somebody pays for these units. Whoever pays the last of the table pays exactly what is left, and the tip. */
export function amountForSelection(
  session: TableSession,
  totals: SessionTotals,
  selection: readonly PaymentSelectionEntry[],
): { amount: number; settles: boolean } {
  const lines = new Map(session.items.map((line) => [line.id, line]));
  const raw = selection.reduce((sum, { itemId, quantity }) => sum + (lines.get(itemId)?.price ?? 0) * quantity, 0);
  const amount = round2(raw * totals.ratio);
  const isAllChosen = session.items.every(
    (line) => line.paidQuantity + (selection.find(({ itemId }) => itemId === line.id)?.quantity ?? 0) >= line.quantity,
  );

  if (!isAllChosen && amount < totals.remainingToPay - 0.005) return { amount, settles: false };
  return { amount: round2(totals.remainingToPay + round2(session.tip ?? 0)), settles: true };
}

/** The part of it that points count on: they neither pay a tip nor are earned on one. */
export const amountForPoints = (
  { tip = 0 }: Pick<TableSession, "tip">,
  { amount, settles }: ReturnType<typeof amountForSelection>,
): number => (settles ? round2(Math.max(0, amount - round2(tip))) : amount);

/** The server orders of a table that are still to be paid. */
export function unconfirmedOrderIds({
  backendOrderIds = [],
  confirmedBackendOrderIds = [],
}: Pick<TableSession, "backendOrderIds" | "confirmedBackendOrderIds">): string[] {
  return backendOrderIds.filter((id) => !confirmedBackendOrderIds.includes(id));
}

/** The same, with those that only its lines name: what came from the waiters' app, or was moved here. */
export function owedOrderIds(
  session: Pick<TableSession, "items" | "backendOrderIds" | "confirmedBackendOrderIds">,
): string[] {
  const ofLines = session.items.flatMap((line) =>
    line.backendOrderId && unpaidQuantity(line) > 0 ? [line.backendOrderId] : [],
  );

  return unconfirmedOrderIds({
    ...session,
    backendOrderIds: [...new Set([...(session.backendOrderIds ?? []), ...ofLines])],
  });
}
