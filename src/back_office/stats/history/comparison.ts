/*
 * Holds the calculations behind the history page, free of state and of requests. Days from both
 * tills are merged into one series, averaged by weekday or summed by month, and products and staff
 * are matched by name. Averages are per day with takings, and null marks a side without a figure
 * where zero would be read as an amount. Dates are handled as text with the year first, so sorting
 * and comparing them as strings follows the calendar.
 */
import { round2 } from "@/core/lib/money";
import { shiftDateKey } from "@/core/time";
import type { LegacyProduct, LegacyReport } from "../data/legacyReport";
import type { RevenueDayRow } from "../data/statsService";

/**
 * A positive count has to lead to a later day here: mergeDaySeries steps by 1 and ends because the
 * date passes the last one.
 */
export const shiftDate = (date: string, days: number): string => shiftDateKey(date, -days);

/** The takings of a day on the former till and on this one. */
export interface DaySeriesPoint {
  date: string;
  legacy: number | null;
  varno: number | null;
}

export interface WeekdayAverageRow {
  /** 0 is Monday. */
  weekday: number;
  days: number;
  average: number;
}

export interface MonthTotalsRow {
  month: string;
  days: number;
  revenue: number;
  orders: number;
}

export interface NamedRevenue {
  name: string;
  revenue: number;
}

export interface NameComparisonRow {
  name: string;
  legacyPerDay: number | null;
  varnoPerDay: number | null;
  evolution: number | null;
}

export interface LegacyCategoryGroup {
  name: string;
  revenue: number;
  quantity: number;
  products: LegacyProduct[];
}

const NAME_COMPARISON_LIMIT = 15;

/**
 * Drops days up to the first with takings and keeps later empty ones: revenues of 0, 0, 5, 0 leave
 * 5, 0. Without takings at all the result is empty.
 */
export function trimLeadingEmptyDays<Row extends { revenue: number }>(rows: readonly Row[]): readonly Row[] {
  const first = rows.findIndex(({ revenue }) => revenue > 0);
  return first < 0 ? [] : rows.slice(first);
}

export function mergeDaySeries(
  legacyDays: readonly RevenueDayRow[],
  ownDays: readonly RevenueDayRow[],
): DaySeriesPoint[] {
  // If two imports hold the same date, the later entry replaces the earlier one; the amounts are
  // not added.
  const legacy = new Map(legacyDays.map(({ date, revenue }) => [date, revenue]));
  const own = new Map(ownDays.map(({ date, revenue }) => [date, revenue]));
  const dates = [...legacy.keys(), ...own.keys()].sort();
  const series: DaySeriesPoint[] = [];
  const last = dates.at(-1) ?? "";
  // Walks through the calendar and not through the known dates, so gaps become points. Days on the
  // 1st and the 3rd give three points, the 2nd with null on both sides. Without dates the loop
  // does not run.
  for (let date = dates[0]; date && date <= last; date = shiftDate(date, 1))
    series.push({ date, legacy: legacy.get(date) ?? null, varno: own.get(date) ?? null });
  return series;
}

export function weekdayAverages(days: readonly RevenueDayRow[]): WeekdayAverageRow[] {
  // Gives seven rows even for weekdays without takings, whose average is 0. Noon in UTC keeps the
  // day independent of the local time zone. getUTCDay starts on Sunday, so Sunday gives (0 + 6) %
  // 7 = 6 and Monday (1 + 6) % 7 = 0.
  return Array.from({ length: 7 }, (_, weekday) => {
    const own = days.filter(
      ({ date, revenue }) => revenue > 0 && (new Date(`${date}T12:00:00Z`).getUTCDay() + 6) % 7 === weekday,
    );
    const sum = own.reduce((total, { revenue }) => total + revenue, 0);
    return { weekday, days: own.length, average: own.length > 0 ? round2(sum / own.length) : 0 };
  });
}

