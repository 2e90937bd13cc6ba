/*
 * Holds the pieces that the printed documents are put together from: amounts and labels as text,
 * rows, header, footer, VAT and payments. The printing functions write straight to the builder,
 * which keeps its alignment and style between calls. Those that switch on bold or a larger size
 * switch it off again, but several leave their alignment behind, so a caller sets its own before
 * it goes on. Most blocks that depend on optional data print nothing when it is missing, which
 * lets the documents call them without checking first.
 */
import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { plural } from "@/core/lib/text";
import { keepLeftOut, leftOutName } from "@/core/orders/texts/leftOutName";
import { optionGroupName } from "@/core/orders/texts/saidOptions";
import { PNG_DATA_URL } from "@/settings/receipts/layouts";
import { itemBasePrice } from "../../model/itemBasePrice";
import type { PrintItem, PrintOption, PrintPayload } from "../../model/printPayload";
import type { ReceiptBuilder } from "../../model/receiptBuilder";
import { effectiveReceiptCustomization } from "../receiptFormat";

/** What the documents share. Texts are French with euro signs: see `createReceiptBuilder`. */

/** Printed after "Paye par: " and in front of each leg of a mixed payment. */
export const RECEIPT_PAYMENT_LABELS: Readonly<Record<string, string>> = {
  CASH: "Espèces",
  cash: "Espèces",
  CARD: "Carte Bancaire",
  card: "Carte Bancaire",
  COUNTER: "Terminal CB",
  counter: "Terminal CB",
  MEAL_VOUCHER: "Ticket restaurant",
  CREDIT_NOTE: "Avoir",
  MIXED: "Paiement mixte",
};

/**
 * Looks only at the table's own keys, so a method named like an inherited object property is not
 * mistaken for an entry. A method without a label is printed as it came.
 */
export const paymentLabel = (method: string): string =>
  Object.hasOwn(RECEIPT_PAYMENT_LABELS, method) ? (RECEIPT_PAYMENT_LABELS[method] as string) : method;

/**
 * Converts first, then rounds to cents, and keeps two decimals: 4.5 gives "4.50".
 */
export const plainAmount = (amount: unknown): string => round2(toNumber(amount)).toFixed(2);
export const euros = (amount: unknown): string => `${plainAmount(amount)} €`;

/**
 * The label gets 70% of the width and the amount the remaining 30%, aligned right so that amounts
 * line up.
 */
export function printRow(builder: ReceiptBuilder, label: string, amount: string): void {
  builder.tableCustom([
    { text: label, align: "LEFT", width: 0.7 },
    { text: amount, align: "RIGHT", width: 0.3 },
  ]);
}

export function printBold(builder: ReceiptBuilder, text: string): void {
  builder.bold(true);
  builder.println(text);
  builder.bold(false);
}

/** Bold and enlarged, whatever `write` prints; back to normal after it. */
export function printLarge(
  builder: ReceiptBuilder,
  [width, height]: readonly [number, number],
  write: () => void,
): void {
  // `write` has to print before it returns, because the style is reset right after it without
  // waiting for a promise. The reset goes to the normal size, not to the one set before, so text
  // after a nested call would lose its enlargement.
  builder.setTextSize(width, height);
  builder.bold(true);
  write();
  builder.bold(false);
  builder.setTextNormal();
}

/**
 * Accepts both kinds of line break and drops blank lines: "Merci", an empty line and "A demain"
 * give two lines. A missing text gives none.
 */
const textLines = (text: string | null | undefined): string[] =>
  (text ?? "")
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);

export function printLines(builder: ReceiptBuilder, text: string | null | undefined): void {
  for (const line of textLines(text)) builder.println(line);
}

/**
 * Zero covers print nothing, like a missing number.
 */
export function printCovers(builder: ReceiptBuilder, covers: number | undefined): void {
  if (covers) builder.println(`${covers} couvert${plural(covers)}`);
}

/**
 * A failing logo is logged and the receipt goes on. The blank line is inside the `try`, so it is
 * added only after a logo that was printed.
 */
async function printHeaderLogo(builder: ReceiptBuilder, dataUrl: string): Promise<void> {
  try {
    await builder.printLogo(dataUrl);
    builder.newLine();
  } catch (error) {
    // The customer waits for the receipt, not for the picture.
    console.warn("Logo ticket non imprime:", error);
  }
}

export async function printReceiptHeader(builder: ReceiptBuilder, payload: PrintPayload): Promise<void> {
  const layout = effectiveReceiptCustomization(payload);
  const { restaurant } = payload;
  builder.alignCenter();
  // Only a logo stored as a PNG data URL goes to the printer; any other is left out without a
  // message.
  if (layout.showLogo && layout.logoDataUrl?.startsWith(PNG_DATA_URL))
    await printHeaderLogo(builder, layout.logoDataUrl);
  // A title set in the layout takes the place of the restaurant's name.
  const title = layout.headerTitle || restaurant?.name;
  // With nothing to say, not even the closing blank line is printed. The builder stays centred
  // either way.
  if (!title && !layout.headerSubtitle && !restaurant) return;

  if (title) printLarge(builder, [1, 1], () => builder.println(title));
  if (layout.headerSubtitle) builder.println(layout.headerSubtitle);
  if (layout.showAddress && restaurant?.address) builder.println(restaurant.address);
  if (layout.showPhone && restaurant?.phone) builder.println(`Tel: ${restaurant.phone}`);
  if (layout.showSiret && restaurant?.siret) builder.println(`SIRET: ${restaurant.siret}`);
  if (layout.showTvaNumber && restaurant?.tvaNumber)
    builder.println(`${restaurant.taxIdLabel || "TVA"}: ${restaurant.tvaNumber}`);
  builder.newLine();
}

