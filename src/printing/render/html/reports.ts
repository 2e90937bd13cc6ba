import type { ReportSalesFigures } from "@/core/cash/reports";
import { toNumber } from "@/core/lib/json";
import type { RestaurantInfo } from "@/core/session/user";
import { tr } from "@/i18n";
import { formatReportDateTime } from "../receiptTimes";
import { type ReportRecord, reportTimestamp, type ZReportOptions, zReportTitle } from "../reportPayloads";
import { buildSalesLines } from "../salesLines";
import { shortId } from "../templates/reports";
import {
  escapeHtml,
  htmlAmount,
  htmlLine,
  htmlRow,
  htmlTable,
  type ReceiptLayout,
  receiptHtmlFooter,
  receiptHtmlHeader,
  SEPARATOR,
} from "./htmlDocument";

const isNumeric = (value: unknown): boolean =>
  (typeof value === "number" || (typeof value === "string" && value.trim() !== "")) && Number.isFinite(Number(value));

const amountRow = (label: string, value: unknown): string => htmlRow(tr(label), htmlAmount(value));
const knownAmountRow = (label: string, value: unknown): string => (isNumeric(value) ? amountRow(label, value) : "");
const textRow = (label: string, text: unknown): string => htmlRow(tr(label), escapeHtml(text));

function mainFigures(revenueLabel: string, report: ReportRecord): string[] {
  return [
    amountRow(revenueLabel, report.totalRevenue),
    amountRow("Especes", report.totalCash),
    amountRow("Carte / TPE", report.totalCard),
    textRow("Commandes", report.totalOrders ?? 0),
    knownAmountRow("Pourboires", report.totalTips),
    knownAmountRow("Entrees caisse", report.totalMovementsIn),
    knownAmountRow("Sorties caisse", report.totalMovementsOut),
    knownAmountRow("Especes attendues", report.expectedCash),
  ];
}

const heading = (title: string): string => SEPARATOR + htmlLine("heavy s11", tr(title));

function salesSection(sales: ReportSalesFigures | null | undefined): string {
  return sales
    ? heading("VENTES") +
        htmlTable(
          ...buildSalesLines(sales).map(({ label, suffix = "", amount, emphasis }) =>
            htmlRow(`${tr(label)} ${suffix}`.trim(), htmlAmount(amount), emphasis ? "strong" : ""),
          ),
        )
    : "";
}

export function xReportHtml(
  report: ReportRecord,
  restaurant: RestaurantInfo | null | undefined,
  layout: ReceiptLayout,
  now = new Date(),
): string {
  return [
    receiptHtmlHeader(restaurant, layout),
    htmlLine("heavy s18", tr("TICKET X")),
    htmlLine("s11 muted", tr("Rapport provisoire - sans cloture")),
    SEPARATOR,
    htmlTable(
      textRow("Ouverture", formatReportDateTime(report.openedAt)),
      textRow("Genere le", formatReportDateTime(reportTimestamp(report, now))),
    ),
    SEPARATOR,
    htmlTable(...mainFigures("CA en cours", report)),
    salesSection(report.sales),
    SEPARATOR,
    htmlLine("s10 muted", tr("La caisse reste ouverte. Ce ticket ne cloture pas la session.")),
    receiptHtmlFooter(layout),
  ].join("");
}

function cashDifferenceLine(difference: unknown): string {
  if (!isNumeric(difference)) return "";

  const signed = `${Number(difference) >= 0 ? "+" : ""}${htmlAmount(difference)}`;
  return SEPARATOR + htmlLine("heavy framed", tr("Ecart caisse : {{p0}}", { p0: signed }));
}

function grandTotalSection(grandTotal: ZReportOptions["grandTotal"]): string {
  if (!grandTotal) return "";
  const { totalRevenue, totalCash, totalCard, totalOrders, totalRefunds } = grandTotal;

  return (
    heading("GRAND TOTAL CUMULATIF") +
    htmlTable(
      amountRow("CA total", totalRevenue),
      amountRow("Especes total", totalCash),
      amountRow("Carte total", totalCard),
      isNumeric(totalOrders) ? textRow("Commandes total", totalOrders) : "",
      toNumber(totalRefunds) > 0 ? amountRow("Remboursements", totalRefunds) : "",
    )
  );
}

export function zReportHtml(
  report: ReportRecord,
  restaurant: RestaurantInfo | null | undefined,
  layout: ReceiptLayout,
  { grandTotal, isDuplicate, now = new Date() }: ZReportOptions = {},
): string {
  const reportedAt = reportTimestamp(report, now);
  const fiscalHash = shortId(typeof report.fiscalHash === "string" ? report.fiscalHash : "");

  return [
    receiptHtmlHeader(restaurant, layout),
    htmlLine("heavy s18", escapeHtml(zReportTitle(report.zNumber, tr("TICKET Z")))),
    htmlLine("", tr("Rapport definitif - cloture de caisse")),
    isDuplicate
      ? htmlLine("bold s14", tr("*** DUPLICATA ***")) +
        htmlLine("", tr("Reimprime le {{p0}}", { p0: formatReportDateTime(now) }))
      : "",
    SEPARATOR,
    htmlTable(
      report.zLevel ? textRow("Niveau Z", report.zLevel) : "",
      textRow("Ouverture", formatReportDateTime(report.openedAt)),
      textRow("Cloture", formatReportDateTime(report.closedAt || reportedAt)),
      textRow("Genere le", formatReportDateTime(reportedAt)),
      fiscalHash ? textRow("Hash fiscal", fiscalHash) : "",
    ),
    SEPARATOR,
    htmlTable(
      ...mainFigures("CA session", report),
      knownAmountRow("Fond ouverture", report.openingFloat),
      knownAmountRow("Fond fermeture", report.closingFloat),
    ),
    salesSection(report.sales),
    cashDifferenceLine(report.cashDifference),
    grandTotalSection(grandTotal),
    SEPARATOR,
    htmlLine("s10 muted", tr("La session de caisse est cloturee.")),
    receiptHtmlFooter(layout),
  ].join("");
}
