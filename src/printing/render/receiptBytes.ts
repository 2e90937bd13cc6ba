import type { PrintPayload } from "../model/printPayload";
import { createReceiptBuilder } from "./createReceiptBuilder";
import { decodeLogoImage } from "./escpos/decodeLogoImage";
import { EscPosEncoder, type LogoDecoder } from "./escpos/EscPosEncoder";
import { paperColumns, resolveReceiptFormat } from "./receiptFormat";
import { renderReceipt } from "./renderReceipt";
import { renderTestPage } from "./templates/testPage";

/** What a printer gets for a payload. */
export async function receiptBytes(
  payload: PrintPayload,
  paperWidth: string,
  decodeLogo: LogoDecoder = decodeLogoImage,
): Promise<Uint8Array> {
  const encoder = new EscPosEncoder(paperColumns(paperWidth), undefined, decodeLogo);
  await renderReceipt(createReceiptBuilder(encoder, resolveReceiptFormat(payload)), payload);
  return encoder.bytes();
}

export function testPageBytes(paperWidth: string, line?: string, feedLines?: number): Uint8Array {
  const encoder = new EscPosEncoder(paperColumns(paperWidth));
  renderTestPage(encoder, line, feedLines);
  return encoder.bytes();
}
