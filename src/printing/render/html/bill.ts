import type { RestaurantInfo } from "@/core/session/user";
import { tr, trPlural } from "@/i18n";
import type { VatTotals } from "@/pricing/vat";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import type { Bill, PrintItem } from "../../model/printPayload";
import { formatReceiptDate, formatReceiptTime } from "../receiptTimes";
import { htmlLineDiscount, htmlOptionRows, htmlOptions, htmlVatRows, ordersOfTable } from "./customerReceipt";
import {
  escapeHtml,
  htmlAmount,
  htmlLine,
  htmlRow,
  htmlTable,
  htmlTextLines,
  receiptHtmlHeader,
  SEPARATOR,
} from "./htmlDocument";

function billLineHtml(
  { name, quantity, price, basePrice = price, options = [], note, lineDiscount }: PrintItem,
  { showItemOptions, showItemNotes }: ReceiptCustomization,
): string {
  const showOptions = showItemOptions !== false && options.length > 0;
  const rows = htmlOptionRows(
    options.map((option) =>
      typeof option === "string" ? { name: option, price: 0 } : { ...option, price: option.price ?? 0 },
    ),
  );
  const details = [
    showOptions ? htmlOptions(rows) : "",
    showItemNotes !== false && note?.trim() ? `<div>* ${escapeHtml(note.trim())}</div>` : "",
    htmlLineDiscount(lineDiscount),
  ].join("");
  const amount = htmlAmount((showOptions ? basePrice : price) * quantity);
  return `<div class="item"><div class="item-line"><span>${quantity}x ${escapeHtml(name)}</span><span class="amount">${amount}</span></div>${details && `<div class="details">${details}</div>`}</div>`;
}

export function billHtml(
  { tableName, total, alreadyPaid = 0, orderNumbers = [], covers, date }: Bill,
  lines: readonly PrintItem[],
  vat: VatTotals & { discountAmount?: number },
  restaurant: RestaurantInfo | null,
  layout: ReceiptCustomization,
): string {
  const printedAt = new Date(date);
  const { discountAmount = 0 } = vat;

  return [
    layout.billShowHeader ? receiptHtmlHeader(restaurant, layout) : "",
    htmlLine("bold", `${escapeHtml(layout.billTitle.trim() || tr("ADDITION"))} — ${escapeHtml(tableName)}`),
    htmlLine("", `${formatReceiptDate(printedAt)} ${formatReceiptTime(printedAt, layout.timeFormat)}`),
    ordersOfTable(orderNumbers),
    layout.showCovers && covers ? htmlLine("", trPlural(covers, "{{n}} couvert", "{{n}} couverts")) : "",
    SEPARATOR,
    ...lines.map((line) => billLineHtml(line, layout)),
    SEPARATOR,
    htmlTable(
      discountAmount > 0 ? htmlRow(tr("Remise"), `-${htmlAmount(discountAmount)}`) : "",
      ...(layout.billShowVat ? htmlVatRows(vat) : []),
      htmlRow(tr("TOTAL"), htmlAmount(total), "total"),
    ),
    alreadyPaid > 0
      ? htmlTable(
          `${htmlRow(tr("Déjà payé"), `-${htmlAmount(alreadyPaid)}`)}${htmlRow(tr("RESTE À PAYER"), htmlAmount(Math.max(0, total - alreadyPaid)), "total")}`,
        )
      : "",
    htmlLine("light", htmlTextLines(layout.billFooterMessage) || tr("Merci !")),
  ].join("");
}
