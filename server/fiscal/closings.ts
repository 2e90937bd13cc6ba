import { randomUUID } from "node:crypto";
import type { FiscalClosing } from "@/core/cash/cashRecords";
import type { ReportSalesFigures } from "@/core/cash/reports";
import { round2 } from "@/core/lib/money";
import { businessDateOf, businessDayBounds, shiftDateKey } from "@/core/time";
import { cashFigures } from "../cash/figures";
import { FIRST_TRADE } from "../kernel/clock";
import { ApiError } from "../kernel/errors";
import type { Store } from "../kernel/store";
import { type PaymentRecord, soldAt } from "../model";
import type { Desk } from "../orders/rights/desk";
import { businessSettings } from "../settings/business";
import { sealClosing } from "./chain";
import { sealClosure, sealNumberOf } from "./journal";

/** How long a dead clock may run before somebody sets it. */
const UNDATED_MS = 31 * 86_400_000;

type Level = "DAY" | "MONTH" | "YEAR";

/** What was sold in a business day, month or year, whatever the tills had closed by then. It never changes. */
export interface FiscalClosingRecord {
  id: string;
  level: Level;
  /** YYYY-MM-DD, YYYY-MM or YYYY. */
  period: string;
  /** Of a day: the moments between which it lay. The restaurant may begin its days at another hour since. */
  from?: string;
  to?: string;
  closedAt: string;
  totalTTC: number;
  totalHT: number;
  totalTVA: number;
  vat: ReportSalesFigures["vat"];
  totalRefunds: number;
  orderCount: number;
  /** The closings that it adds up. */
  sources?: string[];
  previousClosureHash?: string;
  fiscalHash: string;
}

const closingsOf = (store: Store) =>
  store.kind<FiscalClosingRecord>("fiscal-closing", {
    ref: (closing) => closing.period,
    state: (closing) => closing.level,
    at: (closing) => closing.period,
  });

/** Whether the official closing of the month is made in which a moment lies. */
export function isMonthClosed(store: Store, restaurantId: string, moment: Date): boolean {
  const { timeZone, dayStartMinutes } = businessSettings(store, restaurantId);

  return (
    closingsOf(store).findByRef(businessDateOf(moment, timeZone, dayStartMinutes).slice(0, 7), restaurantId) !==
    undefined
  );
}

type Totals = Pick<FiscalClosingRecord, "totalTTC" | "totalHT" | "totalTVA" | "vat" | "totalRefunds" | "orderCount">;

function close(
  desk: Desk,
  level: Level,
  period: string,
  totals: Totals & Pick<FiscalClosingRecord, "from" | "to" | "sources">,
): FiscalClosingRecord {
  const { store, restaurantId, now } = desk;
  const closing = sealClosing(store, restaurantId, {
    id: randomUUID(),
    level,
    period,
    closedAt: now.toISOString(),
    ...totals,
  });

  closingsOf(store).put(restaurantId, closing);
  sealClosure(store, restaurantId, "fiscal-closing", closing, `Clôture ${period}`);
  return closing;
}

function boundsOf({ store, restaurantId }: Desk, day: string): { from: string; to: string } {
  const { timeZone, dayStartMinutes } = businessSettings(store, restaurantId);
  const { start, end } = businessDayBounds(day, day, timeZone, dayStartMinutes);
  return { from: start.toISOString(), to: end.toISOString() };
}

/**
 * Closes a day with what is in no closing yet. While a clock runs ahead a day may be closed that has not begun: what is
 * sold on it later gets a closing of its own, before the month is added up. Where the days have begun at another hour
 * before, the closing of the day before or after may have a part of this one.
 */
