import { z } from "zod";
import { businessDayBounds, getAnalysedWindow, instantOf, shiftDateKey, timeToMinutes, wallClockOf } from "@/core/time";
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

/** The restaurant's own clock. */
export class RestaurantClock {
  private readonly timeZone: string;
  readonly dayStartMinutes: number;
  private readonly midnights: Map<number, number>;
  constructor(store: Store, restaurantId: string) {
    ({ timeZone: this.timeZone, dayStartMinutes: this.dayStartMinutes } = businessSettings(store, restaurantId));
    this.midnights = midnightsOf(this.timeZone);
  }

  private aheadAtMidnight(day: number): number {
    const known = this.midnights.get(day) ?? aheadAt(this.timeZone, day);
    this.midnights.set(day, known);
    return known;
  }

  spanOf({ from, to, fromTime, toTime }: StatsQuestion): Span {
    const { startDate, startTime, endDate, endTime } = getAnalysedWindow(
      from,
      to,
      fromTime,
      toTime,
      this.dayStartMinutes,
    );

    return {
      start: instantOf(startDate, timeToMinutes(startTime), this.timeZone).getTime(),
      end: instantOf(endDate, timeToMinutes(endTime), this.timeZone).getTime(),
    };
  }

  dayOf(day: string): Span {
    const { start, end } = businessDayBounds(day, day, this.timeZone, this.dayStartMinutes);
    return { start: start.getTime(), end: end.getTime() };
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
    return Math.floor((this.wallAt(at).getTime() - Math.max(0, this.dayStartMinutes) * 60_000) / DAY_MS);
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
