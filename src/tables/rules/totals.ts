import { round2 } from "@/core/lib/money";
import { type BillPart, type SharedDeal, worthOfParts } from "@/pricing/billParts";
import type { PaymentSelectionEntry, TableLine, TableSession } from "@/tables/store/tableData";
import { unpaidQuantity } from "./lines";
import { tableDiscountAmount } from "./sessionDiscounts";
import { openTip } from "./tips";

/**
 * What a table comes to. Discount and credit note count on the whole bill and are spread over every line. What a
 * formula deal takes off belongs to its dishes.
 */
export interface SessionTotals {
  /** All lines, paid ones included. */
  full: number;
  remainingFull: number;
  /** The unpaid units after their deals. */
  remainingWorth: number;
  deals: readonly SharedDeal[];
  formulaDiscount: number;
  discountAmount: number;
  creditApplied: number;
  /** What is asked of each euro of a line after its deals. */
  ratio: number;
  amountPaid: number;
  /** Without the tip. */
  remainingToPay: number;
}

const worth = (lines: readonly TableLine[], quantityOf: (line: TableLine) => number) =>
  round2(lines.reduce((sum, line) => sum + line.price * quantityOf(line), 0));

const toPart = (selection: readonly PaymentSelectionEntry[]): BillPart =>
  Object.fromEntries(selection.map(({ itemId, quantity }) => [itemId, quantity]));

/** What guests have paid for, one after the other. What no record names comes first. */
function paidParts({ items, paymentLog = [] }: Pick<TableSession, "items" | "paymentLog">): BillPart[] {
  const logged = paymentLog.flatMap(({ selection }) => (selection ? [toPart(selection)] : []));
  const left = new Map(items.map(({ id, paidQuantity }) => [id, paidQuantity]));
  const paid = logged.map((part) =>
    Object.fromEntries(
      Object.entries(part).map(([id, quantity]) => {
        const count = Math.min(quantity, left.get(id) ?? 0);
        left.set(id, (left.get(id) ?? 0) - count);
        return [id, count];
      }),
    ),
  );

  return [Object.fromEntries(left), ...paid];
}

/** What some unpaid units are worth after their deals, whoever paid for the others. */
function worthOfUnits(
  session: Pick<TableSession, "items" | "paymentLog">,
  deals: readonly SharedDeal[],
  units: BillPart,
): number {
  const lines = session.items.map(({ id, price, quantity }) => ({ id, quantity, amount: price * quantity }));
  return worthOfParts(lines, deals, [...(deals.length > 0 ? paidParts(session) : []), units]).at(-1) ?? 0;
}

/** `deals`: those that make the saving. What none of them explains is spread over every line. */
export function computeSessionTotals(
  session: Pick<TableSession, "items" | "discount" | "creditNote" | "amountPaid" | "paymentLog">,
  formulaSaving = 0,
  deals: readonly SharedDeal[] = [],
): SessionTotals {
  const full = worth(session.items, ({ quantity }) => quantity);
  const remainingFull = worth(session.items, unpaidQuantity);
  const formulaDiscount = round2(Math.min(full, Math.max(0, formulaSaving)));
  const base = full - formulaDiscount;
  const discountAmount = tableDiscountAmount(base, session.discount);
  const creditApplied = session.creditNote
    ? round2(Math.max(0, Math.min(session.creditNote.available, base - discountAmount)))
    : 0;
  const worthOfAll = full - deals.reduce((sum, { saving }) => sum + saving, 0);
  const ratio =
    worthOfAll <= 0 ? 1 : Math.max(0, (full - formulaDiscount - discountAmount - creditApplied) / worthOfAll);
  const unpaid = Object.fromEntries(session.items.map((line) => [line.id, unpaidQuantity(line)]));
  const remainingWorth = deals.length > 0 ? worthOfUnits(session, deals, unpaid) : remainingFull;
  const amountPaid = round2(session.amountPaid ?? 0);

  return {
    full,
    remainingFull,
    remainingWorth,
    deals,
    formulaDiscount,
    discountAmount,
    creditApplied,
    ratio,
    amountPaid,
    remainingToPay: Math.max(0, round2(remainingWorth * ratio - amountPaid)),
  };
}

/** What somebody pays for these units, with the tip. Whoever pays the last of the table pays exactly what is left. */
export function amountForSelection(
  session: TableSession,
  totals: SessionTotals,
  selection: readonly PaymentSelectionEntry[],
): { amount: number; settles: boolean } {
  const amount = round2(worthOfUnits(session, totals.deals, toPart(selection)) * totals.ratio);
  const isAllChosen = session.items.every(
    (line) => line.paidQuantity + (selection.find(({ itemId }) => itemId === line.id)?.quantity ?? 0) >= line.quantity,
  );

  const settles = isAllChosen || amount >= totals.remainingToPay - 0.005;
  return { amount: round2((settles ? totals.remainingToPay : amount) + openTip(session)), settles };
}

/** The part of it that points count on: they neither pay a tip nor are earned on one. */
export const amountForPoints = (
  session: TableSession,
  { amount }: Pick<ReturnType<typeof amountForSelection>, "amount">,
): number => round2(Math.max(0, amount - openTip(session)));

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
