/*
 * Prints the slip for a partial payment: what was paid now, what was paid before and what remains.
 * All three amounts come from the payment receipt in the payload; without one the function returns
 * before it touches the builder, so no blank paper is cut. The remaining amount also chooses the
 * closing text, which keeps the text in line with the row above it.
 */
import { bareTableName } from "@/core/orders/texts/tableNote";
import type { PrintPayload } from "../../model/printPayload";
import type { ReceiptBuilder } from "../../model/receiptBuilder";
import { effectiveReceiptCustomization } from "../receiptFormat";
import { printDateLine } from "../receiptTimes";
import { euros, feedAndCut, paymentLabel, printBold, printLarge, printRow } from "./shared";

/** For a guest who paid a part of the table. */
export function renderPaymentSlip(builder: ReceiptBuilder, payload: PrintPayload): void {
  const { paymentReceipt: slip, restaurant } = payload;
  if (!slip) return;

  const { cutFeedLines, timeFormat } = effectiveReceiptCustomization(payload);
  builder.alignCenter();
  if (restaurant?.name) printBold(builder, restaurant.name);
  printBold(builder, "RECU DE PAIEMENT");
  builder.println("Paiement partiel - ce n'est pas un ticket de caisse");
  builder.drawLine();
  printDateLine(builder, payload.date, timeFormat);
  builder.alignCenter();
  printLarge(builder, [2, 1], () => builder.println(`Table ${bareTableName(slip.tableName)}`));
  builder.drawLine();
  builder.alignLeft();
  printRow(builder, `Paye (${paymentLabel(slip.method)}):`, euros(slip.amount));
  // Left out when nothing was paid before this payment.
  if (slip.paidBefore > 0) printRow(builder, "Deja paye avant:", euros(slip.paidBefore));
  builder.bold(true);
  printRow(builder, "Reste a payer:", euros(slip.remaining));
  builder.bold(false);
  builder.newLine();
  builder.alignCenter();

  // With 12.50 remaining the receipt is announced for later; at zero or below the table counts as
  // settled.
  if (slip.remaining > 0) {
    builder.println("Le ticket de caisse sera remis");
    builder.println("quand la table sera reglee.");
  } else {
    printBold(builder, "Table reglee");
    builder.println("Ticket de caisse sur demande.");
  }

  feedAndCut(builder, cutFeedLines);
}
