import type { ZLevel } from "@/core/cash/reports";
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

/** Start and end as "YYYY-MM-DDTHH:MM" in local time. */
export type LocalRange = [start: string, end: string];

const two = (value: number): string => String(value).padStart(2, "0");
const minuteText = (date: Date): string =>
  `${String(date.getFullYear()).padStart(4, "0")}-${two(date.getMonth() + 1)}-${two(date.getDate())}T${two(date.getHours())}:${two(date.getMinutes())}`;

/** A local day, counted from another one: the calendar knows the length of months and of the days when clocks change. */
const dayStart = (now: Date, days = 0): string => minuteText(new Date(now.getFullYear(), now.getMonth(), now.getDate() + days));
const dayEnd = (now: Date, days = 0): string => minuteText(new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 23, 59));

/** `today` is another day than that of `now` when the evening goes on after midnight. */
export function quickPeriodRange(preset: QuickPeriod | (string & {}), now = new Date(), today = now): LocalRange {
  if (preset === "today") return [dayStart(today), dayEnd(today)];
  if (preset === "yesterday") return [dayStart(today, -1), dayEnd(today, -1)];
  const end = minuteText(now);
  if (preset === "week") return [dayStart(today, -6), end];
  return preset === "month" ? [dayStart(today, -29), end] : [end, end];
}

/** How many months a level spans; it starts at a multiple of them. */
const MONTHS: Partial<Record<ZLevel, number>> = { MONTHLY: 1, QUARTERLY: 3 };

export function zLevelPeriodRange(level: ZLevel, now = new Date()): LocalRange {
  if (level === "DAILY") return [dayStart(now), dayEnd(now)];
  const months = MONTHS[level] ?? 12;
  const first = now.getMonth() - (now.getMonth() % months);
  return [minuteText(new Date(now.getFullYear(), first, 1)), minuteText(new Date(now.getFullYear(), first + months, 0, 23, 59))];
}

export const periodStartIso = (localMinute: string): string => new Date(localMinute).toISOString();

/** An end given in minutes covers that whole minute. */
export const periodEndIso = (localTime: string): string => new Date(/T\d{2}:\d{2}$/.test(localTime) ? `${localTime}:59.999` : localTime).toISOString();

/** Year, month, day, hour and minute run together, for file names. */
export const compactPeriodStamp = (localMinute: string): string => localMinute.replace(/[-:T]/g, "").slice(0, 12);

export function isSameInstant(a: string | null | undefined, b: string | null | undefined): boolean {
  const [first, second] = [Date.parse(a ?? ""), Date.parse(b ?? "")];
  return !Number.isNaN(first) && first === second;
}
