import { currentTime } from "@/core/time/clock";

/** Ends of a sale stop that people choose with one tap. */
export const inHours = (hours: number, now = currentTime()): Date => new Date(now.getTime() + hours * 3_600_000);

export function tomorrowMorning(now = currentTime()): Date {
  const morning = new Date(now);
  morning.setDate(now.getDate() + 1);
  morning.setHours(8, 0, 0, 0);
  return morning;
}

/** A stop that ends before it begins would stop nothing. */
export const isReturnPast = (until: Date | string, now = currentTime()): boolean => new Date(until) <= now;
