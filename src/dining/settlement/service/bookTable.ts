/**
 * How a table is paid. Guests' parts are written down on the device, also a share that is half handed over (`guestPart`
 * of the session). The last guest's money is written down as the session's `booking` before the server hears of it, and
 * `resumeBookings` tells it again until it has.
 */
import { isFrenchTaxContext } from "@/core/business/taxContext";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { formatLoyaltyResult } from "@/core/payments/loyaltyText";
import type { PaymentDetails } from "@/core/payments/paymentDetails";
import { tr } from "@/i18n";
import { tellOrderedElsewhere } from "@/orders/money/tellTableRest";
import { collect } from "@/payments/collect/collect";
import { isSilent, type PaidBooking, wasPaidBefore } from "@/payments/collect/collection";
import { printTableReceipt, receiptPaymentLines } from "@/printing/service/tableReceipt";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { bookedLegs, givenLegs, isOrderPaid, paidAhead, spentElsewhere, withoutLegs } from "@/tables/rules/money";
import { settleShares } from "@/tables/server/loyaltyShares";
import type { TableBooking, TableSession } from "@/tables/store/tableData";
import { tableStore, sessionOf } from "@/tables/store/tableStore";
import { amountToReturn } from "@/tables/sync/paidElsewhere";
import { settleTableBill, withdrawTableBillPayments } from "@/tables/sync/tableBills";
import { labelOfTable, tableLabel, tableNameOf } from "@/tables/tableName";
import {
  type PaidItems,
  printPaidItemsReceipt,
  printsPartReceipts,
  type ReceiptTable,
} from "../receipts/paymentReceipts";
import { settlementPayments } from "../rules/legs";
import { PATIENTLY, readEach } from "./readEach";
import { raiseDeposits } from "./tableDeposits";

type BookedOrder = TableBooking["orders"][number];

const CONFIRM_ATTEMPTS = 3;

function detailsOf(
  { method, payments = [] }: BookedOrder,
  creditNoteCode: string | undefined,
): PaymentDetails | undefined {
  const code = creditNoteCode ? { creditNoteCode } : {};
  if (method === "MIXED") return { payments: receiptPaymentLines(payments), ...code };
  return method === "CREDIT_NOTE" && creditNoteCode ? code : undefined;
}

/**
 * An answer that was lost leaves an order paid as planned; paid otherwise, it was somebody else, and this table's money
 * is left over.
 */
const isPaidByThis = (booking: PaidBooking, { method }: BookedOrder): boolean =>
  !wasPaidBefore(booking) || booking.paid.paymentMethod === method;

/** While the server is silent. The till books the rest by itself as soon as it answers. */
export function tellReceived(tableId: string, type: "info" | "error"): void {
  const received = tr("L’argent est reçu : il reste à l’enregistrer au serveur. Ne fais pas payer à nouveau.");
  toast(`${labelOfTable(tableId)} : ${received}`, type, { topic: `silent:${tableId}` });
}

/** A refusal will not turn into a yes: the money stays with the table, and its orders are shared out anew. */
function stayOpen(tableId: string, p0: number): false {
  toast(tr("Confirmation backend echouee pour {{p0}} commande(s). La table reste ouverte.", { p0 }), "error");
  tableStore.getState().endBooking(tableId);
  return false;
}

/** Tells the server how the orders of a table were paid. True when it has all of them. */
async function bookOrders(tableId: string, booking: TableBooking, orders: readonly Order[]): Promise<boolean> {
  const planned = new Map(booking.orders.map((order) => [order.orderId, order]));
  const payments = orders.flatMap((order) => {
    const plan = planned.get(order.id);
    if (!plan) return [];
    const details = detailsOf(plan, booking.creditNoteCode);
    return [{ order, method: plan.method, expected: plan.due, tableId, ...(details ? { details } : {}) }];
  });

  if (payments.length === 0) return true;

  const outcome = await collect({ collector: "table", work: { tableId }, payments, attempts: CONFIRM_ATTEMPTS });
  const bookings = outcome.state === "booked" ? outcome.bookings : [];
  const paid = bookings.filter((entry) => entry.state === "paid");

  /** What somebody else has taken too, or may have. */
  const twice: BookedOrder[] = [];
  let isInDoubt = false;

  for (const entry of paid) {
    const plan = planned.get(entry.order.id);
    if (!plan) continue;

    const isOurs = isPaidByThis(entry, plan);
    const legs = settlementPayments(plan, plan.due);
    tableStore.getState().payOrder(tableId, plan.orderId, plan.tip, isOurs ? legs : []);
    if (plan.due <= 0 || (isOurs && entry.taken !== "before")) continue;

    // No answer was lost: it was a colleague in that moment, or the browser has sent the payment twice.
    isInDoubt ||= isOurs;
    twice.push(plan);
  }

  const [first] = twice;

  if (first && !sessionOf(tableId)?.externalBillIds?.length) {
    const p0 = labelOfTable(tableId);
    const p1 = amountToReturn(twice.flatMap((plan) => settlementPayments(plan, plan.due)));
    toast(
      isInDoubt
        ? tr("{{p0}} : si un collègue vient de l’encaisser aussi, rends {{p1}} aux clients.", { p0, p1 })
        : tr("{{p0}} : payée aussi sur une autre caisse. Rends {{p1}} aux clients.", { p0, p1 }),
      "warning",
      { about: `to-return:${first.orderId}`, concerns: first.orderId },
    );
  }

  const loyalty = paid.map((entry) => formatLoyaltyResult(entry.loyalty)).findLast(Boolean);
  if (loyalty) toast(loyalty, "info");
  for (const entry of bookings)
    if (entry.state === "unsettled") toast(`${labelOfTable(tableId)} : ${entry.problem}`, "error");

  const open = payments.length - paid.length;
  if (!bookings.some(isSilent)) return open === 0 || stayOpen(tableId, open);

  tellReceived(tableId, "info");
  return false;
}