function closeDay(desk: Desk, day: string): void {
  const { store, restaurantId, kinds } = desk;
  const known = closingsOf(store)
    .list(restaurantId, { state: "DAY", from: shiftDateKey(day, 1), to: `${shiftDateKey(day, -1)}~` })
    .map((closing) => ({ ...closing, lastNumber: sealNumberOf(store, restaurantId, "fiscal-closing", closing.id) }));

  const isOpen = (leg: PaymentRecord) => {
    const at = soldAt(leg);
    const closed = known.filter(({ from = "", to = "" }) => at >= from && at < to).map(({ lastNumber }) => lastNumber);
    return closed.length === 0 || sealNumberOf(store, restaurantId, "payment", leg.id) > Math.max(...closed);
  };

  const bounds = boundsOf(desk, day);
  const legs = kinds.payments.list(restaurantId, bounds).filter(isOpen);
  if (legs.length === 0) return;
  const { totalRevenue, totalRefunds, totalOrders, sales } = cashFigures({
    legs,
    movements: [],
    openingFloat: 0,
    orderOf: (id) => kinds.orders.find(restaurantId, id),
  });

  close(desk, "DAY", day, {
    ...bounds,
    totalTTC: totalRevenue,
    totalHT: sales.totalHT,
    totalTVA: sales.totalTVA,
    vat: sales.vat,
    totalRefunds,
    orderCount: totalOrders,
  });
}

const today = (desk: Desk): string => {
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);
  return businessDateOf(desk.now, timeZone, dayStartMinutes);
};

function closeDays(desk: Desk, from: string, to: string): void {
  for (let day = from; day <= to; day = shiftDateKey(day, -1)) closeDay(desk, day);
}

/**
 * A till that is closed every evening closes the days before it on the way, and adds what was sold on them offline and
 * has arrived since. Longer pauses are made up for by the month.
 */
const CAUGHT_UP_DAYS = 7;

export function closeFinishedDays(desk: Desk): void {
  closeDays(desk, shiftDateKey(today(desk), CAUGHT_UP_DAYS), shiftDateKey(today(desk), 1));
}

function addUp(parts: readonly FiscalClosingRecord[]): Totals & { sources: string[] } {
  const total = (amount: (part: FiscalClosingRecord) => number) =>
    round2(parts.reduce((sum, part) => sum + amount(part), 0));
  const rates = [...new Set(parts.flatMap((part) => part.vat.map(({ rate }) => rate)))].sort((a, b) => b - a);
  const ofRate = (rate: number, amount: "ht" | "tva") =>
    total((part) => part.vat.find((entry) => entry.rate === rate)?.[amount] ?? 0);

  return {
    totalTTC: total((part) => part.totalTTC),
    totalHT: total((part) => part.totalHT),
    totalTVA: total((part) => part.totalTVA),
    vat: rates.map((rate) => ({ rate, ht: ofRate(rate, "ht"), tva: ofRate(rate, "tva") })),
    totalRefunds: total((part) => part.totalRefunds),
    orderCount: total((part) => part.orderCount),
    sources: parts.map((part) => part.id),
  };
}

const monthKey = (year: number, month: number): string =>
  `${String(year).padStart(4, "0")}-${String(month).padStart(2, "0")}`;
const lastDayOf = (year: number, month: number): string =>
  shiftDateKey(`${month === 12 ? monthKey(year + 1, 1) : monthKey(year, month + 1)}-01`, 1);
const within = (desk: Desk, level: Level, period: string) =>
  closingsOf(desk.store).list(desk.restaurantId, { state: level, from: `${period}-`, to: `${period}-~` });

/**
 * Money that was booked under a dead clock, in days on which no till of this kind was open yet: the next month that is
 * closed has it, or no closing ever would.
 */
function closeUndated(desk: Desk): FiscalClosingRecord[] {
  const { store, restaurantId, kinds } = desk;
  const { timeZone, dayStartMinutes } = businessSettings(store, restaurantId);
  const to = new Date(FIRST_TRADE + UNDATED_MS).toISOString();
  const legs = kinds.payments.list(restaurantId, { to });
  if (legs.length === 0) return [];
  for (const day of new Set(legs.map((leg) => businessDateOf(new Date(soldAt(leg)), timeZone, dayStartMinutes))))
    closeDay(desk, day);
  const declared = new Set(
    closingsOf(store)
      .list(restaurantId, { state: "MONTH" })
      .flatMap(({ sources = [] }) => sources),
  );

  return closingsOf(store)
    .list(restaurantId, { state: "DAY", to: to.slice(0, 10) })
    .filter(({ id }) => !declared.has(id));
}

