import { randomUUID } from "node:crypto";
import type { ZLevel } from "@/core/cash/reports";
import { round2 } from "@/core/lib/money";
import { businessDateOf, businessDayBounds, shiftDateKey, utcToDayKey, wallClockOf } from "@/core/time";
import { sealClosing } from "../fiscal/chain";
import { sealClosure } from "../fiscal/journal";
import { ApiError } from "../kernel/errors";
import type { Desk } from "../orders/rights/desk";
import { businessSettings } from "../settings/business";
import { RestaurantClock } from "../stats/period";
import { addFigures } from "./figures";
import { cashKinds, type ClosureReport } from "./records";

const LONGEST_DAYS: Record<ZLevel, number> = { SESSION: 0, DAILY: 1, MONTHLY: 31, QUARTERLY: 92, YEARLY: 366 };

export interface Period {
  level: ZLevel;
  from: string;
  to: string;
}

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

/** The middle of a period, or of its first day when it is longer than its level. */
const middleOf = ({ level, from, to }: Period): Date =>
  new Date(Date.parse(from) + Math.min(Date.parse(to) - Date.parse(from), LONGEST_DAYS[level] * DAY_MS) / 2);

/** The day, month, quarter or year in which a period lies. */
function periodKey(desk: Desk, period: Period): string {
  const day = businessDateOf(middleOf(period), businessSettings(desk.store, desk.restaurantId).timeZone);
  const [year = "", month = ""] = day.split("-");
  if (period.level === "MONTHLY") return `${year}-${month}`;
  if (period.level === "QUARTERLY") return `${year}-T${Math.ceil(Number(month) / 3)}`;
  return period.level === "YEARLY" ? year : day;
}

/** The first and the last month of a quarter ("T2"), of a month ("05") or of a whole year. */
function monthsOf(part: string | undefined): readonly [number, number] {
  if (!part) return [1, 12];
  if (!part.startsWith("T")) return [Number(part), Number(part)];
  const last = Number(part.slice(1)) * 3;
  return [last - 2, last];
}

/** The first and the last day of what a key names. */
function daysOf(key: string): { first: string; last: string } {
  const [year = "", part] = key.split("-");
  if (key.length === 10) return { first: key, last: key };

  const [from, to] = monthsOf(part);
  const start = (month: number) => utcToDayKey(Date.UTC(Number(year), month - 1, 1));
  return { first: start(from), last: shiftDateKey(start(to + 1), 1) };
}

/**
 * The business days of a period that is one day, month, quarter or year from end to end. Each of them is closed once,
 * so that one frozen over a part of itself would leave the rest out for good.
 */
function wholeDays(desk: Desk, period: Period): { start: Date; end: Date } | undefined {
  const { timeZone } = businessSettings(desk.store, desk.restaurantId);
  const { first, last } = daysOf(periodKey(desk, period));
  const { start, end } = businessDayBounds(first, last, timeZone);
  const length = end.getTime() - start.getTime();
  // A till's clock may be some hours off the restaurant's.
  const isNear = (moment: string, bound: Date) =>
    Math.abs(Date.parse(moment) - bound.getTime()) <= (period.level === "DAILY" ? 6 : 12) * HOUR_MS;
  // The till and the restaurant may disagree on whether the clocks change in this period, which makes it an hour longer
  // or shorter.
  const tolerated = 60_000 + (period.level === "DAILY" ? Math.abs(length - DAY_MS) : HOUR_MS);
  if (
    !isNear(period.from, start) ||
    !isNear(period.to, end) ||
    Math.abs(length - (Date.parse(period.to) - Date.parse(period.from))) > tolerated
  )
    return undefined;

  const span = new RestaurantClock(desk.store, desk.restaurantId).spanOf({ from: first, to: last });
  return { start: new Date(span.start), end: new Date(span.end) };
}

/**
 * The moments between which a period lies that is not of whole days. Midnight stands for the beginning or the end of
 * the business day; any other hour was typed, and is meant as it stands.
 */
function typedHours(desk: Desk, period: Period): { from: string; to: string } {
  const { timeZone } = businessSettings(desk.store, desk.restaurantId);
  const clock = new RestaurantClock(desk.store, desk.restaurantId);
  const from = wallClockOf(new Date(period.from), timeZone);
  const to = wallClockOf(new Date(period.to), timeZone);
  const start = from.minutes === 0 ? clock.spanOf({ from: from.date, to: from.date }).start : Date.parse(period.from);
  const end = to.minutes === 1439 ? clock.spanOf({ from: to.date, to: to.date }).end : Date.parse(period.to) + 1;
  return { from: new Date(start).toISOString(), to: new Date(end).toISOString() };
}

/**
 * The session closings of a period. An evening belongs to the day on which its drawer was opened, however late it is
 * counted; between typed hours it is the moment of the closing that counts.
 */
function sessionClosings(desk: Desk, period: Period): ClosureReport[] {
  const { closures, sessions } = cashKinds(desk.store);
  const days = wholeDays(desk, period);
  if (!days)
    return closures
      .list(desk.restaurantId, { state: "SESSION", ...typedHours(desk, period) })
      .map(({ report }) => report);

  const opened = sessions.list(desk.restaurantId, { from: days.start.toISOString(), to: days.end.toISOString() });
  return opened.flatMap(({ closureId }) => (closureId ? [closures.get(desk.restaurantId, closureId).report] : []));
}

