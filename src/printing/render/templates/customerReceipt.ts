/*
 * Prints the customer's receipt in two forms from the same payload: one with articles, adjustments
 * and VAT, one with little more than the total and the payment. Both await the header, since its
 * logo is printed asynchronously and the lines after it must not overtake it. Both end with the
 * shared footer, which also cuts the paper, so nothing may be printed after it. Discounts and
 * totals are taken from the payload as they are; only line amounts and unit prices before tax are
 * worked out here.
 */
import { round2 } from "@/core/lib/money";
import { plural } from "@/core/lib/text";
import { DEFAULT_VAT_RATE, withoutVat } from "@/pricing/vat";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import type { PrintItem, PrintPayload } from "../../model/printPayload";
import type { ReceiptBuilder } from "../../model/receiptBuilder";
import { effectiveReceiptCustomization } from "../receiptFormat";
import { printDateLine } from "../receiptTimes";
import {
  euros,
  lineUnitPrice,
  printCovers,
  printLarge,
  printLineDiscount,
  printLoyaltyBalance,
  printOrderNumberBlock,
  printPayments,
  printReceiptFooter,
  printReceiptHeader,
  printReceiptMarks,
  printReceiptOptions,
  printRow,
  printTotal,
  printVatTable,
  printVatTotals,
} from "./shared";

/** The price comes right under the name: what follows it adds to it or takes from it. */
function printItem(builder: ReceiptBuilder, item: PrintItem, layout: ReceiptCustomization, defaultRate: number): void {
  // The default rate stands in only where the article has no rate of its own. It serves the unit
  // price before tax and does not change the amount charged.
  const { name, quantity, options, note, allergens, lineDiscount, taxRate = defaultRate, taxParts } = item;
  const unitPrice = lineUnitPrice(item, layout.showItemOptions);
  const amount = euros(unitPrice * quantity);
  const title = `${quantity}x ${name}`;
  builder.bold(true);
  // The amount is printed once in either case: beside the name, or on the next row beside the unit
  // price before tax.
  if (layout.showItemUnitHT) builder.println(title);
  else printRow(builder, title, amount);
  builder.bold(false);
  // The left column is for one article, the right one for the whole quantity with tax.
  if (layout.showItemUnitHT)
    printRow(builder, `   ${euros(withoutVat({ taxRate, taxParts }, unitPrice))} HT/u`, amount);
  if (layout.showItemOptions) printReceiptOptions(builder, options, quantity);
  if (layout.showItemNotes && note) builder.println(`   * ${note}`);
  // No layout setting hides the allergens: they are printed whenever the article has some.
  if (allergens?.length) builder.println(`   Allergenes: ${allergens.join(", ")}`);
  printLineDiscount(builder, lineDiscount);
}

/** From the lines to the total: everything that was taken off or added, each amount with its sign. */
function printAdjustments(builder: ReceiptBuilder, payload: PrintPayload): void {
  const {
    groupDiscount,
    discountAmount = 0,
    discountType,
    discountValue,
    promoDiscount,
    loyaltyDiscount,
    deliveryFee = 0,
  } = payload;

  // Amounts come in positive and get their minus here: 5 prints as -5.00 €. Zero or less prints no
  // row, so callers need not check the amount first.
  const takeOff = (label: string, amount: number) => {
    if (amount > 0) printRow(builder, label, `-${euros(amount)}`);
  };

  if (groupDiscount) {
    // The percentage only completes the label. With 10 the label ends in " -10%:", and without a
    // number it ends after the name.
    const percent = typeof groupDiscount.percent === "number" ? ` -${round2(groupDiscount.percent)}%` : "";
    takeOff(`dont remise ${groupDiscount.name}${percent}:`, groupDiscount.amount);
  }

  // The rate appears only for a percentage discount with a value other than zero: 10 gives "Remise
  // (10%):". The amount is not calculated from it.
  takeOff(
    discountType === "percent" && discountValue ? `Remise (${round2(discountValue)}%):` : "Remise:",
    discountAmount,
  );
  if (promoDiscount) takeOff(`Code promo${promoDiscount.code ? ` ${promoDiscount.code}` : ""}:`, promoDiscount.amount);
  if (loyaltyDiscount) takeOff(`${loyaltyDiscount.label}:`, loyaltyDiscount.amount);
  // The one adjustment that raises the total, so it bypasses `takeOff` and has no minus.
  if (deliveryFee > 0) printRow(builder, "Frais de livraison:", euros(deliveryFee));
}

