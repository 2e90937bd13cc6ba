import { round2 } from "@/core/lib/money";
import { bareTableName } from "@/core/orders/texts/tableNote";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { authStore } from "@/core/session/authStore";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { tableLabel } from "@/tables/tableName";
import { itemBasePrice } from "../model/itemBasePrice";
import type { Bill, BillLine, PaymentSlip, PrintItem, PrintPayload } from "../model/printPayload";
import { billHtml } from "../render/html/bill";
import { paymentSlipHtml } from "../render/html/paymentSlip";
import { notePaper } from "./openPapers";
import { sendPaper, sendPrintPayload, webPrint } from "./printBridge";
import { receiptPrinterPath } from "./printerPath";
import { requireSuccess } from "./printResult";
import { billVatSummary, restaurantField } from "./receiptPayload";

/** Hands one guest of a table the proof of their part. */
export async function printPaymentSlip(slip: PaymentSlip): Promise<void> {
  const { receiptCustomization, printerCaisse } = getPrinterSettings();
  const { restaurantInfo } = authStore.getState();
  const note = () =>
    notePaper({
      id: `slip ${slip.tableName} ${slip.method} ${slip.amount} ${slip.remaining}`,
      kind: "slip",
      label: tableLabel(slip.tableName),
      args: [slip],
    });

  if (!supportsDirectPrinting()) {
    const paper = note();
    await webPrint(
      () => paymentSlipHtml(slip, restaurantInfo),
      receiptCustomization,
      () => paper.end(true),
    );
    return;
  }

  const printerPath = receiptPrinterPath(undefined, printerCaisse);
  const payload: PrintPayload = {
    orderNumber: slip.tableName,
    items: [],
    total: slip.amount,
    date: new Date().toISOString(),
    isPaymentReceipt: true,
    paymentReceipt: slip,
    receiptCustomization,
    ...(restaurantInfo
      ? { restaurant: { name: restaurantInfo.name, address: restaurantInfo.address, phone: restaurantInfo.phone } }
      : {}),
    printerPath,
  };

  requireSuccess(await sendPaper(payload, note()), "Reçu de paiement non imprimé");
}

/** The discount stands under the line: the line itself must still hold what it takes off. */
function printedLine(line: BillLine): PrintItem {
  const { price, quantity, lineDiscount, options = [] } = line;
  const full = lineDiscount && quantity > 0 ? round2(price + lineDiscount.amount / quantity) : price;
  return { ...line, price: full, basePrice: itemBasePrice(full, options) };
}

/** Prints what a table is asked to pay. */
export async function printBill(bill: Bill, path?: string): Promise<void> {
  const { receiptCustomization, printerCaisse } = getPrinterSettings();
  const { restaurantInfo } = authStore.getState();
  const items = bill.items.map(printedLine);
  const vat = billVatSummary(bill.items, bill.total);

  if (!supportsDirectPrinting()) {
    await webPrint(() => billHtml(bill, items, vat, restaurantInfo, receiptCustomization), receiptCustomization);
    return;
  }

  const { tableName, total, alreadyPaid, covers, orderNumbers, date } = bill;
  const printerPath = path ?? printerCaisse;
  const result = await sendPrintPayload({
    orderNumber: `Table ${bareTableName(tableName)}`,
    items,
    total,
    ...vat,
    ...(alreadyPaid ? { alreadyPaid } : {}),
    ...(covers ? { covers } : {}),
    ...(orderNumbers?.length ? { orderNumbers: [...orderNumbers] } : {}),
    date,
    isBill: true,
    receiptCustomization,
    ...(receiptCustomization.billShowHeader ? restaurantField(restaurantInfo) : {}),
    // Without a printer the bridge says so itself.
    ...(printerPath ? { printerPath } : {}),
  });

  requireSuccess(result, "Erreur impression addition");
}