function consolidate(period: Period, sessions: readonly ClosureReport[]) {
  const total = (amount: (report: ClosureReport) => number) =>
    round2(sessions.reduce((sum, report) => sum + amount(report), 0));

  return {
    type: "Z" as const,
    zLevel: period.level,
    from: period.from,
    to: period.to,
    openedAt: sessions[0] ? sessions.map((report) => report.openedAt).reduce((a, b) => (a < b ? a : b)) : period.from,
    ...addFigures(sessions),
    ...(sessions.length > 0
      ? {
          closedAt: sessions.map((report) => report.closedAt).reduce((a, b) => (a > b ? a : b)),
          openingFloat: total((report) => report.openingFloat),
          closingFloat: total((report) => report.closingFloat),
          cashDifference: total((report) => report.cashDifference),
        }
      : {}),
    sourceClosureIds: sessions.map((report) => report.closureId),
  };
}

const frozen = (desk: Desk, level: ZLevel): ClosureReport[] =>
  cashKinds(desk.store)
    .closures.list(desk.restaurantId, { state: level })
    .map((closure) => closure.report);

/** A frozen report, with the period's sales as they are now when more tills were closed since. */
function withLiveTotals(desk: Desk, report: ClosureReport) {
  const sessions = sessionClosings(desk, { level: report.zLevel, from: report.from, to: report.to });
  if (sessions.every(({ closureId }) => report.sourceClosureIds?.includes(closureId))) return report;
  const { totalRevenue, totalOrders } = addFigures(sessions);
  return { ...report, liveTotals: { totalRevenue, totalOrders } };
}

/** The report of a period: the frozen one, else what its session closings come to now. */
export function periodReport(desk: Desk, period: Period) {
  const known = frozen(desk, period.level).find((report) => report.from === period.from && report.to === period.to);
  if (known) return withLiveTotals(desk, known);

  return {
    ...consolidate(period, sessionClosings(desk, period)),
    generatedAt: desk.now.toISOString(),
    periodKey: periodKey(desk, period),
  };
}

const NOT_OVER: Record<ZLevel, string> = {
  SESSION: "",
  DAILY: "Cette journée n'est pas terminée : son Z se fige après minuit.",
  MONTHLY: "Ce mois n'est pas terminé : son Z se fige à partir du premier jour du mois suivant.",
  QUARTERLY: "Ce trimestre n'est pas terminé : son Z se fige à partir du premier jour du trimestre suivant.",
  YEARLY: "Cette année n'est pas terminée : son Z se fige à partir du 1er janvier suivant.",
};

/**
 * Each period is frozen once: what is sold in it afterwards, or is in a till that is still open, would be declared
 * nowhere. That of a broken tablet is closed from another till. Whoever has closed all tills after midnight need not
 * wait until the next business day begins.
 */
function requireOver(desk: Desk, level: ZLevel, { start, end }: { start: Date; end: Date }): void {
  const { store, restaurantId, now } = desk;
  const { dayStartMinutes } = businessSettings(store, restaurantId);
  const overAt = level === "DAILY" ? end.getTime() - dayStartMinutes * 60_000 : end.getTime();
  if (now.getTime() < overAt) throw new ApiError(409, "PERIOD_NOT_OVER", NOT_OVER[level]);

  const { sessions, openSessions } = cashKinds(store);

  const isLeft = ({ sessionId }: { sessionId: string }) => {
    const openedAt = sessions.find(restaurantId, sessionId)?.openedAt ?? "";
    return openedAt >= start.toISOString() && openedAt < end.toISOString();
  };

  if (openSessions.list(restaurantId).some(isLeft))
    throw new ApiError(
      409,
      "TILL_OPEN",
      "Une caisse ouverte pendant cette période n'est pas clôturée : clôturez-la avant de figer ce Z.",
    );
}

/** Freezes a period once. Its sessions are in no other closing of the same level, so nothing is declared twice. */
export function freezePeriod(desk: Desk, period: Period) {
  if (Date.parse(period.to) - Date.parse(period.from) > LONGEST_DAYS[period.level] * DAY_MS + HOUR_MS) {
    // An hour more than the calendar says, for the night on which the clocks go back.
    throw new ApiError(400, "PERIOD_TOO_LONG", "La période choisie est plus longue que le niveau du Z");
  }

  const days = wholeDays(desk, period);

  if (!days) {
    throw new ApiError(
      400,
      "PERIOD_INCOMPLETE",
      "Ce Z se fige sur toute sa période, du premier au dernier jour : choisissez à nouveau son niveau",
    );
  }

  const key = periodKey(desk, period);
  const earlier = frozen(desk, period.level);
  const existing = earlier.find((report) => report.periodKey === key);
  if (existing) return { report: withLiveTotals(desk, existing), existing: true };

  requireOver(desk, period.level, days);
  const sessions = sessionClosings(desk, period);
  const declared = new Set(earlier.flatMap((report) => report.sourceClosureIds ?? []));
  const fresh = sessions.filter((report) => !declared.has(report.closureId));
  if (fresh.length === 0) throw new ApiError(409, "NOTHING_TO_CLOSE", "Aucun Z de session à figer sur cette période");

  const { store, restaurantId, now } = desk;
  const closureId = randomUUID();
  const report = sealClosing(store, restaurantId, {
    closureId,
    zNumber: store.next(restaurantId, `z:${period.level}`),
    periodKey: key,
    generatedAt: now.toISOString(),
    ...consolidate(period, fresh),
  }) as ClosureReport;
  const closure = cashKinds(store).closures.put(restaurantId, {
    id: closureId,
    level: period.level,
    at: now.toISOString(),
    report,
  });

  sealClosure(store, restaurantId, "cash-closure", closure, `Z ${key}`);
  desk.trace("Z_CLOSING", null, { label: `Z ${key}`, detail: { amount: report.totalRevenue, closureId } });
  return { report, existing: false };
}
