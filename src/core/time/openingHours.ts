/**
 * Brings stored opening hours into a full week and derives from such a week the minute at which
 * the business day changes. Reading is lenient: a missing or malformed time gets the default,
 * while the calculation leaves out days that are closed or whose times it cannot read.
 */
export const WEEK_DAYS = ["monday", "tuesday", "wednesday", "thursday", "friday", "saturday", "sunday"] as const;
export type Weekday = (typeof WEEK_DAYS)[number];

export interface DayHours {
  /** "HH:MM" */
  open: string;
  close: string;
  closed: boolean;
}

export type OpeningHoursWeek = Record<Weekday, DayHours>;

const DEFAULT_DAY_HOURS: Readonly<DayHours> = { open: "09:00", close: "22:00", closed: false };

const CLOCK_TIME = /^([01]\d|2[0-3]):[0-5]\d$/;
export const isClockTime = (value: unknown): value is string => typeof value === "string" && CLOCK_TIME.test(value);

/** Every day of the week, whatever was stored of it. */
export function normalizeOpeningHours(value: unknown): OpeningHoursWeek {
  const week = (typeof value === "object" && value !== null ? value : {}) as Partial<
    Record<Weekday, Partial<DayHours> | null>
  >;
  // Open and close are judged separately, so one bad time does not discard the other. Only a real
  // `true` closes a day.
  const day = (given: Partial<DayHours> | null | undefined): DayHours => ({
    open: isClockTime(given?.open) ? given.open : DEFAULT_DAY_HOURS.open,
    close: isClockTime(given?.close) ? given.close : DEFAULT_DAY_HOURS.close,
    closed: given?.closed === true,
  });

  return Object.fromEntries(WEEK_DAYS.map((name) => [name, day(week[name])])) as OpeningHoursWeek;
}

const LATEST_DAY_START = 12 * 60;

const minutesOf = (time: string): number | undefined => {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})$/.exec(time) ?? [];
  return hours === undefined ? undefined : Number(hours) * 60 + Number(minutes);
};

/**
 * The minute at which a new business day starts: an hour after the last guests of the night before have gone, and
 * before the next ones come.
 */
export function computeDayStartMinutes(week: Readonly<Partial<Record<Weekday, DayHours>>>): number {
  const open = Object.values(week).flatMap(({ open, close, closed }) => {
    const from = minutesOf(open);
    const to = minutesOf(close);
    return closed || from === undefined || to === undefined ? [] : [{ from, to }];
  });
  // A close before the opening lies after midnight. Closing at exactly 00:00 leaves nothing over
  // for the next day and does not count.
  const nightEnds = open.filter(({ from, to }) => to > 0 && to < from).map(({ to }) => to);
  if (nightEnds.length === 0) return 0;
  // Nights until 02:00 and openings from 11:00 give min(120 + 60, 660, 720) = 180, so 03:00. An
  // opening at 02:30 would pull that forward to 150.
  return Math.max(0, Math.min(Math.max(...nightEnds) + 60, ...open.map(({ from }) => from), LATEST_DAY_START));
}
