import { toast } from "@/core/notify/notifStore";
import { amountToPay } from "@/core/orders/owedFor";
import type { OrderWithLoyalty } from "@/core/payments/loyaltyResult";
import type { PaymentDetails } from "@/core/payments/paymentDetails";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { printExternalOrderKitchenTicket } from "@/kitchen/outside/externalOrderPrinting";
import { isOutsideOrder, ticketToReprint } from "@/kitchen/outside/outsideOrders";
import { asPaidTicket, printOwnTicket } from "@/kitchen/queue/printTicket";
import type { PaidBooking } from "@/payments/collect/collection";
import { sumOf } from "@/payments/split/splitPayment";
import type { ReceiptOrder } from "@/printing/model/orderAmounts";
import { retryPrint } from "@/printing/service/printResult";
import { withPaymentLines } from "@/register/printing/saleOrders";
import { getPrinterSettings, hasKitchenPrinter } from "@/settings/printers/printerRoles";
import { tableOfOrder } from "@/tables/tableOfOrder";

/** What must not print although this till prints it by itself, or not open. */
export interface ConfirmedOrderPrints {
  printReceipt?: boolean;
  printKitchen?: boolean;
  openDrawer?: boolean;
}

/** The sale is made: a print that fails is told, and the next one still comes out. */
async function orWarn(message: (reason: string) => string, print: () => Promise<unknown>) {
  try {
    await print();
  } catch (error) {
    toast(message(printerErrorMessage(error)), "error");
  }
}

/** Never fails. */
export async function printInKitchen(order: OrderWithLoyalty): Promise<void> {
  if (isOutsideOrder(order)) return printExternalOrderKitchenTicket(order);
  if (!getPrinterSettings().autoPrintKitchen || !hasKitchenPrinter()) return;
  // The note of a table's order begins with the table.
  const ticket = tableOfOrder(order).tableName ? ticketToReprint(order) : order;
  await orWarn(
    (reason) => tr("Bon cuisine non imprime — {{p0}}", { p0: reason }),
    () => printOwnTicket(asPaidTicket(ticket)),
  );
}

/** `receiptOf` may fetch code that only prints need. */
async function printForCustomer(receiptOf: () => Promise<ReceiptOrder | null>): Promise<void> {
  const mode = getPrinterSettings().autoPrintMode;
  const print = (name: "printReceipt" | "printSimplifiedReceipt", message: (reason: string) => string) =>
    orWarn(message, async () => {
      const receipts = await import("@/printing/service/receipts");
      const receipt = await receiptOf();
      if (receipt) await retryPrint(() => receipts[name](receipt));
    });

  // Both at once: one that waited for the other would be lost with the page.
  await Promise.all([
    (mode === "detailed" || mode === "both") &&
      print("printReceipt", (reason) => tr("Ticket non imprime — {{p0}}", { p0: reason })),
    (mode === "simplified" || mode === "both") &&
      print("printSimplifiedReceipt", (reason) => tr("Ticket simplifie non imprime — {{p0}}", { p0: reason })),
  ]);
}

/** The paper that their table's own till would print, for guests who have paid several orders at once. */
export function printForTable(bookings: readonly PaidBooking[]): Promise<void> {
  // Some of it may have been paid in cash at the table.
  const paid = bookings.flatMap(
    ({ order, paid: { paymentLines }, method }) => paymentLines ?? [{ method, amount: amountToPay(order) }],
  );
  const legs = [...new Set(paid.map(({ method }) => method))].map((method) => ({
    method,
    amount: sumOf(paid.filter((leg) => leg.method === method)),
  }));
  const orders = bookings.map((booking) => booking.paid);
  // Their last order says where they sit.
  const tableName = orders.map((order) => tableOfOrder(order).tableName).at(-1) ?? "";

  return printForCustomer(async () => {
    const { mergeTableOrders } = await import("@/printing/service/tableReceipt");
    return mergeTableOrders(orders, tableName, { legs });
  });
}

/** What an order prints once it is paid at the counter: the customer's receipts, the kitchen's ticket. */
export async function finishConfirmedOrder(
  order: OrderWithLoyalty,
  method: string,
  details?: PaymentDetails,
  { printReceipt = true, printKitchen = true }: ConfirmedOrderPrints = {},
): Promise<void> {
  // A receipt printer without paper answers late: neither the kitchen nor the next customer waits for it.
  if (printReceipt) void printForCustomer(async () => withPaymentLines(order, method, details));
  if (printKitchen) await printInKitchen(order);
}
