import type { GrandTotal, XReport, ZReport } from "@/core/cash/reports";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { authStore } from "@/core/session/authStore";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { xReportHtml, zReportHtml } from "../render/html/reports";
import { buildXReportPayload, buildZReportPayload, type ReportRecord } from "../render/reportPayloads";
import { sendPrintPayload, webPrint } from "./printBridge";
import { receiptPrinterPath } from "./printerPath";
import { requireSuccess } from "./printResult";
import { resolveZGrandTotal } from "./receiptPayload";

/** Prints the interim report of the open cash session. */
export async function printXReport(report: XReport | ReportRecord, path?: string): Promise<void> {
  const { receiptCustomization, printerCaisse } = getPrinterSettings();
  const { restaurantInfo } = authStore.getState();

  if (!supportsDirectPrinting()) {
    await webPrint(() => xReportHtml(report, restaurantInfo, receiptCustomization), receiptCustomization);
    return;
  }

  const payload = buildXReportPayload(
    report,
    receiptCustomization,
    restaurantInfo,
    receiptPrinterPath(path, printerCaisse),
  );

  requireSuccess(await sendPrintPayload(payload), "Erreur impression ticket X");
}

export interface PrintZReportOptions {
  /** The totals since the first day, for a report that does not carry its own. */
  grandTotal?: GrandTotal | null;
  isDuplicate?: boolean;
}

/** Prints the closing report of a session or of a longer period. */
export async function printZReport(
  report: ZReport | ReportRecord,
  path?: string,
  { grandTotal, isDuplicate }: PrintZReportOptions = {},
): Promise<void> {
  const { receiptCustomization, printerCaisse } = getPrinterSettings();
  const { restaurantInfo } = authStore.getState();
  const options = { grandTotal: resolveZGrandTotal(report as Pick<ZReport, "grandTotal">, grandTotal), isDuplicate };

  if (!supportsDirectPrinting()) {
    await webPrint(() => zReportHtml(report, restaurantInfo, receiptCustomization, options), receiptCustomization);
    return;
  }

  const payload = buildZReportPayload(
    report,
    receiptCustomization,
    restaurantInfo,
    receiptPrinterPath(path, printerCaisse),
    options,
  );

  requireSuccess(await sendPrintPayload(payload), "Erreur impression ticket Z");
}
