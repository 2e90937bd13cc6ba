/*
 * Prints the two cash reports: the provisional one of an open session and the final one of a
 * closing. Both run from the header through the times, main figures, sales and cash movements to a
 * closing sentence and the footer, sharing the same helpers. The final one adds identifiers,
 * floats, the cash difference and the running grand total. Figures are read from the payload and
 * not summed here, so the sections agree only as far as the payload does.
 */
import type { PrintPayload } from "../../model/printPayload";
import type { ReceiptBuilder } from "../../model/receiptBuilder";
import { formatReportDateTime, onRestaurantClock } from "../receiptTimes";
import { euros, printBold, printLarge, printReceiptFooter, printReceiptHeader, printRow } from "./shared";

/** An id or hash short enough to be compared by eye. */
export const shortId = (text: string | null | undefined): string => (text ?? "").trim().slice(0, 12);

/**
 * An absent amount differs from zero here: the first means unknown, the second is a figure to
 * print.
 */
type OptionalAmount = readonly [label: string, amount: number | null | undefined];

/**
 * Tests for null and undefined rather than truthiness, so a known zero still prints 0.00 €.
 */
function printKnownAmounts(builder: ReceiptBuilder, amounts: readonly OptionalAmount[]): void {
  for (const [label, amount] of amounts)
    if (amount !== undefined && amount !== null) printRow(builder, label, euros(amount));
}

function printMainFigures(builder: ReceiptBuilder, revenueLabel: string, payload: PrintPayload): void {
  // A revenue of 0 is kept; only a missing one falls back to the document's total.
  printRow(builder, revenueLabel, euros(payload.totalRevenue ?? payload.total));
  printRow(builder, "Especes:", euros(payload.totalCash));
  printRow(builder, "Carte / TPE:", euros(payload.totalCard));
  // A count, not money, so it does not go through `euros`; a missing count prints 0.
  printRow(builder, "Commandes:", String(payload.totalOrders ?? 0));
  printKnownAmounts(builder, [
    ["Pourboires:", payload.totalTips],
    ["Entrees caisse:", payload.totalMovementsIn],
    ["Sorties caisse:", payload.totalMovementsOut],
    ["Especes attendues:", payload.expectedCash],
  ]);
}

/**
 * Leaves the builder aligned left, ready for the rows of the section.
 */
function printSection(builder: ReceiptBuilder, title: string): void {
  builder.drawLine();
  builder.alignCenter();
  printBold(builder, title);
  builder.alignLeft();
}

export function printSalesLines(builder: ReceiptBuilder, { salesLines }: Pick<PrintPayload, "salesLines">): void {
  if (!salesLines?.length) return;
  printSection(builder, "VENTES");

  for (const { label, amount, emphasis } of salesLines) {
    // Bold is switched off right after the row, or it would carry over to the following lines.
    if (emphasis) builder.bold(true);
    printRow(builder, `${label}:`, euros(amount));
    if (emphasis) builder.bold(false);
  }
}

export function printCashMovements(
  builder: ReceiptBuilder,
  { cashMovements }: Pick<PrintPayload, "cashMovements">,
): void {
  if (!cashMovements?.length) return;
  printSection(builder, "MOUVEMENTS CAISSE");

  for (const { type, amount, reason, createdAt } of cashMovements) {
    builder.println(formatReportDateTime(createdAt));
    // The sign comes from the type alone: "IN" gives a plus and every other type a minus. An
    // amount of 20 therefore prints as +20.00 € or -20.00 €, provided it is stored as a positive
    // number.
    printRow(builder, `${type} ${reason}`, `${type === "IN" ? "+" : "-"}${euros(amount)}`);
  }
}

/**
 * Must come last in a report, because the footer feeds and cuts the paper.
 */
function printEnd(builder: ReceiptBuilder, text: string, payload: PrintPayload): void {
  builder.drawLine();
  builder.alignCenter();
  builder.println(text);
  builder.newLine();
  printReceiptFooter(builder, payload);
}