/**
 * The last night of the month before, where it belongs to that month only since the days begin later, and that month is
 * closed.
 */
function closeLastNight(desk: Desk, period: string): FiscalClosingRecord[] {
  const day = shiftDateKey(`${period}-01`, 1);
  const { sources } = closingsOf(desk.store).findByRef(day.slice(0, 7), desk.restaurantId)?.record ?? {};
  if (!sources) return [];
  closeDay(desk, day);
  return within(desk, "DAY", day.slice(0, 7)).filter(({ id }) => !sources.includes(id));
}

/** Closes a month that is over, with the days that were not closed yet. Once: a repeat gives the same closing. */
export function closeMonth(desk: Desk, year: number, month: number): FiscalClosingRecord {
  const period = monthKey(year, month);
  const known = closingsOf(desk.store).findByRef(period, desk.restaurantId);
  if (known) return known.record;
  if (period >= today(desk).slice(0, 7))
    throw new ApiError(
      409,
      "PERIOD_NOT_OVER",
      "Ce mois n'est pas terminé : il se clôture à partir du premier jour du mois suivant.",
    );
  closeDays(desk, `${period}-01`, lastDayOf(year, month));
  const days = [...closeUndated(desk), ...closeLastNight(desk, period), ...within(desk, "DAY", period)];
  if (days.length === 0) throw new ApiError(409, "NOTHING_TO_CLOSE", "Aucune vente à clôturer sur ce mois.");
  return close(desk, "MONTH", period, addUp(days));
}

/** Closes a year that is over, from the closings of its months. */
export function closeYear(desk: Desk, year: number): FiscalClosingRecord {
  const period = String(year).padStart(4, "0");
  const known = closingsOf(desk.store).findByRef(period, desk.restaurantId);
  if (known) return known.record;
  if (period >= today(desk).slice(0, 4))
    throw new ApiError(
      409,
      "PERIOD_NOT_OVER",
      "Cette année n'est pas terminée : elle se clôture à partir du 1er janvier suivant.",
    );
  const months = within(desk, "MONTH", period);
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);

  const isOpen = (month: number): boolean => {
    const key = monthKey(year, month);
    if (months.some((closing) => closing.period === key)) return false;
    const { start, end } = businessDayBounds(`${key}-01`, lastDayOf(year, month), timeZone, dayStartMinutes);

    return (
      desk.kinds.payments.list(desk.restaurantId, { from: start.toISOString(), to: end.toISOString(), limit: 1 })
        .length > 0
    );
  };

  if (Array.from({ length: 12 }, (_, index) => index + 1).some(isOpen))
    throw new ApiError(409, "MONTHS_OPEN", "Clôturez d'abord tous les mois de cette année.");
  if (months.length === 0) throw new ApiError(409, "NOTHING_TO_CLOSE", "Aucune vente à clôturer sur cette année.");
  return close(desk, "YEAR", period, addUp(months));
}

const MAX_LISTED = 400;

/** The closings of one level, the latest first, as the panel reads them. */
export function listFiscalClosings(store: Store, restaurantId: string, level: "DAY" | "MONTH"): FiscalClosing[] {
  return closingsOf(store)
    .list(restaurantId, { state: level, order: "newest", limit: MAX_LISTED })
    .map(({ id, period, totalTTC, orderCount, fiscalHash }) => {
      const [year, month] = period.split("-").map(Number);

      return {
        id,
        ...(level === "DAY" ? { date: period } : { year: year ?? 0, month: month ?? 0 }),
        totalTTC,
        orderCount,
        closingHash: fiscalHash,
      };
    });
}
