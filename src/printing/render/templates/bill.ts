/*
 * Prints the bill of a table from header to cut, in one pass whose order is the order on paper.
 * The layout worked out from the payload decides which optional blocks appear. Amounts come from
 * the payload and are only formatted here, except the line amounts and what is left to pay. The
 * builder keeps its alignment from one call to the next, so it is set again wherever a block needs
 * another one.
 */
import type { PrintPayload } from "../../model/printPayload";
import type { ReceiptBuilder } from "../../model/receiptBuilder";
import { effectiveReceiptCustomization } from "../receiptFormat";
import { printDateLine } from "../receiptTimes";
import {
  euros,
  feedAndCut,
  lineUnitPrice,
  plainAmount,
  printCovers,
  printLarge,
  printLineDiscount,
  printLines,
  printOrdersOfTable,
  printReceiptHeader,
  printReceiptOptions,
  printRow,
  printTotal,
  printVatTable,
  printVatTotals,
} from "./shared";

/** What a table is asked to pay. */
export async function renderBill(builder: ReceiptBuilder, payload: PrintPayload): Promise<void> {
  const layout = effectiveReceiptCustomization(payload);
  const { orderNumber, items, discountAmount = 0, total, alreadyPaid = 0 } = payload;
  if (layout.billShowHeader) await printReceiptHeader(builder, payload);
  builder.alignCenter();
  printLarge(builder, [1, 1], () => builder.println(layout.billTitle.trim() || "── ADDITION ──"));
  builder.drawLine();
  printDateLine(builder, payload.date, layout.timeFormat);
  builder.newLine();
  builder.alignCenter();
  printLarge(builder, [2, 1], () => builder.println(orderNumber));
  printOrdersOfTable(builder, payload);
  if (layout.showCovers) printCovers(builder, payload.covers);
  builder.drawLine();
  builder.alignLeft();

  for (const item of items) {
    const { name, quantity, options, note, lineDiscount } = item;
    // The unit price leaves out the options when they get lines of their own below. Two articles
    // at 4.5 print 9.00, without a euro sign.
    printRow(builder, `${quantity}x ${name}`, plainAmount(lineUnitPrice(item, layout.showItemOptions) * quantity));
    if (layout.showItemOptions) printReceiptOptions(builder, options, quantity);
    if (layout.showItemNotes && note) builder.println(`   * ${note}`);
    printLineDiscount(builder, lineDiscount);
  }

  builder.drawLine();
  if (discountAmount > 0) printRow(builder, "Remise:", `-${euros(discountAmount)}`);

  if (layout.billShowVat) {
    printVatTable(builder, payload);
    printVatTotals(builder, payload);
  }

  printTotal(builder, total);

  if (alreadyPaid > 0) {
    printRow(builder, "Déjà payé:", `-${euros(alreadyPaid)}`);
    // Stops at zero: 20 paid of 50 leaves 30.00 €, and 60 paid of 50 prints 0.00 €.
    printRow(builder, "Reste à payer:", euros(Math.max(0, total - alreadyPaid)));
  }

  builder.newLine();
  builder.alignCenter();
  printLines(builder, layout.billFooterMessage.trim() || "Merci !");
  feedAndCut(builder, layout.cutFeedLines);
}
