import type { PrintPayload } from "../model/printPayload";
import type { ReceiptBuilder } from "../model/receiptBuilder";
import { renderBill } from "./templates/bill";
import { renderDetailedReceipt, renderSummaryReceipt } from "./templates/customerReceipt";
import { renderKitchenTicket } from "./templates/kitchenTicket";
import { renderPaymentSlip } from "./templates/paymentSlip";
import { renderXReport, renderZReport } from "./templates/reports";

/** Writes the document that a payload describes. */
export async function renderReceipt(builder: ReceiptBuilder, payload: PrintPayload): Promise<void> {
  if (payload.isPaymentReceipt) return renderPaymentSlip(builder, payload);
  if (payload.isKitchenReceipt) return renderKitchenTicket(builder, payload);
  if (payload.isXReport) return renderXReport(builder, payload);
  if (payload.isZReport) return renderZReport(builder, payload);
  if (payload.isSimplified) return renderSummaryReceipt(builder, payload);
  if (payload.isBill) return renderBill(builder, payload);
  return renderDetailedReceipt(builder, payload);
}
