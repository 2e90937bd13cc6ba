import { z } from "zod";
import {
  dayKeyToUtc,
  getAnalysedWindow,
  instantOf,
  shiftDateKey,
  timeToMinutes,
  utcToDayKey,
  wallClockOf,
} from "@/core/time";
import { closingsOf } from "../fiscal/closingRecords";
import { ApiError } from "../kernel/errors";
import type { Store } from "../kernel/store";
import { businessSettings } from "../settings/business";
import { DAY_MS, QUARTER_MS } from "./ledger";

const time = z.string().regex(/^\d{2}:\d{2}$/);
const question = z.object({ from: z.iso.date(), to: z.iso.date(), fromTime: time.optional(), toTime: time.optional() });

/**
 * While somebody types the year 2026, the field says the year 2 for a moment. Figures of two thousand years would take
 * minutes.
 */
const LONGEST_DAYS = 3660;
const LAST_DAY = "2999-12-31";

/** Business days with their hours, as the statistics screen asks for them. */
export type StatsQuestion = z.infer<typeof question>;

/** Milliseconds, the end excluded. */
export interface Span {
  start: number;
  end: number;
}

export function readQuestion(query: Readonly<Record<string, string | undefined>>): StatsQuestion {
  const asked = question.safeParse({
    from: query.from,
    to: query.to,
    fromTime: query.fromTime || undefined,
    toTime: query.toTime || undefined,
  });

  if (!asked.success) throw new ApiError(400, "VALIDATION_ERROR", "Période invalide");

  const [from, to] = [asked.data.from, asked.data.to].sort() as [string, string];
  if (to > LAST_DAY || Date.parse(to) - Date.parse(from) > LONGEST_DAYS * DAY_MS)
    throw new ApiError(400, "VALIDATION_ERROR", "Période invalide");
  return { ...asked.data, from, to };
}

/** By how many milliseconds the local time of a zone is ahead of UTC at a moment. */
function aheadAt(timeZone: string, time: number): number {
  const { date, minutes } = wallClockOf(new Date(time), timeZone);
  return Date.parse(`${date}T00:00:00Z`) + minutes * 60_000 - time;
}

/** By time zone and midnight in UTC: what `aheadAt` says then. */
const midnights = new Map<string, Map<number, number>>();

function midnightsOf(timeZone: string): Map<number, number> {
  const known = midnights.get(timeZone) ?? new Map<number, number>();
  midnights.set(timeZone, known);
  return known;
}

/**
 * When days began beside which there is a closing, by their number. A closed day or month keeps its bounds when the
 * opening hours change: the next day begins where it ended.
 */
function closedStarts(store: Store, restaurantId: string): Map<number, number> {
  const starts = new Map<number, number>();

  for (const { period, from, to } of closingsOf(store).list(restaurantId, { state: ["DAY", "MONTH"] })) {
    const [year = 0, month = 1, day] = period.split("-").map(Number);
    const first = Date.UTC(year, month - 1, day ?? 1) / DAY_MS;
    const next = (day ? Date.UTC(year, month - 1, day + 1) : Date.UTC(year, month, 1)) / DAY_MS;
    if (from && !starts.has(first)) starts.set(first, Date.parse(from));
    if (to) starts.set(next, Date.parse(to));
  }

  return starts;
}

/** The restaurant's own clock, and its business days. */
export class RestaurantClock {
  private readonly timeZone: string;
  readonly dayStartMinutes: number;
  private readonly midnights: Map<number, number>;
  private readonly closedStarts: ReadonlyMap<number, number>;
  constructor(store: Store, restaurantId: string) {
    ({ timeZone: this.timeZone, dayStartMinutes: this.dayStartMinutes } = businessSettings(store, restaurantId));
    this.midnights = midnightsOf(this.timeZone);
    this.closedStarts = closedStarts(store, restaurantId);
  }

  private aheadAtMidnight(day: number): number {
    const known = this.midnights.get(day) ?? aheadAt(this.timeZone, day);
    this.midnights.set(day, known);
    return known;
  }

  private startOf(day: string): number {
    return (
      this.closedStarts.get((dayKeyToUtc(day) ?? 0) / DAY_MS) ??
      instantOf(day, Math.max(0, this.dayStartMinutes), this.timeZone).getTime()
    );
  }

  /** Whole business days, unless a time says otherwise. */
  spanOf({ from, to, fromTime, toTime }: StatsQuestion): Span {
    const typed = getAnalysedWindow(from, to, fromTime, toTime, this.dayStartMinutes);
    const at = (day: string, time: string) => instantOf(day, timeToMinutes(time), this.timeZone).getTime();
    const endsWithTheDay = !toTime || timeToMinutes(toTime) === this.dayStartMinutes;

    return {
      start: fromTime ? at(typed.startDate, typed.startTime) : this.startOf(from),
      end: endsWithTheDay ? this.startOf(shiftDateKey(to, -1)) : at(typed.endDate, typed.endTime),
    };
  }

  /**
   * The restaurant's local time, in the UTC fields of a date. To ask the time-zone functions for each hour of a year
   * takes longer than to add up its sales.
   */
  wallAt(at: number): Date {
    const day = Math.floor(at / DAY_MS) * DAY_MS;
    const ahead = this.aheadAtMidnight(day);
    // The same from end to end of a day, but for the two nights on which clocks change.
    return new Date(at + (ahead === this.aheadAtMidnight(day + DAY_MS) ? ahead : aheadAt(this.timeZone, at)));
  }

  /** The business day that a moment belongs to, counted from 1 January 1970. */
  dayNumberOf(at: number): number {
    const day = Math.floor((this.wallAt(at).getTime() - Math.max(0, this.dayStartMinutes) * 60_000) / DAY_MS);
    if (at < (this.closedStarts.get(day) ?? at)) return day - 1;
    return at >= (this.closedStarts.get(day + 1) ?? Infinity) ? day + 1 : day;
  }

  dateOf(at: number): string {
    return utcToDayKey(this.dayNumberOf(at) * DAY_MS);
  }

  /** The hour and the weekday (0 Sunday) of a quarter of an hour. */
  hourOf(quarter: number): { hour: number; weekday: number } {
    const wall = this.wallAt(quarter * QUARTER_MS);
    return { hour: wall.getUTCHours(), weekday: wall.getUTCDay() };
  }
}

/** As many days, just before. */
export function periodBefore(asked: StatsQuestion): StatsQuestion {
  const days = Math.round((Date.parse(asked.to) - Date.parse(asked.from)) / DAY_MS) + 1;
  return { ...asked, from: shiftDateKey(asked.from, days), to: shiftDateKey(asked.to, days) };
}
