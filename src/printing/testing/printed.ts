import type { PrintPayload } from "../model/printPayload";
import { createReceiptBuilder } from "../render/createReceiptBuilder";
import { EscPosEncoder, type LogoDecoder } from "../render/escpos/EscPosEncoder";
import { readableReceipt } from "../render/readable";
import { effectiveReceiptCustomization, paperColumns, resolveReceiptFormat } from "../render/receiptFormat";
import { renderReceipt } from "../render/renderReceipt";

/** The bytes that a receipt printer gets for a payload. */
export async function printedBytes(payload: PrintPayload, decodeLogo?: LogoDecoder): Promise<Uint8Array> {
  const encoder = new EscPosEncoder(paperColumns(effectiveReceiptCustomization(payload).paperWidth), "PC858", decodeLogo);
  await renderReceipt(createReceiptBuilder(encoder, resolveReceiptFormat(payload)), payload);
  return encoder.bytes();
}

/** What stands on the paper. */
export const printedText = async (payload: PrintPayload): Promise<string> =>
  readableReceipt(await printedBytes(payload), paperColumns(effectiveReceiptCustomization(payload).paperWidth));
