import { businessStore } from "@/core/business/businessStore";
import { dayKeyToUtc, utcToDayKey, wallClockOf } from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { dateLocale } from "@/i18n";

/** Today as the restaurant's clock shows it, wherever the device believes to be. */
export const todayKey = (): string => wallClockOf(currentTime(), businessStore.getState().timeZone).date;

const DAY_FORMATS = {
  /** "mer. 10 juin 2026" */
  field: { weekday: "short", day: "numeric", month: "short", year: "numeric" },
  short: { day: "numeric", month: "short" },
  full: { weekday: "long", day: "numeric", month: "long", year: "numeric" },
  month: { month: "long", year: "numeric" },
  monthName: { month: "long" },
  weekday: { weekday: "narrow" },
  weekdayName: { weekday: "long" },
  /** "mer. 10 juin" */
  period: { weekday: "short", day: "numeric", month: "short" },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

const formatters = new Map<string, Intl.DateTimeFormat>();

/** A day in words. Days carry no time zone: they are counted, and written, in UTC. */
export function formatDay(day: string, format: keyof typeof DAY_FORMATS): string {
  const time = dayKeyToUtc(day);
  if (time === undefined) return "";

  const locale = dateLocale();
  const key = `${locale}|${format}`;
  let formatter = formatters.get(key);

  if (!formatter) {
    formatter = new Intl.DateTimeFormat(locale, { ...DAY_FORMATS[format], timeZone: "UTC" });
    formatters.set(key, formatter);
  }

  return formatter.format(time);
}

/** A month is named by its first day. */
export const monthOf = (day: string): string => `${day.slice(0, 7)}-01`;

export const isDay = (text: string | undefined): text is string =>
  text !== undefined && dayKeyToUtc(text) !== undefined;

export function shiftMonth(month: string, months: number): string {
  const date = new Date(dayKeyToUtc(month) ?? 0);
  return utcToDayKey(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + months, 1));
}

const MS_A_DAY = 86_400_000;

/** The days of a month, and how many cells of the first week stay blank when weeks begin on Monday. */
export function monthGrid(month: string): { blanks: number; days: string[] } {
  const first = dayKeyToUtc(month) ?? 0;
  const count = Math.round(((dayKeyToUtc(shiftMonth(month, 1)) ?? 0) - first) / MS_A_DAY);

  return {
    blanks: (new Date(first).getUTCDay() + 6) % 7,
    days: Array.from({ length: count }, (_, index) => utcToDayKey(first + index * MS_A_DAY)),
  };
}

/** Any Monday to Sunday, for the names of the weekdays. */
export const A_WEEK = Array.from({ length: 7 }, (_, index) => `2024-01-0${index + 1}`);

export const isWithin = (day: string, min?: string, max?: string): boolean =>
  (!min || day >= min) && (!max || day <= max);
