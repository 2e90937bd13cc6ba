/** What this till prints by itself once orders of a list are paid. It never fails, and says what did not come out. */
import { toast } from "@/core/notify/notifStore";
import { amountToPay } from "@/core/orders/owedFor";
import { type OrderWithLoyalty, withLoyaltyBalance } from "@/core/payments/loyaltyResult";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { printExternalOrderKitchenTicket } from "@/kitchen/outside/externalOrderPrinting";
import { isOutsideOrder, ticketToReprint } from "@/kitchen/outside/outsideOrders";
import { asPaidTicket, printOwnTicket } from "@/kitchen/queue/printTicket";
import type { PaidBooking } from "@/payments/collect/collection";
import { sumOf } from "@/payments/split/splitPayment";
import { retryPrint } from "@/printing/service/printResult";
import { withPaymentLines } from "@/register/printing/saleOrders";
import { getPrinterSettings, hasKitchenPrinter } from "@/settings/printers/printerRoles";
import { tableOfOrder } from "@/tables/tableOfOrder";

async function orWarn(message: (reason: string) => string, print: () => Promise<unknown>) {
  try {
    await print();
  } catch (error) {
    toast(message(printerErrorMessage(error)), "error");
  }
}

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

/** The customer's receipt of one order. */
export async function printForCustomer({ paid, loyalty, method, details }: PaidBooking): Promise<void> {
  const mode = getPrinterSettings().autoPrintMode;
  const receipt = withPaymentLines(withLoyaltyBalance(paid, loyalty), method, details);
  const print = (name: "printReceipt" | "printSimplifiedReceipt", message: (reason: string) => string) =>
    orWarn(message, async () => {
      const receipts = await import("@/printing/service/receipts");
      await retryPrint(() => receipts[name](receipt));
    });

  // Both at once: one that waited for the other would be lost with the page.
  await Promise.all([
    (mode === "detailed" || mode === "both") &&
      print("printReceipt", (reason) => tr("Ticket non imprime — {{p0}}", { p0: reason })),
    (mode === "simplified" || mode === "both") &&
      print("printSimplifiedReceipt", (reason) => tr("Ticket simplifie non imprime — {{p0}}", { p0: reason })),
  ]);
}

/** The one receipt of guests who have paid several orders at once, as their table's own till would print it. */
export async function printForTable(bookings: readonly PaidBooking[]): Promise<void> {
  // Some of it may have been paid in cash at the table.
  const lines = bookings.flatMap(
    ({ order, paid: { paymentLines }, method }) => paymentLines ?? [{ method, amount: amountToPay(order) }],
  );
  const legs = [...new Set(lines.map(({ method }) => method))].map((method) => ({
    method,
    amount: sumOf(lines.filter((line) => line.method === method)),
  }));
  const orders = bookings.map(({ paid }) => paid);
  // Their last order says where they sit.
  const tableName = orders.map((order) => tableOfOrder(order).tableName).at(-1) ?? "";

  await orWarn(
    (reason) => tr("Ticket non imprime — {{p0}}", { p0: reason }),
    async () => (await import("@/printing/service/tableReceipt")).printTableReceipt(orders, tableName, { legs }),
  );
}
