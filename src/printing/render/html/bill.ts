import type { RestaurantInfo } from "@/core/session/user";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import type { Bill, PrintItem } from "../../model/printPayload";
import { htmlOptionRows, htmlOptions } from "./customerReceipt";
import { escapeHtml, htmlAmount, htmlLine, htmlRow, htmlTable, receiptHtmlHeader, SEPARATOR } from "./htmlDocument";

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
    lineDiscount && lineDiscount.amount > 0
      ? `<div class="item-line"><span>Remise ${escapeHtml(lineDiscount.label)}</span><span class="amount">-${htmlAmount(lineDiscount.amount)}</span></div>`
      : "",
  ].join("");
  const amount = htmlAmount((showOptions ? basePrice : price) * quantity);
  return `<div class="item"><div class="item-line"><span>${quantity}x ${escapeHtml(name)}</span><span class="amount">${amount}</span></div>${details && `<div class="details">${details}</div>`}</div>`;
}

export function billHtml(
  { tableName, total, alreadyPaid = 0, orderNumbers = [] }: Bill,
  lines: readonly PrintItem[],
  restaurant: RestaurantInfo | null,
  layout: ReceiptCustomization,
): string {
  const orders = orderNumbers.length > 1 ? "Commandes" : "Commande";

  return [
    layout.billShowHeader ? receiptHtmlHeader(restaurant, layout) : "",
    htmlLine("bold", `ADDITION — ${escapeHtml(tableName)}`),
    orderNumbers.length > 0 ? htmlLine("", `${orders} : ${escapeHtml(orderNumbers.join(", "))}`) : "",
    SEPARATOR,
    ...lines.map((line) => billLineHtml(line, layout)),
    SEPARATOR,
    htmlTable(htmlRow("TOTAL", htmlAmount(total), "total")),
    alreadyPaid > 0
      ? htmlTable(
          `${htmlRow("Déjà payé", `-${htmlAmount(alreadyPaid)}`)}${htmlRow("RESTE À PAYER", htmlAmount(Math.max(0, total - alreadyPaid)), "total")}`,
        )
      : "",
    htmlLine("light", "Merci !"),
  ].join("");
}
