import type { ZLevel } from "@/core/cash/reports";
import {
  businessDateOf,
  getPresetRange,
  instantOf,
  minutesToTime,
  timeToMinutes,
  utcToDayKey,
  wallClockOf,
} from "@/core/time";
import { tr } from "@/i18n";

/** The names of the report levels, in the order of their buttons. */
export const Z_LEVEL_LABELS = {
  DAILY: { tab: "Journalier", lower: "journalier" },
  MONTHLY: { tab: "Mensuel", lower: "mensuel" },
  QUARTERLY: { tab: "Trimestriel", lower: "trimestriel" },
  YEARLY: { tab: "Annuel", lower: "annuel" },
} as const;
export type PeriodLevel = keyof typeof Z_LEVEL_LABELS;

export const zLevelTab = (level: PeriodLevel): string => tr(Z_LEVEL_LABELS[level].tab);
export const zLevelName = (level: PeriodLevel): string => tr(Z_LEVEL_LABELS[level].lower);

export type QuickPeriod = "today" | "yesterday" | "week" | "month";

/** Start and end as "YYYY-MM-DDTHH:MM" on the restaurant's clock. */
export type LocalRange = [start: string, end: string];

/**
 * A device may be set to another time zone than its restaurant: by its own midnights it would ask for parts of two
 * days. Without a zone it is the device's.
 */
interface RestaurantClock {
  timeZone?: string;
  /** At one in the morning, "today" may still be the evening that is being closed. */
  dayStartMinutes?: number;
}

const wholeDays = (first: string, last: string): LocalRange => [`${first}T00:00`, `${last}T23:59`];

export function quickPeriodRange(
  preset: QuickPeriod | "custom",
  now = new Date(),
  { timeZone, dayStartMinutes }: RestaurantClock = {},
): LocalRange {
  if (preset === "today" || preset === "yesterday")
    return wholeDays(...getPresetRange(preset, now, timeZone, dayStartMinutes));

  const { date, minutes } = wallClockOf(now, timeZone);
  const end = `${date}T${minutesToTime(minutes)}`;
  if (preset === "custom") return [end, end];
  return [`${getPresetRange(preset, now, timeZone, dayStartMinutes)[0]}T00:00`, end];
}

/** How many months a level spans; it starts at a multiple of them. */
const MONTHS: Partial<Record<ZLevel, number>> = { MONTHLY: 1, QUARTERLY: 3 };

export function zLevelPeriodRange(
  level: ZLevel,
  now = new Date(),
  { timeZone, dayStartMinutes }: RestaurantClock = {},
): LocalRange {
  const today = businessDateOf(now, timeZone, dayStartMinutes);
  if (level === "DAILY") return wholeDays(today, today);

  const [year = 0, month = 1] = today.split("-").map(Number);
  const months = MONTHS[level] ?? 12;
  const first = month - 1 - ((month - 1) % months);
  return wholeDays(utcToDayKey(Date.UTC(year, first, 1)), utcToDayKey(Date.UTC(year, first + months, 0)));
}

function isoOf(localTime: string, timeZone: string | undefined, secondsWithout: number): string {
  const [day = "", time = ""] = localTime.split("T");
  const seconds = Number(time.split(":")[2] ?? secondsWithout);
  return new Date(instantOf(day, timeToMinutes(time), timeZone).getTime() + Math.round(seconds * 1000)).toISOString();
}

export const periodStartIso = (localMinute: string, timeZone?: string): string => isoOf(localMinute, timeZone, 0);

/** An end given in minutes covers that whole minute. */
export const periodEndIso = (localTime: string, timeZone?: string): string => isoOf(localTime, timeZone, 59.999);

/** Year, month, day, hour and minute run together, for file names. */
export const compactPeriodStamp = (localMinute: string): string => localMinute.replace(/[-:T]/g, "").slice(0, 12);

export function isSameInstant(a: string | null | undefined, b: string | null | undefined): boolean {
  const [first, second] = [Date.parse(a ?? ""), Date.parse(b ?? "")];
  return !Number.isNaN(first) && first === second;
}