export function monthTotals(days: readonly RevenueDayRow[]): MonthTotalsRow[] {
  // The first seven characters are the year and month: "2024-03-15" gives "2024-03". Months keep
  // the order in which they first occur.
  const months = [...new Set(days.map(({ date }) => date.slice(0, 7)))];

  return months.map((month) => {
    const own = days.filter(({ date }) => date.startsWith(month));

    return {
      month,
      days: own.filter(({ revenue }) => revenue > 0).length,
      revenue: round2(own.reduce((sum, { revenue }) => sum + revenue, 0)),
      orders: own.reduce((sum, { orders = 0 }) => sum + orders, 0),
    };
  });
}

const normalizeItemName = (name: string) => name.trim().toLocaleLowerCase();

/**
 * Case and outer spaces do not count, so "Pizza " and "pizza" are added up. The first spelling met
 * is the one shown.
 */
export function groupByName(items: readonly NamedRevenue[]): ReadonlyMap<string, NamedRevenue> {
  const groups = new Map<string, NamedRevenue>();

  for (const { name, revenue } of items) {
    const key = normalizeItemName(name);
    const known = groups.get(key);
    groups.set(key, { name: known?.name ?? name.trim(), revenue: (known?.revenue ?? 0) + revenue });
  }

  return groups;
}

/** The takings of an open day, name by name: a dish that was renamed stands in two rows. */
export function compareByName(
  legacyItems: readonly NamedRevenue[],
  legacyDayCount: number,
  ownItems: readonly NamedRevenue[],
  ownDayCount: number,
  limit = NAME_COMPARISON_LIMIT,
): NameComparisonRow[] {
  const legacy = groupByName(legacyItems);
  const own = groupByName(ownItems);
  // A name missing on one side, or a side without open days, gives null and not 0.
  const perDay = (group: NamedRevenue | undefined, days: number) =>
    group && days > 0 ? round2(group.revenue / days) : null;

  return [...new Set([...legacy.keys(), ...own.keys()])]
    .map((key) => {
      const legacyPerDay = perDay(legacy.get(key), legacyDayCount);
      const varnoPerDay = perDay(own.get(key), ownDayCount);
      // From 200 to 250 a day is 25 percent. An imported average of 0 gives null, as it cannot be
      // divided by.
      const evolution =
        legacyPerDay && varnoPerDay !== null ? Math.round(((varnoPerDay - legacyPerDay) / legacyPerDay) * 100) : null;

      return { name: (legacy.get(key) ?? own.get(key))?.name ?? key, legacyPerDay, varnoPerDay, evolution };
    })
    .filter(({ legacyPerDay, varnoPerDay }) => (legacyPerDay ?? 0) > 0 || (varnoPerDay ?? 0) > 0)
    .sort((a, b) => (b.legacyPerDay ?? 0) + (b.varnoPerDay ?? 0) - (a.legacyPerDay ?? 0) - (a.varnoPerDay ?? 0))
    .slice(0, limit);
}

export function groupLegacyProducts(products: readonly LegacyProduct[]): LegacyCategoryGroup[] {
  const groups = new Map<string, LegacyCategoryGroup>();

  for (const product of products) {
    // The finer level wins, and products with neither share the dash group.
    const name = product.subcategory || product.category || "—";
    const known = groups.get(name) ?? { name, revenue: 0, quantity: 0, products: [] };
    groups.set(name, {
      name,
      revenue: known.revenue + product.revenue,
      quantity: known.quantity + product.quantity,
      products: [...known.products, product],
    });
  }

  // Revenue is rounded once, after adding up, so rounding errors do not pile up. Sorting in place
  // is harmless to the report, since the product lists were built above.
  return [...groups.values()]
    .map((group) => ({
      ...group,
      revenue: round2(group.revenue),
      products: group.products.sort((a, b) => b.revenue - a.revenue),
    }))
    .sort((a, b) => b.revenue - a.revenue);
}

export const legacyAverageTicket = ({ revenue, ordersCount }: Pick<LegacyReport, "revenue" | "ordersCount">): number =>
  ordersCount > 0 ? round2(revenue / ordersCount) : 0;
