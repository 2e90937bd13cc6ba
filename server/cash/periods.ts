import { randomUUID } from "node:crypto";
import type { ZLevel } from "@/core/cash/reports";
import { round2 } from "@/core/lib/money";
import { businessDateOf, instantOf, wallClockOf } from "@/core/time";
import { sealClosing } from "../fiscal/chain";
import { sealClosure } from "../fiscal/journal";
import { ApiError } from "../kernel/errors";
import type { Desk } from "../orders/desk";
import { businessSettings } from "../settings/business";
import { addFigures } from "./figures";
import { cashKinds, type ClosureReport } from "./records";

const DAY_MS = 86_400_000;
/** An hour more than the calendar says, for the night on which the clocks go back. */
const LONGEST_DAYS: Record<ZLevel, number> = { SESSION: 0, DAILY: 1, MONTHLY: 31, QUARTERLY: 92, YEARLY: 366 };
const longestMs = (level: ZLevel) => LONGEST_DAYS[level] * DAY_MS + 3_600_000;

export interface Period {
  level: ZLevel;
  from: string;
  to: string;
}

function periodKey(desk: Desk, { level, from }: Period): string {
  const { timeZone } = businessSettings(desk.store, desk.restaurantId);
  const day = businessDateOf(new Date(from), timeZone);
  const [year = "", month = ""] = day.split("-");
  if (level === "MONTHLY") return `${year}-${month}`;
  if (level === "QUARTERLY") return `${year}-T${Math.ceil(Number(month) / 3)}`;
  return level === "YEARLY" ? year : day;
}

const HALF_DAY_MS = 43_200_000;

/**
 * From the first to the last day of one month, quarter or year: each is closed once, so that one frozen over a few of
 * its days would leave the others out for good. A till's clock may be some hours off the restaurant's.
 */
function isWhole(desk: Desk, { level, from, to }: Period): boolean {
  const keyAt = (moment: string, ms: number) => periodKey(desk, { level, from: new Date(Date.parse(moment) + ms).toISOString(), to });
  const key = keyAt(from, HALF_DAY_MS);
  return keyAt(from, -HALF_DAY_MS) !== key && keyAt(to, -HALF_DAY_MS) === key && keyAt(to, HALF_DAY_MS) !== key;
}

/** The session closings of a period. A till closed after midnight belongs to the business day before. */
function sessionClosings(desk: Desk, { from, to }: Period): ClosureReport[] {
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);
  // On the restaurant's clock: in the night of a clock change the day is not 24 hours long.
  const later = (moment: string, ms: number) => {
    const { date, minutes } = wallClockOf(new Date(moment), timeZone);
    return new Date(instantOf(date, minutes + dayStartMinutes, timeZone).getTime() + (Date.parse(moment) % 60_000) + ms).toISOString();
  };
  return cashKinds(desk.store)
    .closures.list(desk.restaurantId, { state: "SESSION", from: later(from, 0), to: later(to, 1) })
    .map((closure) => closure.report);
}

function consolidate(period: Period, sessions: readonly ClosureReport[]) {
  const total = (amount: (report: ClosureReport) => number) => round2(sessions.reduce((sum, report) => sum + amount(report), 0));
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
  return { ...consolidate(period, sessionClosings(desk, period)), generatedAt: desk.now.toISOString(), periodKey: periodKey(desk, period) };
}

/** Freezes a period once. Its sessions are in no other closing of the same level, so nothing is declared twice. */
export function freezePeriod(desk: Desk, period: Period) {
  if (Date.parse(period.to) - Date.parse(period.from) > longestMs(period.level)) {
    throw new ApiError(400, "PERIOD_TOO_LONG", "La période choisie est plus longue que le niveau du Z");
  }
  if (period.level !== "DAILY" && !isWhole(desk, period)) {
    throw new ApiError(400, "PERIOD_INCOMPLETE", "Ce Z se fige sur toute sa période, du premier au dernier jour : choisissez à nouveau son niveau");
  }
  const key = periodKey(desk, period);
  const earlier = frozen(desk, period.level);
  const existing = earlier.find((report) => report.periodKey === key);
  if (existing) return { report: withLiveTotals(desk, existing), existing: true };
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
  const closure = cashKinds(store).closures.put(restaurantId, { id: closureId, level: period.level, at: now.toISOString(), report });
  sealClosure(store, restaurantId, "cash-closure", closure, `Z ${key}`);
  desk.trace("Z_CLOSING", null, { label: `Z ${key}`, detail: { amount: report.totalRevenue, closureId } });
  return { report, existing: false };
}
