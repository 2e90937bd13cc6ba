import { z } from "zod";
import { businessDayBounds, getAnalysedWindow, instantOf, shiftDateKey, timeToMinutes, wallClockOf } from "@/core/time";
import { ApiError } from "../kernel/errors";
import type { Store } from "../kernel/store";
import { businessSettings } from "../settings/business";

const time = z.string().regex(/^\d{2}:\d{2}$/);
const question = z.object({ from: z.iso.date(), to: z.iso.date(), fromTime: time.optional(), toTime: time.optional() });

/** Whoever types a year has typed the year 2 on the way: the days since then would keep every till waiting. */
const LONGEST_DAYS = 3660;
const LAST_DAY = "2999-12-31";

/** Business days with their hours, as the statistics screen asks for them. */
export type StatsQuestion = z.infer<typeof question>;

const DAY_MS = 86_400_000;

/** Milliseconds, the end excluded. */
export interface Span {
  start: number;
  end: number;
}

export function readQuestion(query: Readonly<Record<string, string | undefined>>): StatsQuestion {
  const asked = question.safeParse({ from: query.from, to: query.to, fromTime: query.fromTime || undefined, toTime: query.toTime || undefined });
  if (!asked.success) throw new ApiError(400, "VALIDATION_ERROR", "Période invalide");
  const [from, to] = [asked.data.from, asked.data.to].sort() as [string, string];
  if (to > LAST_DAY || Date.parse(to) - Date.parse(from) > LONGEST_DAYS * DAY_MS) throw new ApiError(400, "VALIDATION_ERROR", "Période invalide");
  return { ...asked.data, from, to };
}

/** The restaurant's own clock. */
export class RestaurantClock {
  private readonly timeZone: string;
  readonly dayStartMinutes: number;
  /** By day: the same from end to end, but for the two nights on which clocks change. */
  private readonly ahead = new Map<number, { first: number; last: number }>();

  constructor(store: Store, restaurantId: string) {
    ({ timeZone: this.timeZone, dayStartMinutes: this.dayStartMinutes } = businessSettings(store, restaurantId));
  }

  spanOf({ from, to, fromTime, toTime }: StatsQuestion): Span {
    const { startDate, startTime, endDate, endTime } = getAnalysedWindow(from, to, fromTime, toTime, this.dayStartMinutes);
    return { start: instantOf(startDate, timeToMinutes(startTime), this.timeZone).getTime(), end: instantOf(endDate, timeToMinutes(endTime), this.timeZone).getTime() };
  }

  dayOf(day: string): Span {
    const { start, end } = businessDayBounds(day, day, this.timeZone, this.dayStartMinutes);
    return { start: start.getTime(), end: end.getTime() };
  }

  /** How far the restaurant's clock is ahead of the world's at a moment. */
  private aheadAt(time: number): number {
    const { date, minutes } = wallClockOf(new Date(time), this.timeZone);
    return Date.parse(`${date}T00:00:00Z`) + minutes * 60_000 - time;
  }

  /** The hour and the weekday (0 Sunday) of a quarter of an hour. To look at the clock for each hour of a year takes longer than to add up its sales. */
  hourOf(quarter: number): { hour: number; weekday: number } {
    const at = quarter * QUARTER_MS;
    const day = Math.floor(at / DAY_MS) * DAY_MS;
    let ahead = this.ahead.get(day);
    if (!ahead) {
      ahead = { first: this.aheadAt(day), last: this.aheadAt(day + DAY_MS) };
      this.ahead.set(day, ahead);
    }
    const wall = new Date(at + (ahead.first === ahead.last ? ahead.first : this.aheadAt(at)));
    return { hour: wall.getUTCHours(), weekday: wall.getUTCDay() };
  }
}

export const QUARTER_MS = 900_000;

/** As many days, just before. */
export function periodBefore(asked: StatsQuestion): StatsQuestion {
  const days = Math.round((Date.parse(asked.to) - Date.parse(asked.from)) / 86_400_000) + 1;
  return { ...asked, from: shiftDateKey(asked.from, days), to: shiftDateKey(asked.to, days) };
}
