import { clampFeedLines } from "@/settings/receipts/layouts";
import type { ReceiptBuilder } from "../../model/receiptBuilder";
import { formatReceiptDate, formatReceiptTime } from "../receiptTimes";
import { feedAndCut, printLarge } from "./shared";

/**
 * Shows on paper whether accents, the euro sign and the width are right: written to the printer without any rewriting.
 */
export function renderTestPage(encoder: ReceiptBuilder, line?: string, feedLines?: number, now = new Date()): void {
  encoder.alignCenter();
  printLarge(encoder, [1, 1], () => encoder.println("=== TEST IMPRESSION ==="));
  encoder.newLine();

  if (line) {
    encoder.println(line);
    encoder.newLine();
  }

  encoder.println(`Date: ${formatReceiptDate(now)}`);
  encoder.println(`Heure: ${formatReceiptTime(now)}:${String(now.getSeconds()).padStart(2, "0")}`);
  encoder.newLine();
  encoder.drawLine();
  encoder.alignLeft();
  encoder.println("Caractères spéciaux:");
  encoder.println("  accents: é è à ù ç");
  encoder.println("  euro: €");
  encoder.newLine();
  encoder.println("Alignements:");
  encoder.tableCustom([
    { text: "Gauche", align: "LEFT", width: 0.5 },
    { text: "Droite", align: "RIGHT", width: 0.5 },
  ]);
  encoder.drawLine();
  encoder.alignCenter();
  printLarge(encoder, [2, 2], () => encoder.println("OK"));
  encoder.newLine();
  encoder.println("Imprimante configuree !");
  feedAndCut(encoder, clampFeedLines(feedLines));
}