/**
 * Zero lines cut at once; the default of 2 applies when the caller gives no number.
 */
export function feedAndCut(builder: ReceiptBuilder, lines = 2): void {
  for (let line = 0; line < lines; line++) builder.newLine();
  builder.cut();
}

export function printReceiptFooter(builder: ReceiptBuilder, payload: PrintPayload): void {
  const { legalNote, footerMessage, showPoweredBy, cutFeedLines } = effectiveReceiptCustomization(payload);
  builder.alignCenter();
  printLines(builder, legalNote);

  // The blank line separates the message from the legal note, so it goes with the message.
  if (footerMessage) {
    builder.newLine();
    printLines(builder, footerMessage);
  }

  if (showPoweredBy) builder.println("Powered by VARNO");
  feedAndCut(builder, cutFeedLines);
}

/**
 * The first case that applies wins: a training receipt that is also offline shows only the
 * training mark. The first text becomes the bold title and the others plain lines below it.
 */
function receiptMark({ isTraining, isOfflineProvisional, nonFiscalPaymentSlip }: PrintPayload): string[] {
  if (isTraining) return ["*** FORMATION ***", "Ticket non fiscal"];
  if (isOfflineProvisional) return ["TICKET PROVISOIRE - HORS LIGNE", "N fiscal attribue a la transmission"];
  if (nonFiscalPaymentSlip)
    return ["JUSTIFICATIF DE PAIEMENT", "Ticket non fiscal", "Ticket de caisse remis", "a la cloture de la table"];
  return [];
}

/** Says what kind of receipt this is not. */
export function printReceiptMarks(builder: ReceiptBuilder, payload: PrintPayload): void {
  // An ordinary receipt gives an empty list, which leaves the title undefined and prints nothing.
  const [title, ...lines] = receiptMark(payload);
  if (title === undefined) return;

  builder.alignCenter();
  printBold(builder, title);
  for (const line of lines) builder.println(line);
  builder.newLine();
}

/** The orders of a table: whoever comes back with its paper is found by them. */
export function printOrdersOfTable(builder: ReceiptBuilder, { orderNumbers = [] }: PrintPayload): void {
  if (orderNumbers.length > 0)
    builder.println(`${orderNumbers.length > 1 ? "Commandes" : "Commande"} : ${orderNumbers.join(", ")}`);
}

/**
 * The large line shows the table when there is one and the order number otherwise. The fiscal
 * number is tested against null and undefined, not for truthiness. The builder stays centred
 * afterwards.
 */
export function printOrderNumberBlock(builder: ReceiptBuilder, payload: PrintPayload, showFiscal = true): void {
  const { orderNumber, tableName, fiscalNumber } = payload;
  builder.alignCenter();
  printLarge(builder, [2, 2], () => builder.println(tableName ? `Table ${tableName}` : `N° ${orderNumber}`));
  printOrdersOfTable(builder, payload);
  if (showFiscal && fiscalNumber !== null && fiscalNumber !== undefined)
    builder.println(`Ticket fiscal N° ${fiscalNumber}`);
}

/**
 * An option that is already text is returned unchanged, whatever the two flags say. A removed one
 * becomes "Sans" and its name, never with a price. For others, a group "Sauce", a name "Poivre"
 * and a price of 1.5 give "Sauce: Poivre +1.50 €"; without `withPrice`, or at a price of zero, the
 * end is left out.
 */
export function optionLabel(option: PrintOption | string, withPrice = true, upperCaseRemoved = false): string {
  if (typeof option === "string") return option;

  if (option.removed) {
    const label = `Sans ${leftOutName(option.name)}`;
    return upperCaseRemoved ? label.toUpperCase() : label;
  }

  const group = optionGroupName(option.groupName);
  const price = toNumber(option.price);
  return `${group ? `${group}: ` : ""}${option.name}${withPrice && price > 0 ? ` +${euros(price)}` : ""}`.trim();
}

/** The price of an option is that of one: with several articles the line says how often it counts. */
export function printReceiptOptions(builder: ReceiptBuilder, options: PrintItem["options"], quantity = 1): void {
  for (const option of options ?? []) {
    const label = optionLabel(option);
    // Only an option with a price gets a multiplier: 1.5 on three articles ends in "+1.50 € x3".
    // Text options and removed ones have no price to multiply.
    const isCharged = typeof option !== "string" && !option.removed && toNumber(option.price) > 0;
    const counted = isCharged && quantity > 1;
    // The price stays whole when the line breaks.
    if (label)
      builder.println(`   ${keepLeftOut(label).replace(/ €$/, "\u00a0€")}${counted ? `\u00a0x${quantity}` : ""}`);
  }
}

