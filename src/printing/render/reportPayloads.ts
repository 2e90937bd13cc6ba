import { getTaxIdLabel } from "@/core/business/taxContext";
import type { GrandTotal, ReportSalesFigures } from "@/core/cash/reports";
import { definedOnly, toNumber } from "@/core/lib/json";
import type { RestaurantInfo } from "@/core/session/user";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import type { PrintPayload, PrintRestaurant } from "../model/printPayload";
import { buildSalesLines } from "./salesLines";

/** A missing value stays absent: its line is not printed. */
export const optionalNumber = (value: unknown): number | undefined =>
  value === undefined || value === null ? undefined : toNumber(value);

export const optionalText = (value: unknown): string | undefined =>
  typeof value === "string" ? value.trim() || undefined : undefined;

/** What a printed report reads of an X or Z report; amounts come as numbers, as texts or not at all. */
export interface ReportRecord {
  openedAt?: string;
  closedAt?: string | null;
  reportedAt?: string | null;
  generatedAt?: string;
  movements?: ReadonlyArray<{ type: string; amount?: unknown; reason: string; createdAt: string }>;
  sales?: ReportSalesFigures | null;
  zNumber?: number;
  [field: string]: unknown;
}

type GivenTime = string | null | undefined;

export const reportTimestamp = (
  { reportedAt, generatedAt, closedAt }: { reportedAt?: GivenTime; generatedAt?: GivenTime; closedAt?: GivenTime },
  now = new Date(),
): string => reportedAt || generatedAt || closedAt || now.toISOString();

export function reportSalesLines(sales: ReportSalesFigures | null | undefined): PrintPayload["salesLines"] {
  return sales
    ? buildSalesLines(sales).map(({ label, suffix, amount, emphasis }) => ({
        label: suffix ? `${label} ${suffix}` : label,
        amount,
        ...(emphasis ? { emphasis } : {}),
      }))
    : undefined;
}

export const printRestaurant = ({ name, address, phone, siret, tvaNumber }: RestaurantInfo): PrintRestaurant => ({
  name,
  address,
  phone,
  ...(siret ? { siret } : {}),
  ...(tvaNumber ? { tvaNumber } : {}),
  taxIdLabel: getTaxIdLabel(),
});

function commonFields(
  report: ReportRecord,
  layout: Partial<ReceiptCustomization>,
  restaurantInfo: RestaurantInfo | null | undefined,
  printerPath: string | undefined,
  now: Date,
): Omit<PrintPayload, "orderNumber"> {
  const reportedAt = reportTimestamp(report, now);
  const totalRevenue = toNumber(report.totalRevenue);

  return {
    items: [],
    total: totalRevenue,
    date: reportedAt,
    openedAt: report.openedAt,
    reportedAt,
    totalRevenue,
    totalCash: toNumber(report.totalCash),
    totalCard: toNumber(report.totalCard),
    totalOrders: toNumber(report.totalOrders),
    totalTips: optionalNumber(report.totalTips),
    totalMovementsIn: optionalNumber(report.totalMovementsIn),
    totalMovementsOut: optionalNumber(report.totalMovementsOut),
    expectedCash: optionalNumber(report.expectedCash),
    cashMovements: report.movements?.map(({ type, amount, reason, createdAt }) => ({
      type,
      amount: toNumber(amount),
      reason,
      createdAt,
    })),
    salesLines: reportSalesLines(report.sales),
    receiptCustomization: layout,
    printerPath,
    restaurant: restaurantInfo ? printRestaurant(restaurantInfo) : undefined,
  };
}

export function buildXReportPayload(
  report: ReportRecord,
  layout: Partial<ReceiptCustomization>,
  restaurantInfo?: RestaurantInfo | null,
  printerPath?: string,
  now = new Date(),
): PrintPayload {
  // A field without a value would print as an empty line on the shell's side.
  return definedOnly<PrintPayload>({
    ...commonFields(report, layout, restaurantInfo, printerPath, now),
    orderNumber: "TICKET X",
    title: "TICKET X",
    isXReport: true,
    reportType: "X",
  });
}

export interface ZReportOptions {
  /** Only where French fiscal law asks for it. */
  grandTotal?: Omit<GrandTotal, "lastUpdatedAt"> | null;
  isDuplicate?: boolean;
  now?: Date;
}

export const zReportTitle = (zNumber: unknown, name = "TICKET Z"): string =>
  zNumber ? `${name} #${String(zNumber)}` : name;

export function buildZReportPayload(
  report: ReportRecord,
  layout: Partial<ReceiptCustomization>,
  restaurantInfo?: RestaurantInfo | null,
  printerPath?: string,
  { grandTotal, isDuplicate, now = new Date() }: ZReportOptions = {},
): PrintPayload {
  const title = zReportTitle(report.zNumber);

  return definedOnly<PrintPayload>({
    ...commonFields(report, layout, restaurantInfo, printerPath, now),
    orderNumber: title,
    title,
    isZReport: true,
    reportType: "Z",
    closureId: optionalText(report.closureId),
    zLevel: optionalText(report.zLevel),
    periodKey: optionalText(report.periodKey),
    previousClosureHash: optionalText(report.previousClosureHash),
    fiscalHash: optionalText(report.fiscalHash),
    zNumber: report.zNumber ?? undefined,
    isDuplicate: isDuplicate || undefined,
    closedAt: report.closedAt || reportTimestamp(report, now),
    openingFloat: optionalNumber(report.openingFloat),
    closingFloat: optionalNumber(report.closingFloat),
    cashDifference: optionalNumber(report.cashDifference),
    grandTotalRevenue: optionalNumber(grandTotal?.totalRevenue),
    grandTotalCash: optionalNumber(grandTotal?.totalCash),
    grandTotalCard: optionalNumber(grandTotal?.totalCard),
    grandTotalOrders: optionalNumber(grandTotal?.totalOrders),
    grandTotalRefunds: optionalNumber(grandTotal?.totalRefunds),
  });
}
