import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import type { Order } from "@/core/orders/order";
import { balanceOf } from "@/core/orders/owedFor";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { authStore } from "@/core/session/authStore";
import { trainingModeStore } from "@/core/training/trainingMode";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { tableLabel } from "@/tables/tableName";
import { type ReceiptOrder, withTipApart } from "../model/orderAmounts";
import type { PrintPayload } from "../model/printPayload";
import { resolveReceiptTip } from "../model/receiptTip";
import { receiptHtmlBody, summaryReceiptHtml } from "../render/html/customerReceipt";
import { notePaper } from "./openPapers";
import { inPaperLanguage, sendPaper, webPrint } from "./printBridge";
import { receiptPrinterPath } from "./printerPath";
import { requireSuccess } from "./printResult";
import {
  buildReceiptPayload,
  loyaltyBalanceField,
  paymentFields,
  receiptMarks,
  restaurantField,
  tableFields,
} from "./receiptPayload";

/** Through the browser, or on a printer as a detailed or a summary receipt. */
export type ReceiptPrintKind = "WEB" | "DETAILED" | "SIMPLIFIED";

/** Has the server note that a receipt was handed out. The receipt is out by then: nothing here may fail it. */
export async function recordReceiptPrint(
  order: Pick<Order, "id">,
  kind: ReceiptPrintKind,
  printerPath?: string,
): Promise<void> {
  try {
    await getClient().post(`/api/admin/orders/${encodeURIComponent(order.id)}/receipt-print`, {
      kind,
      printerPath: printerPath ?? null,
    });
  } catch (error) {
    reportError("printer:recordReceiptPrint", error);
  }
}

export interface PrintReceiptOptions {
  /** Off for a copy that is no receipt of its own. */
  recordPrint?: boolean;
  /** Paid items at a table that stays open. */
  nonFiscalPaymentSlip?: boolean;
}

/** What was added to a paid order, and is still to be paid: its paper must not say otherwise. */
function withLeftToPay(order: ReceiptOrder): ReceiptOrder {
  const leftToPay = balanceOf(order);
  return leftToPay > 0 ? { ...order, leftToPay } : order;
}

const paperLabel = (order: ReceiptOrder): string =>
  order.table ? tableLabel(order.table.name) : getDisplayOrderNumber(order);

/** Prints the detailed receipt of an order. Fails with the reason when nothing came out. */
export async function printReceipt(
  printed: ReceiptOrder,
  path?: string | null,
  isDuplicate = false,
  { recordPrint = true, nonFiscalPaymentSlip }: PrintReceiptOptions = {},
): Promise<void> {
  const order = withLeftToPay(printed);
  const { receiptCustomization, printerCaisse } = getPrinterSettings();
  const { restaurantInfo } = authStore.getState();
  const { isTraining } = trainingModeStore.getState();
  const tip = resolveReceiptTip(order, false);
  const note = () =>
    notePaper({
      id: `detailed ${order.id} ${isDuplicate} ${path ?? ""}`,
      kind: "detailed",
      label: paperLabel(order),
      args: [order, path ?? null, isDuplicate, { recordPrint, nonFiscalPaymentSlip }],
    });

  if (!supportsDirectPrinting()) {
    const paper = note();
    await webPrint(
      () =>
        receiptHtmlBody({ ...order, tip }, restaurantInfo, receiptCustomization, {
          isDuplicate,
          isTraining,
          nonFiscalPaymentSlip,
          fallbackToCartTip: false,
        }),
      receiptCustomization,
      () => paper.end(true),
    );
    if (recordPrint) void recordReceiptPrint(order, "WEB");
    return;
  }

  const printerPath = receiptPrinterPath(path ?? undefined, printerCaisse);
  const payload = inPaperLanguage(receiptCustomization, () =>
    buildReceiptPayload(order, {
      receiptCustomization,
      restaurantInfo,
      tip,
      isDuplicate,
      isTraining,
      nonFiscalPaymentSlip,
    }),
  );

  requireSuccess(await sendPaper({ ...payload, printerPath }, note()), "Erreur impression");
  if (recordPrint) await recordReceiptPrint(order, "DETAILED", printerPath);
}

/** Prints the total and the payment of an order without its articles. */
export async function printSimplifiedReceipt(printed: ReceiptOrder, path?: string | null): Promise<void> {
  const order = withLeftToPay(printed);
  const { receiptCustomization, printerCaisse } = getPrinterSettings();
  const { restaurantInfo } = authStore.getState();
  const marks = receiptMarks(order, trainingModeStore.getState().isTraining);
  const note = () =>
    notePaper({
      id: `simplified ${order.id} ${path ?? ""}`,
      kind: "simplified",
      label: paperLabel(order),
      args: [order, path ?? null],
    });

  if (!supportsDirectPrinting()) {
    const paper = note();
    await webPrint(
      () => summaryReceiptHtml(order, restaurantInfo, receiptCustomization, marks),
      receiptCustomization,
      () => paper.end(true),
    );
    void recordReceiptPrint(order, "WEB");
    return;
  }

  const printerPath = receiptPrinterPath(path ?? undefined, printerCaisse);
  const tip = resolveReceiptTip(order, false);
  const payload: PrintPayload = {
    orderNumber: getDisplayOrderNumber(order),
    ...tableFields(order),
    items: [],
    total: withTipApart(order).totalAmount,
    // The payments hold it: without it they would come to more than the total.
    ...(tip > 0 ? { tip } : {}),
    date: order.createdAt,
    ...paymentFields(order),
    isSimplified: true,
    itemCount: order.items.length,
    ...inPaperLanguage(receiptCustomization, () => loyaltyBalanceField(order)),
    ...marks,
    receiptCustomization,
    ...restaurantField(restaurantInfo),
    printerPath,
  };

  requireSuccess(await sendPaper(payload, note()), "Erreur impression ticket simplifie");
  await recordReceiptPrint(order, "SIMPLIFIED", printerPath);
}