/** What the last guest had, when the paper of the others already says what they had. */
export interface LastGuest extends PaidItems {
  vatRateOf: ReceiptTable["vatRateOf"];
}

/**
 * Until the paper is on its way to the printer, the table is not free: a page that is closed before leaves it to the
 * next one.
 */
async function beginFinalReceipt(
  session: TableSession,
  lastGuest: LastGuest | undefined,
  hadPayments: boolean,
): Promise<void> {
  const tableName = tableNameOf(session.tableId) ?? "";
  const isOwnPaper =
    lastGuest && !isFrenchTaxContext() && hadPayments && printsPartReceipts() && paidAhead(session) === 0;

  if (isOwnPaper && printPaidItemsReceipt({ session, tableName, vatRateOf: lastGuest.vatRateOf }, lastGuest)) return;
  if (getPrinterSettings().autoPrintMode === "none") return;

  // An order that was paid at another till has its receipt from there.
  const ownIds = session.orders.flatMap(({ id, paid }) => (paid === "here" ? [id] : []));
  const creditNote = bookedLegs(session).filter(({ method }) => method === "CREDIT_NOTE");
  const legs = [...creditNote, ...withoutLegs(givenLegs(session), spentElsewhere(session))];

  try {
    const orders = await readEach(ownIds, fetchOrder, PATIENTLY);
    void printTableReceipt(orders, tableName, { legs, covers: session.couverts });
  } catch (error) {
    reportError("TableSessionPage:tableReceipt", error);
    toast(
      tr("Ticket de caisse non imprimé pour {{p0}} : {{p1}}", {
        p0: tableLabel(tableName),
        p1: apiErrorMessage(error, tr("Serveur injoignable")),
      }),
      "error",
    );
  }
}

/**
 * A dish that a waiter sent meanwhile keeps the bill open. What was taken is in the paid orders by now: it would pay
 * for that dish too.
 */
async function endBill({ externalBillTerms }: TableSession, billId: string): Promise<void> {
  if (externalBillTerms?.[billId]?.taken) await withdrawTableBillPayments(billId);
  await settleTableBill(billId);
}

/** Everything is paid and booked: points, the waiters' app, the receipt, and the table is free. */
async function closePaidTable(
  session: TableSession,
  lastGuest: LastGuest | undefined,
  hadPayments: boolean,
): Promise<void> {
  const { tableId, orders, externalBillIds = [] } = session;
  const paidOrderIds = orders.flatMap(({ id, paid }) => (paid ? [id] : []));
  await settleShares(tableId, paidOrderIds);
  for (const billId of externalBillIds)
    endBill(session, billId).catch((error: unknown) => reportError("TableSessionPage:settleExternalBill", error));
  await beginFinalReceipt(session, lastGuest, hadPayments);
  tableStore.getState().closePaidSession(tableId, paidOrderIds);
}

/**
 * Ends what `startBooking` wrote down: the money is there, and only the server has to hear of it. True when the table
 * is free. Orders that the server has already are not paid again.
 */
export async function finishBooking(
  tableId: string,
  known: readonly Order[] = [],
  lastGuest?: LastGuest,
  hadPayments = true,
): Promise<boolean> {
  const session = sessionOf(tableId);
  const booking = session?.booking;
  if (!session || !booking) return false;

  const open = booking.orders.filter(({ orderId }) => !isOrderPaid(session, orderId));

  try {
    const orders = await Promise.all(
      open.map(({ orderId }) => known.find(({ id }) => id === orderId) ?? fetchOrder(orderId)),
    );

    if (!(await raiseDeposits(tableId, open))) return stayOpen(tableId, open.length);
    if (!(await bookOrders(tableId, booking, orders))) return false;
  } catch (error) {
    reportError("TableSessionPage:finishBooking", error);
    return false;
  }

  // Whoever orders again while the server is being told has another bill.
  const paid = sessionOf(tableId);
  if (paid) await closePaidTable(paid, lastGuest, hadPayments);
  if (sessionOf(tableId)) return false;

  tellOrderedElsewhere(tableId);
  return true;
}