/** How the open session stands. */
export async function renderXReport(builder: ReceiptBuilder, payload: PrintPayload): Promise<void> {
  await printReceiptHeader(builder, payload);
  builder.alignCenter();
  // An empty title falls back to the standard one too, not just a missing one.
  printLarge(builder, [1, 1], () => builder.println(payload.title || "TICKET X"));
  builder.println("Rapport provisoire - sans cloture");
  builder.drawLine();
  builder.alignLeft();
  builder.println(`Ouverture: ${formatReportDateTime(payload.openedAt)}`);
  builder.println(`Genere le: ${formatReportDateTime(payload.reportedAt || payload.date)}`);
  builder.drawLine();
  printMainFigures(builder, "CA en cours:", payload);
  printSalesLines(builder, payload);
  printCashMovements(builder, payload);
  printEnd(builder, "La caisse reste ouverte.", payload);
}

function printClosing(builder: ReceiptBuilder, payload: PrintPayload): void {
  // Falls back in steps: a missing closing time takes the report time, and a missing report time
  // takes the document's date.
  const reportedAt = payload.reportedAt || payload.date;
  builder.println(`Ouverture: ${formatReportDateTime(payload.openedAt)}`);
  builder.println(`Cloture: ${formatReportDateTime(payload.closedAt || reportedAt)}`);
  builder.println(`Genere le: ${formatReportDateTime(reportedAt)}`);
  // Each label brings its own separator. `shortId` turns a missing id or hash into an empty text
  // and cuts the others to 12 characters, so the loop below can drop lines without a value by one
  // test.
  const marks = [
    ["Niveau Z: ", payload.zLevel],
    ["Periode: ", payload.periodKey],
    ["Cloture ID: ", shortId(payload.closureId)],
    ["Hash fiscal: ", shortId(payload.fiscalHash)],
    ["Hash precedent: ", shortId(payload.previousClosureHash)],
  ];

  for (const [label, text] of marks) if (text) builder.println(`${label}${text}`);
}

function printGrandTotal(builder: ReceiptBuilder, payload: PrintPayload): void {
  // Only a missing total skips the section; a cumulative revenue of 0 still prints it whole.
  if (payload.grandTotalRevenue === undefined || payload.grandTotalRevenue === null) return;

  printSection(builder, "GRAND TOTAL CUMULATIF");
  printRow(builder, "CA total:", euros(payload.grandTotalRevenue));
  printRow(builder, "Especes total:", euros(payload.grandTotalCash));
  printRow(builder, "Carte total:", euros(payload.grandTotalCard));
  printRow(builder, "Commandes total:", String(payload.grandTotalOrders ?? 0));
  // Refunds appear only above zero, and as a plain amount without a minus.
  if (payload.grandTotalRefunds && payload.grandTotalRefunds > 0)
    printRow(builder, "Remboursements:", euros(payload.grandTotalRefunds));
}

/** What a closing froze. */
export async function renderZReport(builder: ReceiptBuilder, payload: PrintPayload, now = new Date()): Promise<void> {
  const { cashDifference } = payload;
  await printReceiptHeader(builder, payload);
  builder.alignCenter();
  printLarge(builder, [1, 1], () => builder.println(payload.title || "TICKET Z"));
  builder.println("Rapport definitif - cloture");

  if (payload.isDuplicate) {
    printBold(builder, "*** DUPLICATA ***");
    // The moment of this reprint, not a time from the payload, so it is first put on the
    // restaurant's clock.
    builder.println(`Reimprime le ${formatReportDateTime(onRestaurantClock(now, payload.timeZone))}`);
  }

  builder.drawLine();
  builder.alignLeft();
  printClosing(builder, payload);
  builder.drawLine();
  printMainFigures(builder, "CA session:", payload);
  printKnownAmounts(builder, [
    ["Fond ouverture:", payload.openingFloat],
    ["Fond fermeture:", payload.closingFloat],
  ]);

  if (cashDifference !== undefined && cashDifference !== null) {
    builder.drawLine();
    builder.bold(true);
    // Only the plus has to be added, since a negative number brings its own minus: 3.5 prints
    // +3.50 €, -3.5 prints -3.50 € and an exact count +0.00 €.
    printRow(builder, "Ecart caisse:", `${cashDifference >= 0 ? "+" : ""}${euros(cashDifference)}`);
    builder.bold(false);
  }

  printSalesLines(builder, payload);
  printCashMovements(builder, payload);
  printGrandTotal(builder, payload);
  printEnd(builder, "La session est cloturee.", payload);
}
