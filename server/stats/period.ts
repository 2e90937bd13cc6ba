import { z } from "zod";
import { businessDayBounds, getAnalysedWindow, instantOf, shiftDateKey, timeToMinutes, wallClockOf } from "@/core/time";
import { ApiError } from "../kernel/errors";
import type { Store } from "../kernel/store";
import { businessSettings } from "../settings/business";

const time = z.string().regex(/^\d{2}:\d{2}$/);
const question = z.object({ from: z.iso.date(), to: z.iso.date(), fromTime: time.optional(), toTime: time.optional() });

/** Business days with their hours, as the statistics screen asks for them. */
export type StatsQuestion = z.infer<typeof question>;

/** Milliseconds, the end excluded. */
export interface Span {
  start: number;
  end: number;
}

export function readQuestion(query: Readonly<Record<string, string | undefined>>): StatsQuestion {
  const asked = question.safeParse({ from: query.from, to: query.to, fromTime: query.fromTime || undefined, toTime: query.toTime || undefined });
  if (!asked.success) throw new ApiError(400, "VALIDATION_ERROR", "Période invalide");
  const { from, to } = asked.data;
  return from <= to ? asked.data : { ...asked.data, from: to, to: from };
}

/** The restaurant's own clock. */
export class RestaurantClock {
  private readonly timeZone: string;
  readonly dayStartMinutes: number;
  private readonly hours = new Map<number, { date: string; minutes: number }>();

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

  /** The hour and the weekday (0 Sunday) of a quarter of an hour. Clocks change on the hour: one look an hour is enough. */
  hourOf(quarter: number): { hour: number; weekday: number } {
    const at = quarter * QUARTER_MS;
    const hourStart = Math.floor(at / 3_600_000) * 3_600_000;
    let wall = this.hours.get(hourStart);
    if (!wall) {
      wall = wallClockOf(new Date(hourStart), this.timeZone);
      this.hours.set(hourStart, wall);
    }
    const minutes = wall.minutes + (at - hourStart) / 60_000;
    const day = minutes < 1440 ? wall.date : shiftDateKey(wall.date, -1);
    return { hour: Math.floor(minutes / 60) % 24, weekday: new Date(`${day}T12:00:00Z`).getUTCDay() };
  }
}

export const QUARTER_MS = 900_000;

/** As many days, just before. */
export function periodBefore(asked: StatsQuestion): StatsQuestion {
  const days = Math.round((Date.parse(asked.to) - Date.parse(asked.from)) / 86_400_000) + 1;
  return { ...asked, from: shiftDateKey(asked.from, days), to: shiftDateKey(asked.to, days) };
}
