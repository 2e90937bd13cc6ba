import { twoDigits } from "@/core/lib/text";

/**
 * Days are texts "YYYY-MM-DD" and times of day are minutes or "HH:MM": neither carries a clock or a time zone,
 * so that adding days never slips across a change to or from summer time. Only the functions that take an
 * instant know a time zone.
 */

const MINUTES_A_DAY = 1440;
const MS_A_DAY = 86_400_000;

const dayKey = (year: number, month: number, day: number): string =>
  `${String(year).padStart(4, "0")}-${twoDigits(month)}-${twoDigits(day)}`;

/** The day of a date in the device's own calendar. */
export const formatLocalDate = (date: Date): string => dayKey(date.getFullYear(), date.getMonth() + 1, date.getDate());

/** Midnight UTC of a day, or undefined for a text that names none. The only safe way to count with days. */
export function dayKeyToUtc(key: string): number | undefined {
  const [year, month, day] = key.split("-").map(Number);
  return year && month && day ? Date.UTC(year, month - 1, day) : undefined;
}

export function utcToDayKey(time: number): string {
  const date = new Date(time);
  return dayKey(date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate());
}

/** The day `days` before; a negative number goes forward. */
export function shiftDateKey(key: string, days: number): string {
  const time = dayKeyToUtc(key);
  return time === undefined ? key : utcToDayKey(time - days * MS_A_DAY);
}

/** "HH:MM" as minutes after midnight. */
export function timeToMinutes(time: string): number {
  const [hours, minutes] = time.split(":");
  return (Number(hours) || 0) * 60 + (Number(minutes) || 0);
}

export const minutesToTime = (minutes: number): string =>
  `${twoDigits(Math.floor(minutes / 60) % 24)}:${twoDigits(minutes % 60)}`;

interface WallClock {
  date: string;
  minutes: number;
}

// A formatter is slow to build, and the back end asks for the day of every order of a period.
const formatters = new Map<string, Intl.DateTimeFormat | null>();

function formatterOf(timeZone: string): Intl.DateTimeFormat | null {
  const known = formatters.get(timeZone);
  if (known !== undefined) return known;

  let formatter: Intl.DateTimeFormat | null = null;

  try {
    formatter = new Intl.DateTimeFormat("en-GB", {
      timeZone,
      calendar: "gregory",
      numberingSystem: "latn",
      hourCycle: "h23",
      year: "numeric",
      month: "numeric",
      day: "numeric",
      hour: "numeric",
      minute: "numeric",
      second: "numeric",
    });
  } catch {
    // Not a time zone this device knows.
  }

  formatters.set(timeZone, formatter);
  return formatter;
}

/** What a clock on the restaurant's wall shows. Without a known time zone it is the device's own clock. */
export function wallClockOf(instant: Date, timeZone?: string | null): WallClock {
  const formatter = timeZone ? formatterOf(timeZone) : null;
  if (!formatter) return { date: formatLocalDate(instant), minutes: instant.getHours() * 60 + instant.getMinutes() };

  const parts: Partial<Record<Intl.DateTimeFormatPartTypes, number>> = {};
  for (const { type, value } of formatter.formatToParts(instant)) parts[type] = Number(value);

  return {
    date: dayKey(parts.year ?? 0, parts.month ?? 0, parts.day ?? 0),
    minutes: (parts.hour ?? 0) * 60 + (parts.minute ?? 0),
  };
}

/**
 * The business day an instant belongs to. The day start is read on the wall clock: counted back as elapsed
 * time it would be an hour off on the two nights a year when the clocks change.
 */
export function businessDateOf(instant: Date, timeZone?: string | null, dayStartMinutes = 0): string {
  const { date, minutes } = wallClockOf(instant, timeZone);
  const dayStart = Math.max(0, dayStartMinutes);
  return minutes >= dayStart ? date : shiftDateKey(date, Math.ceil((dayStart - minutes) / MINUTES_A_DAY));
}

/**
 * The first instant at which the restaurant's clock shows this time, or has passed it when that hour is skipped in
 * spring.
 */
export function instantOf(day: string, minutes: number, timeZone?: string | null): Date {
  const wanted = (dayKeyToUtc(day) ?? 0) + minutes * 60_000;

  const shownAt = (time: number) => {
    const clock = wallClockOf(new Date(time), timeZone);
    return (dayKeyToUtc(clock.date) ?? 0) + clock.minutes * 60_000;
  };

  // The zone's distance from UTC a day before and a day after: they differ only around a clock change.
  const offsets = [wanted - MS_A_DAY, wanted + MS_A_DAY].map((time) => shownAt(time) - time);
  const before = wanted - (offsets[0] ?? 0);
  const after = wanted - (offsets[1] ?? 0);
  const matches = [before, after].filter((time) => shownAt(time) === wanted);
  return new Date(matches.length > 0 ? Math.min(...matches) : Math.max(before, after));
}

/** The instants between which the business days `from` to `to` lie: the first belongs to them, the last does not. */
export function businessDayBounds(
  from: string,
  to: string,
  timeZone?: string | null,
  dayStartMinutes = 0,
): { start: Date; end: Date } {
  const dayStart = Math.max(0, dayStartMinutes);
  return { start: instantOf(from, dayStart, timeZone), end: instantOf(shiftDateKey(to, -1), dayStart, timeZone) };
}
