import { randomUUID } from "node:crypto";
import type { FiscalClosing } from "@/core/cash/cashRecords";
import { round2 } from "@/core/lib/money";
import { twoDigits } from "@/core/lib/text";
import { shiftDateKey } from "@/core/time";
import { cashFigures } from "../cash/figures";
import { FIRST_TRADE } from "../kernel/clock";
import { ApiError } from "../kernel/errors";
import type { Store } from "../kernel/store";
import { soldAt } from "../model";
import type { Desk } from "../orders/rights/desk";
import { RestaurantClock } from "../stats/period";
import { sealClosing } from "./chain";
import { closingsOf, type FiscalClosingRecord, type Level } from "./closingRecords";
import { sealClosure, sealNumberOf } from "./journal";

/** How long a dead clock may run before somebody sets it. */
const UNDATED_MS = 31 * 86_400_000;

/** Whether the official closing of the month is made in which a moment lies. */
export function isMonthClosed(store: Store, restaurantId: string, moment: Date): boolean {
  const at = moment.toISOString();

  return closingsOf(store)
    .list(restaurantId, { state: "MONTH" })
    .some(({ from = "", to = "" }) => at >= from && at < to);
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

const clockOf = ({ store, restaurantId }: Desk) => new RestaurantClock(store, restaurantId);

/** The moments between which a day or a month lies. */
function boundsOf(clock: RestaurantClock, first: string, last: string): { from: string; to: string } {
  const { start, end } = clock.spanOf({ from: first, to: last });
  return { from: new Date(start).toISOString(), to: new Date(end).toISOString() };
}

/**
 * Closes a day with what is in no closing yet. While a clock runs ahead a day may be closed that has not begun: what is
 * sold on it later, like an offline sale that arrives later, gets a closing of its own, before the month is added up.
 */
function closeDay(desk: Desk, clock: RestaurantClock, day: string): void {
  const { store, restaurantId, kinds } = desk;
  const closedUpTo = Math.max(
    0,
    ...closingsOf(store)
      .list(restaurantId, { state: "DAY", from: day, to: `${day}~` })
      .map(({ id }) => sealNumberOf(store, restaurantId, "fiscal-closing", id)),
  );
  const bounds = boundsOf(clock, day, day);
  const legs = kinds.payments
    .list(restaurantId, bounds)
    .filter(({ id }) => closedUpTo === 0 || sealNumberOf(store, restaurantId, "payment", id) > closedUpTo);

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

const today = (desk: Desk): string => clockOf(desk).dateOf(desk.now.getTime());

function closeDays(desk: Desk, from: string, to: string): void {
  const clock = clockOf(desk);
  for (let day = from; day <= to; day = shiftDateKey(day, -1)) closeDay(desk, clock, day);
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

const monthKey = (year: number, month: number): string => `${String(year).padStart(4, "0")}-${twoDigits(month)}`;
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
  const clock = clockOf(desk);
  const to = new Date(FIRST_TRADE + UNDATED_MS).toISOString();
  const legs = kinds.payments.list(restaurantId, { to });
  if (legs.length === 0) return [];

  for (const day of new Set(legs.map((leg) => clock.dateOf(Date.parse(soldAt(leg)))))) closeDay(desk, clock, day);
  const declared = new Set(
    closingsOf(store)
      .list(restaurantId, { state: "MONTH" })
      .flatMap(({ sources = [] }) => sources),
  );

  return closingsOf(store)
    .list(restaurantId, { state: "DAY", to: to.slice(0, 10) })
    .filter(({ id }) => !declared.has(id));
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

  const [first, last] = [`${period}-01`, lastDayOf(year, month)];
  closeDays(desk, first, last);
  const days = [...closeUndated(desk), ...within(desk, "DAY", period)];
  if (days.length === 0) throw new ApiError(409, "NOTHING_TO_CLOSE", "Aucune vente à clôturer sur ce mois.");
  return close(desk, "MONTH", period, { ...boundsOf(clockOf(desk), first, last), ...addUp(days) });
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
  const clock = clockOf(desk);

  const isOpen = (month: number): boolean => {
    const key = monthKey(year, month);
    if (months.some((closing) => closing.period === key)) return false;
    const bounds = boundsOf(clock, `${key}-01`, lastDayOf(year, month));
    return desk.kinds.payments.list(desk.restaurantId, { ...bounds, limit: 1 }).length > 0;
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
