import { round2 } from "@/core/lib/money";
import type { RestaurantInfo } from "@/core/session/user";
import { authStore } from "@/core/session/authStore";
import { currencySymbol, tr } from "@/i18n";
import { itemBasePrice } from "../model/itemBasePrice";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import type { PaymentSlip, PrintItem, PrintPayload } from "../model/printPayload";
import { escapeHtml, htmlAmount, htmlLine, htmlRow, htmlTable, receiptHtmlHeader, SEPARATOR } from "../render/html/htmlDocument";
import { htmlOptionRows, htmlOptions } from "../render/html/receiptHtml";
import { plainAmount } from "../render/templates/shared";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { supportsDirectPrinting } from "./devicePrinters";
import { notePaper } from "./openPapers";
import { sendPaper, sendPrintPayload, webPrint } from "./printBridge";
import { receiptPrinterPath } from "./printerPath";
import { requireSuccess } from "./printResult";
import { billVatSummary, restaurantField } from "./receiptPayload";

const money = (amount: number) => `${plainAmount(amount)} ${escapeHtml(currencySymbol())}`;

const slipHtml = ({ tableName, amount, paidBefore, remaining }: PaymentSlip, restaurant: RestaurantInfo | null): string =>
  [
    htmlLine("bold", escapeHtml(restaurant?.name)),
    htmlLine("bold", escapeHtml(tr("REÇU DE PAIEMENT"))),
    htmlLine("s11", escapeHtml(tr("Paiement partiel - ce n'est pas un ticket de caisse"))),
    SEPARATOR,
    htmlLine("bold s18", escapeHtml(`${tr("Table")} ${tableName}`)),
    SEPARATOR,
    `<div>${escapeHtml(tr("Payé"))} : <span class="bold">${money(amount)}</span></div>`,
    paidBefore > 0 ? `<div>${escapeHtml(tr("Déjà payé avant"))} : ${money(paidBefore)}</div>` : "",
    `<div class="bold">${escapeHtml(tr("Reste à payer"))} : ${money(remaining)}</div>`,
  ].join("");

/** Hands one guest of a table the proof of their part. */
export async function printPaymentSlip(slip: PaymentSlip): Promise<void> {
  const { receiptCustomization, printerCaisse } = getPrinterSettings();
  const { restaurantInfo } = authStore.getState();
  const note = () => notePaper({ id: `slip ${slip.tableName} ${slip.method} ${slip.amount} ${slip.remaining}`, kind: "slip", label: slip.tableName, args: [slip] });
  if (!supportsDirectPrinting()) {
    const paper = note();
    void webPrint(slipHtml(slip, restaurantInfo), receiptCustomization).then(() => paper.end(true));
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
    ...(restaurantInfo ? { restaurant: { name: restaurantInfo.name, address: restaurantInfo.address, phone: restaurantInfo.phone } } : {}),
    printerPath,
  };
  requireSuccess(await sendPaper(payload, note()), "Reçu de paiement non imprimé");
}

/** A line of a bill; its price is that of one, after the line's discount. */
export type BillLine = Pick<PrintItem, "name" | "quantity" | "price" | "taxRate" | "options" | "note" | "lineDiscount">;

export interface Bill {
  tableName: string;
  items: readonly BillLine[];
  total: number;
  /** What the table has paid of it without choosing dishes. */
  alreadyPaid?: number;
  covers?: number | null;
  orderNumbers?: readonly string[];
  date: string;
}

/** The discount stands under the line: the line itself must still hold what it takes off. */
function printedLine(line: BillLine): PrintItem {
  const { price, quantity, lineDiscount, options = [] } = line;
  const full = lineDiscount && quantity > 0 ? round2(price + lineDiscount.amount / quantity) : price;
  return { ...line, price: full, basePrice: itemBasePrice(full, options) };
}

function billLineHtml({ name, quantity, price, basePrice = price, options = [], note, lineDiscount }: PrintItem, { showItemOptions, showItemNotes }: ReceiptCustomization): string {
  const showOptions = showItemOptions !== false && options.length > 0;
  const rows = htmlOptionRows(options.map((option) => (typeof option === "string" ? { name: option, price: 0 } : { ...option, price: option.price ?? 0 })));
  const details = [
    showOptions ? htmlOptions(rows) : "",
    showItemNotes !== false && note?.trim() ? `<div>* ${escapeHtml(note.trim())}</div>` : "",
    lineDiscount && lineDiscount.amount > 0 ? `<div class="item-line"><span>Remise ${escapeHtml(lineDiscount.label)}</span><span class="amount">-${htmlAmount(lineDiscount.amount)}</span></div>` : "",
  ].join("");
  const amount = htmlAmount((showOptions ? basePrice : price) * quantity);
  return `<div class="item"><div class="item-line"><span>${quantity}x ${escapeHtml(name)}</span><span class="amount">${amount}</span></div>${details && `<div class="details">${details}</div>`}</div>`;
}

function billHtml({ tableName, total, alreadyPaid = 0, orderNumbers = [] }: Bill, lines: readonly PrintItem[], restaurant: RestaurantInfo | null, layout: ReceiptCustomization): string {
  return [
    layout.billShowHeader ? receiptHtmlHeader(restaurant, layout) : "",
    htmlLine("bold", `ADDITION — ${escapeHtml(tableName)}`),
    orderNumbers.length > 0 ? htmlLine("", `${orderNumbers.length > 1 ? "Commandes" : "Commande"} : ${escapeHtml(orderNumbers.join(", "))}`) : "",
    SEPARATOR,
    ...lines.map((line) => billLineHtml(line, layout)),
    SEPARATOR,
    htmlTable(htmlRow("TOTAL", htmlAmount(total), "total")),
    alreadyPaid > 0 ? htmlTable(`${htmlRow("Déjà payé", `-${htmlAmount(alreadyPaid)}`)}${htmlRow("RESTE À PAYER", htmlAmount(Math.max(0, total - alreadyPaid)), "total")}`) : "",
    htmlLine("light", "Merci !"),
  ].join("");
}

/** Prints what a table is asked to pay. */
export async function printBill(bill: Bill, path?: string): Promise<void> {
  const { receiptCustomization, printerCaisse } = getPrinterSettings();
  const { restaurantInfo } = authStore.getState();
  const items = bill.items.map(printedLine);
  if (!supportsDirectPrinting()) {
    void webPrint(billHtml(bill, items, restaurantInfo, receiptCustomization), receiptCustomization);
    return;
  }
  const { tableName, total, alreadyPaid, covers, orderNumbers, date } = bill;
  const printerPath = path ?? printerCaisse;
  const result = await sendPrintPayload({
    orderNumber: `Table ${tableName}`,
    items,
    total,
    ...billVatSummary(bill.items, total),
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
