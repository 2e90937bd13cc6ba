import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { isMoney, isSameAmount, round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { setOrderTip } from "@/core/orders/service/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { formatMoney, tr } from "@/i18n";
import { wholeRest } from "@/tables/rules/lines";
import { cashIn, moneyInHand, sumOfLegs } from "@/tables/rules/money";
import { buildTablePaymentRecord, type PayerLoyaltyChoice, recordedLine } from "@/tables/rules/paymentRecords";
import { tipIn } from "@/tables/rules/tips";
import { withWorth } from "@/tables/rules/totals";
import { releaseShares } from "@/tables/server/loyaltyShares";
import { currentStaff } from "@/tables/store/staff";
import type { PaymentLeg, PaymentSelectionEntry, TablePaymentRecord, TableSession } from "@/tables/store/tableData";
import { sessionOf, tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import type { VatRateOf } from "../receipts/paidItemsReceipt";
import {
  printPaidItemsReceipt,
  printPartialReceiptIfEnabled,
  printsPartReceipts,
  receiptDoneFor,
  type ReceiptTable,
} from "../receipts/paymentReceipts";
import type { BillFigures, ChargedOrder } from "../rules/billFigures";
import { planBooking } from "../rules/planBooking";
import { finishBooking } from "./bookTable";
import { isTableOpen } from "./openTables";
import { openDrawerForTableCash, pushPartialCash } from "./tableCash";
import { takeBackDeposits } from "./tableDeposits";

export type TableMethod = "CASH" | "COUNTER";

/** "part": the money was taken, and the table owes more. "refused": nothing was taken, and a message says why. */
export type PaymentOutcome = "closed" | "part" | "refused";

export interface PaidTable {
  tableId: string;
  kitchenNote: string;
  vatRateOf: VatRateOf;
}

export interface TablePayment {
  selection: readonly PaymentSelectionEntry[];
  method: TableMethod;
  /** Two or more means. */
  legs?: readonly PaymentLeg[] | undefined;
  loyalty?: PayerLoyaltyChoice | undefined;
  /** What the guest was asked for, below zero what they get back. Nothing else is ever booked. */
  shown: number;
  /** Its money is written down as the guest's part already. */
  isNoted?: boolean;
}

export const nameOf = (tableId: string): string => tableNameOf(tableId) ?? "";

/** What a guest pays, and how, once it is certain. */
export interface Charge {
  table: PaidTable;
  payment: TablePayment;
  session: TableSession;
  figures: BillFigures;
  legs: PaymentLeg[];
  loyalty?: TablePaymentRecord["loyalty"];
}

const summaryLeg = (legs: readonly PaymentLeg[], method: TableMethod): PaymentLeg =>
  legs.length > 1 ? { method: "MIXED", amount: sumOfLegs(legs) } : (legs[0] ?? { method, amount: 0 });

/** Nobody stands at the drawer for a table that is settled by itself. */
export const openDrawerFor = (legs: readonly PaymentLeg[], { tableId, guestPart }: TableSession) => {
  const cash = cashIn(legs);
  if (cash !== 0 && !guestPart?.isLast && isTableOpen(tableId)) openDrawerForTableCash("CASH", nameOf(tableId), cash);
};

/** The table owes more. `firstOrderId`: of the orders that it had before its own kitchen send. */
export function takePart(
  { table, payment, session, figures, legs, loyalty }: Charge,
  firstOrderId: string | undefined,
): "part" {
  const { tableId } = table;
  const { selection } = payment;
  const tableName = nameOf(tableId);
  const taken = legs.filter(({ amount }) => isMoney(amount));
  const record = buildTablePaymentRecord({
    legs: taken,
    items: session.items.map(recordedLine),
    selection: withWorth(session, figures.totals, selection),
    receipt: printsPartReceipts() ? "pending" : "off",
    by: currentStaff()?.name ?? null,
    remainingAfter: figures.left - sumOfLegs(taken) - (loyalty?.redeemValue ?? 0),
    ...(loyalty ? { loyalty } : {}),
  });

  tableStore.getState().addPayment(tableId, record, legs);
  pushPartialCash(taken, session, firstOrderId, tableName);
  openDrawerFor(taken, session);
  const receiptTable: ReceiptTable = { session, tableName, vatRateOf: table.vatRateOf };
  const done = receiptDoneFor(tableId, record.id);
  const paid = {
    leg: summaryLeg(taken, payment.method),
    selection: record.selection ?? [],
    tip: tipIn(taken),
    legs: taken,
    ...(loyalty ? { loyalty } : {}),
  };

  if (printsPartReceipts() && !printPaidItemsReceipt(receiptTable, paid, done)) {
    let remaining = figures.left;

    for (const leg of taken) {
      printPartialReceiptIfEnabled(receiptTable, leg, remaining, done);
      remaining = round2(remaining - leg.amount);
    }
  }

  if (loyalty)
    toast(
      tr("Part de {{p0}} réglée · ses points seront crédités à la clôture de la table", {
        p0: loyalty.name ?? loyalty.phone,
      }),
      "success",
    );
  return "part";
}

/** Puts the table's tip on its first order. The waiters' app has put its own where it belongs. */
async function placeTip(session: TableSession, orders: readonly ChargedOrder[], tip: number): Promise<ChargedOrder[]> {
  if (session.tipFromApp) return [...orders];
  const placed = orders.map((order, index) => ({ ...order, tip: index === 0 ? tip : 0 }));

  for (const [index, { order, tip: wanted }] of placed.entries()) {
    if (!isSameAmount(wanted, orders[index]?.tip ?? 0)) await setOrderTip(order.id, wanted, session.servedBy?.id);
  }

  return placed;
}

/** What was handed over is booked by itself later: whoever believed that it was not would not charge the card. */
export function unreachableText(session?: TableSession): string {
  const given = sumOfLegs(session?.guestPart?.legs);

  return given > 0
    ? tr(
        "Serveur injoignable : {{p0}} comptent comme reçus, la caisse les enregistrera. Pas encaissés ? « Annuler cette part ».",
        { p0: formatMoney(given) },
      )
    : tr("Serveur injoignable : encaissement non enregistre, la table reste ouverte.");
}

/** Null, with a message, when the server cannot be asked or says no: nothing was taken. */
async function orRefused<T>(tableId: string, ask: () => Promise<T>): Promise<T | null> {
  try {
    return await ask();
  } catch (error) {
    reportError("TableSessionPage:fetchDues", error);
    toast(apiErrorMessage(error, unreachableText(sessionOf(tableId))), "error");
    return null;
  }
}

function refuseMismatch({ collected: p0, due: p1 }: { collected: number; due: number }): PaymentOutcome {
  toast(
    tr(
      "Total encaisse {{p0}} different du total des commandes {{p1}} : la table reste ouverte. Encaissez les commandes depuis la liste des commandes.",
      { p0: formatMoney(p0), p1: formatMoney(p1) },
    ),
    "error",
  );
  return "refused";
}

/** Every order is open for its payment, and has its tip. */
async function openOrders({ session, figures }: Charge, orders: readonly ChargedOrder[]): Promise<ChargedOrder[]> {
  const placed = await placeTip(session, orders, figures.tip);
  const unopened = placed.filter(({ order }) => order.status === "PENDING");
  await Promise.all(unopened.map(({ order }) => startCounterPayment(order.id, { tableId: session.tableId })));
  return placed;
}

/** All was paid before: there is nothing to tell the server. */
async function closeUnbooked({ session, legs }: Charge): Promise<PaymentOutcome> {
  const { tableId, orders } = session;
  openDrawerFor(legs, session);
  await releaseShares(tableId);
  tableStore.getState().closePaidSession(
    tableId,
    orders.map(({ id }) => id),
  );
  return "closed";
}

/** The last guest pays: the server hears how each order was paid, and the table is free. */
export async function settle(charge: Charge, charged: readonly ChargedOrder[]): Promise<PaymentOutcome> {
  const { table, payment, session, figures, legs, loyalty } = charge;
  const { tableId } = session;
  if (charged.length === 0) return closeUnbooked(charge);

  const orders = await orRefused(tableId, () => openOrders(charge, charged));
  if (!orders) return "refused";

  const plan = planBooking(session, orders, legs, figures);
  if (!plan.ok) return refuseMismatch(plan);
  if (!(await orRefused(tableId, () => takeBackDeposits(tableId, plan.returned).then(() => true)))) return "refused";

  const taken = legs.filter(({ amount }) => amount !== 0);
  const hadPayments = moneyInHand(session) > 0;
  const record = buildTablePaymentRecord({
    legs: taken,
    items: session.items.map(recordedLine),
    selection: payment.selection,
    by: currentStaff()?.name ?? null,
    remainingAfter: 0,
    ...(loyalty ? { loyalty } : {}),
  });

  const { addPayment, startBooking } = tableStore.getState();
  if (taken.length > 0 || loyalty) addPayment(tableId, record, legs);
  startBooking(tableId, plan.booking);
  openDrawerFor(taken, session);

  const lastGuest = {
    leg: summaryLeg(taken, payment.method),
    selection: withWorth(session, figures.totals, wholeRest(session)),
    tip: tipIn(taken),
    legs: taken,
    vatRateOf: table.vatRateOf,
    ...(loyalty ? { loyalty } : {}),
  };
  const isClosed = await finishBooking(
    tableId,
    orders.map(({ order }) => order),
    // Whoever gets money back has paid for something else before.
    figures.left < 0 ? undefined : lastGuest,
    hadPayments,
  );

  return outcomeOf(tableId, isClosed);
}

/** A table that is still open after its booking has new orders: then only a part was paid. */
export function outcomeOf(tableId: string, isClosed: boolean): PaymentOutcome {
  if (isClosed) return "closed";
  return sessionOf(tableId)?.booking ? "refused" : "part";
}
