import { businessDateOf, dayKeyToUtc, minutesToTime, shiftDateKey, timeToMinutes } from "./businessDay";

export type PeriodPreset = "today" | "yesterday" | "week" | "month" | "quarter" | "year" | "custom";

/** The first and the last business day. */
export type DayRange = [from: string, to: string];

const DAYS_BEFORE_TODAY = { today: 0, week: 6, month: 29, quarter: 89, year: 364, custom: 0 } as const;

export function getPresetRange(
  preset: PeriodPreset,
  now: Date = new Date(),
  timeZone?: string | null,
  dayStartMinutes = 0,
): DayRange {
  const today = businessDateOf(now, timeZone, dayStartMinutes);

  if (preset === "yesterday") {
    const yesterday = shiftDateKey(today, 1);
    return [yesterday, yesterday];
  }

  return [shiftDateKey(today, DAYS_BEFORE_TODAY[preset]), today];
}

export function orderDateRange(from: string, to: string): DayRange {
  if (!from || !to) return [from || to, from || to];
  return from <= to ? [from, to] : [to, from];
}

export const isTodayOrLater = (day: string, now: Date, timeZone?: string | null, dayStartMinutes = 0): boolean =>
  day >= businessDateOf(now, timeZone, dayStartMinutes);

export interface BusinessWindow {
  startDate: string;
  startTime: string;
  endDate: string;
  endTime: string;
}

/**
 * The calendar dates and times between which a span of business days lies. A time before the day start falls on
 * the next calendar day, and a window that would end before it starts ends a day later.
 * An end exactly at the day start stays on the last day: see getAnalysedWindow.
 */
export function getBusinessWindow(
  from: string,
  to: string,
  fromTime = "",
  toTime = "",
  dayStartMinutes = 0,
): BusinessWindow {
  const start = fromTime ? timeToMinutes(fromTime) : dayStartMinutes;
  const end = toTime ? timeToMinutes(toTime) : dayStartMinutes;
  const endsNextDay = !toTime || end < dayStartMinutes || (end === dayStartMinutes && dayStartMinutes === 0);
  const startDate = start < dayStartMinutes ? shiftDateKey(from, -1) : from;
  let endDate = endsNextDay ? shiftDateKey(to, -1) : to;
  const isDayStartAlone = !fromTime && end === dayStartMinutes;
  const endsBeforeStart = endDate < startDate || (endDate === startDate && end <= start);
  if (endsBeforeStart && !isDayStartAlone) endDate = shiftDateKey(endDate, -1);
  return { startDate, startTime: minutesToTime(start), endDate, endTime: minutesToTime(end) };
}

/**
 * The window that a chosen period means. An end at the day start is the close of the last business day, which
 * is how the opening hours of a restaurant that closes after midnight arrive here; taken as its first minute,
 * the last evening would be missing from the figures.
 */
export function getAnalysedWindow(
  from: string,
  to: string,
  fromTime = "",
  toTime = "",
  dayStartMinutes = 0,
): BusinessWindow {
  const endsWithTheDay = toTime !== "" && timeToMinutes(toTime) === dayStartMinutes;
  return getBusinessWindow(from, to, fromTime, endsWithTheDay ? "" : toTime, dayStartMinutes);
}

const WEEKDAYS = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"] as const;

interface Hours {
  open?: string;
  close?: string;
  closed?: boolean;
}

/** When the restaurant opens and closes on a day, or nothing when it stays closed. */
export function openingHoursFor(
  openingHours: Partial<Record<(typeof WEEKDAYS)[number], Hours>> | null | undefined,
  day: string,
): { open: string; close: string } | undefined {
  const time = dayKeyToUtc(day);
  const weekday = time === undefined ? undefined : WEEKDAYS[new Date(time).getUTCDay()];
  const hours = weekday && openingHours?.[weekday];
  return hours && !hours.closed && hours.open && hours.close ? { open: hours.open, close: hours.close } : undefined;
}