/** What one article costs on its own line: without its options where they have lines of their own. */
export function lineUnitPrice(
  { price, basePrice, options }: Pick<PrintItem, "price" | "basePrice" | "options">,
  showOptions: boolean,
): number {
  // When options are hidden or there are none, the full price stays on the article's line, so no
  // charge disappears from the paper.
  if (!showOptions || !options?.length) return toNumber(price);
  // A base price of 0 is valid and kept, as for an article whose whole price lies in its options.
  // A missing or negative one is worked out from the price and the options instead.
  return typeof basePrice === "number" && basePrice >= 0 ? basePrice : itemBasePrice(price, options);
}

export function printLineDiscount(builder: ReceiptBuilder, discount: PrintItem["lineDiscount"]): void {
  // The discount is stored positive and gets its minus here; zero prints no row.
  if (discount && discount.amount > 0) printRow(builder, `   Remise ${discount.label}:`, `-${euros(discount.amount)}`);
}

export function printVatTable(builder: ReceiptBuilder, { tvaBreakdown }: Pick<PrintPayload, "tvaBreakdown">): void {
  const rates = Object.entries(tvaBreakdown ?? {});
  if (rates.length === 0) return;

  // Made for one text and three amounts: four columns of 0.25 fill the width.
  const printColumns = (first: string, ...others: string[]) =>
    builder.tableCustom([
      { text: first, align: "LEFT", width: 0.25 },
      ...others.map((text) => ({ text, align: "RIGHT" as const, width: 0.25 })),
    ]);

  builder.alignCenter();
  printBold(builder, "VENTILATION TVA");
  builder.alignLeft();
  printColumns("Taux", "HT", "TVA", "TTC");
  // Rates are the keys of the breakdown, hence texts to convert: "20" prints as 20.0% and "5.5" as
  // 5.5%.
  for (const [rate, { ht, tva, ttc }] of rates)
    printColumns(`${Number(rate).toFixed(1)}%`, plainAmount(ht), plainAmount(tva), plainAmount(ttc));
  builder.drawLine();
}

export function printVatTotals(
  builder: ReceiptBuilder,
  { subtotal, tax }: Pick<PrintPayload, "subtotal" | "tax">,
): void {
  // Both amounts are needed; if either is undefined, neither row is printed. A tax of 0 is still
  // shown.
  if (subtotal === undefined || tax === undefined) return;
  printRow(builder, "Sous-total HT:", euros(subtotal));
  printRow(builder, "TVA:", euros(tax));
}

export function printTotal(builder: ReceiptBuilder, total: number): void {
  printLarge(builder, [1, 1], () => printRow(builder, "TOTAL TTC:", euros(total)));
}

export function printCashTendered(
  builder: ReceiptBuilder,
  { cashReceived, cashChange }: Pick<PrintPayload, "cashReceived" | "cashChange">,
): void {
  // Without an amount received there is no change to report either. When there is one, missing
  // change prints as 0.00 €.
  if (cashReceived === undefined || cashReceived === null) return;
  printRow(builder, "Recu:", euros(cashReceived));
  printRow(builder, "Rendu:", euros(cashChange ?? 0));
}

export function printPayments(builder: ReceiptBuilder, payload: PrintPayload): void {
  printMethods(builder, payload);
  // No `alreadyPaid` means paid in full, so no remainder is shown. With 30 paid of 50, the row
  // says 20.00 €.
  const { total, alreadyPaid = total } = payload;
  if (alreadyPaid < total) printRow(builder, "Reste à payer:", euros(total - alreadyPaid));
}

function printMethods(builder: ReceiptBuilder, payload: PrintPayload): void {
  // Legs of zero or less are dropped before counting, so an empty one does not turn a single
  // payment into a mixed one.
  const legs = (payload.paymentLines ?? []).filter(({ amount }) => amount > 0);

  // Several legs are listed with their amounts, and the function ends there, without the cash
  // received and the change.
  if (legs.length > 1) {
    builder.println("Paiements:");
    for (const { method, amount } of legs) printRow(builder, `  ${paymentLabel(method)}`, euros(amount));
    return;
  }

  // The one leg left decides over the payment method: "MIXED" with a single "CASH" leg prints
  // "Espèces". The general method serves only when no leg remains.
  const method = legs[0]?.method ?? payload.paymentMethod;
  if (!method) return;

  builder.println(`Paye par: ${paymentLabel(method)}`);
  printCashTendered(builder, payload);
}

export function printLoyaltyBalance(
  builder: ReceiptBuilder,
  { loyaltyBalanceLine }: Pick<PrintPayload, "loyaltyBalanceLine">,
): void {
  if (!loyaltyBalanceLine) return;
  builder.alignCenter();
  builder.println(loyaltyBalanceLine);
  // Goes back to the left for the rows that follow; when there is no balance line, the alignment
  // is not touched at all.
  builder.alignLeft();
}
