import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { formatLoyaltyResult } from "@/core/payments/loyaltyText";
import type { RestaurantInfo } from "@/core/session/user";
import { currencySymbol } from "@/i18n";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import { type ReceiptOrder, withTipApart } from "../model/orderAmounts";
import type { PrintPayload } from "../model/printPayload";
import { escapeHtml, htmlLine, receiptHtmlFooter, receiptHtmlHeader } from "../render/html/htmlDocument";
import { htmlPaymentLabel, TRAINING_MARK } from "../render/html/receiptHtml";
import { formatReceiptDate, formatReceiptTime } from "../render/receiptTimes";
import { plainAmount } from "../render/templates/shared";

function marksHtml({ isTraining, isOfflineProvisional }: Pick<PrintPayload, "isTraining" | "isOfflineProvisional">): string {
  if (isTraining) return TRAINING_MARK;
  return isOfflineProvisional ? htmlLine("bold", "TICKET PROVISOIRE - HORS LIGNE") + htmlLine("", "N° fiscal attribue a la transmission") : "";
}

/** The summary receipt for the browser's own print dialogue. */
export function summaryReceiptHtml(order: ReceiptOrder, restaurant: RestaurantInfo | null, layout: ReceiptCustomization, marks: Pick<PrintPayload, "isTraining" | "isOfflineProvisional">): string {
  const createdAt = new Date(order.createdAt);
  const { paymentMethod, fiscalNumber } = order;
  const hasFiscalNumber = layout.showFiscalNumber && fiscalNumber !== null && fiscalNumber !== undefined;
  return [
    marksHtml(marks),
    receiptHtmlHeader(restaurant, layout),
    htmlLine("", `${formatReceiptDate(createdAt)} ${formatReceiptTime(createdAt, layout.timeFormat)}`),
    htmlLine("bold s22 gap", `${plainAmount(withTipApart(order).totalAmount)} ${escapeHtml(currencySymbol())}`),
    htmlLine("", `N° ${escapeHtml(getDisplayOrderNumber(order))}`),
    htmlLine("bold", escapeHtml(formatLoyaltyResult(order.loyaltyBalance))),
    paymentMethod ? htmlLine("", `Paye par : ${escapeHtml(htmlPaymentLabel(paymentMethod))}`) : "",
    hasFiscalNumber ? htmlLine("s10 light", `N° fiscal : ${fiscalNumber}`) : "",
    receiptHtmlFooter(layout),
  ].join("");
}
