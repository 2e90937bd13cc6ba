/*
 * Turns revenue figures that the caller has already gathered into growth, totals, the peak hour
 * and an order of hours. The functions share no state and leave their arguments unchanged, and
 * empty input gives zeros or an empty list.
 */
import { round2 } from "@/core/lib/money";

export interface HourlyRow {
  hour: number;
  revenue: number;
  orders: number;
}

export interface DailyComparison {
  today: { revenue: number };
  yesterday: { revenue: number };
}

/** The growth of today's revenue over yesterday's, in whole percent. */
export function getGrowthVsYesterday(comparison: DailyComparison | null | undefined): number {
  if (!comparison) return 0;

  const today = comparison.today.revenue;
  const yesterday = comparison.yesterday.revenue;
  // 150 after 200 gives -25. Without revenue yesterday there is nothing to divide by, so a day
  // with sales counts as 100.
  if (yesterday > 0) return Math.round(((today - yesterday) / yesterday) * 100);
  return today > 0 ? 100 : 0;
}

export function getPaymentTotals(payments: Readonly<Record<string, { total: number; count: number }>>): {
  totalRevenue: number;
  totalOrders: number;
  avgTicket: number;
} {
  let totalRevenue = 0;
  let totalOrders = 0;

  for (const { total, count } of Object.values(payments)) {
    totalRevenue += total;
    totalOrders += count;
  }

  return { totalRevenue, totalOrders, avgTicket: totalOrders > 0 ? round2(totalRevenue / totalOrders) : 0 };
}

/** The earliest of the hours with the highest revenue. */
export const getPeakHour = (rows: readonly HourlyRow[]): HourlyRow =>
  rows.reduce<HourlyRow>((peak, row) => (row.revenue > peak.revenue ? row : peak), { hour: 0, revenue: 0, orders: 0 });

/** The hours in the order in which the business day lives them. */
export function sortHoursFromDayStart<Row extends { hour: number }>(rows: readonly Row[], dayStartMinutes = 0): Row[] {
  // 300 minutes give hour 5; a negative start counts as midnight, and 1440 wraps to 0.
  const first = Math.floor(Math.max(0, dayStartMinutes) / 60) % 24;
  // With a first hour of 5, hour 5 gets position 0 and hour 4 gets 23. Adding 24 keeps the
  // remainder from going negative.
  const position = (row: Row) => (row.hour - first + 24) % 24;
  return [...rows].sort((a, b) => position(a) - position(b));
}