/** What the customer takes home: each article, the VAT and how it was paid. */
export async function renderDetailedReceipt(builder: ReceiptBuilder, payload: PrintPayload): Promise<void> {
  const layout = effectiveReceiptCustomization(payload);
  const { items, tip = 0, total, tvaBreakdown, paymentMethod, paymentLines } = payload;

  if (payload.isDuplicate) {
    builder.alignCenter();
    printLarge(builder, [1, 1], () => builder.println("*** DUPLICATA ***"));
    builder.newLine();
  }

  printReceiptMarks(builder, payload);
  await printReceiptHeader(builder, payload);
  builder.drawLine();
  printDateLine(builder, payload.date, layout.timeFormat);
  if (layout.showCovers) printCovers(builder, payload.covers);
  builder.newLine();
  printOrderNumberBlock(builder, payload, layout.showFiscalNumber);
  builder.newLine();
  builder.drawLine();
  builder.alignLeft();
  // The first key of the breakdown serves articles without a rate. JavaScript lists whole-number
  // keys first, in ascending order, whatever order they were added in: "20" and "10" give 10. An
  // absent or empty breakdown gives the default rate.
  const defaultRate = Number(Object.keys(tvaBreakdown ?? {})[0] ?? DEFAULT_VAT_RATE);
  for (const item of items) printItem(builder, item, layout, defaultRate);
  builder.newLine();
  builder.drawLine();
  printAdjustments(builder, payload);
  if (layout.showVatBreakdown) printVatTable(builder, payload);
  printVatTotals(builder, payload);
  printTotal(builder, total);
  // Under the total, which does not hold it.
  if (tip > 0) printRow(builder, "Pourboire:", euros(tip));
  printLoyaltyBalance(builder, payload);
  // Sets the payment apart from the total; without a method or payment lines, no blank line is
  // added.
  if (paymentMethod || paymentLines?.length) builder.newLine();
  printPayments(builder, payload);
  builder.newLine();
  builder.drawLine();
  printReceiptFooter(builder, payload);
}

/** The total and the payment without the articles, for who only needs the amount. */
export async function renderSummaryReceipt(builder: ReceiptBuilder, payload: PrintPayload): Promise<void> {
  const layout = effectiveReceiptCustomization(payload);
  const { itemCount, total, tip = 0 } = payload;
  printReceiptMarks(builder, payload);
  await printReceiptHeader(builder, payload);
  builder.drawLine();
  printDateLine(builder, payload.date, layout.timeFormat);
  builder.newLine();
  printOrderNumberBlock(builder, payload, layout.showFiscalNumber);
  builder.newLine();
  builder.drawLine();
  builder.alignLeft();

  // A count of zero or none prints neither the line nor the blank after it.
  if (itemCount) {
    builder.println(`${itemCount} article${plural(itemCount)}`);
    builder.newLine();
  }

  builder.drawLine();
  builder.alignCenter();
  printLarge(builder, [2, 1], () => builder.println(euros(total)));
  builder.drawLine();
  printLoyaltyBalance(builder, payload);
  // The loyalty line goes back to the left only when there is one to print. Without it the builder
  // is still centred from the total, so the rows below need this call.
  builder.alignLeft();
  if (tip > 0) printRow(builder, "Pourboire:", euros(tip));
  printPayments(builder, payload);
  builder.newLine();
  printReceiptFooter(builder, payload);
}
