import type { PrintPayload } from "../model/printPayload";
import type { LogoDecoder } from "../render/escpos/EscPosEncoder";
import { readableReceipt } from "../render/readable";
import { receiptBytes } from "../render/receiptBytes";
import { effectiveReceiptCustomization, paperColumns } from "../render/receiptFormat";

/** The bytes that a receipt printer gets for a payload, on paper of the layout's width. */
export const printedBytes = (payload: PrintPayload, decodeLogo?: LogoDecoder): Promise<Uint8Array> =>
  receiptBytes(payload, effectiveReceiptCustomization(payload).paperWidth, decodeLogo);

/** What stands on the paper. */
export const printedText = async (payload: PrintPayload): Promise<string> =>
  readableReceipt(await printedBytes(payload), paperColumns(effectiveReceiptCustomization(payload).paperWidth));
