import { zonedDayTime } from "./formulas";

/** "HH:MM" as minutes of the day; undefined when it does not read as a time. */
function minutesOf(time: string): number | undefined {
  const match = /^(\d{1,2}):(\d{2})/.exec(time.trim());
  const hours = Number(match?.[1]);
  const minutes = Number(match?.[2]);
  return match && hours < 24 && minutes < 60 ? hours * 60 + minutes : undefined;
}

/**
 * Whether the moment lies in a weekly slot, on the clock of this machine or of the zone given. A slot whose
 * end comes before its start runs past midnight, and is still judged by the day it then is.
 */
export function isWithinSchedule(
  from: string | null | undefined,
  to: string | null | undefined,
  days: readonly number[] | null | undefined,
  moment: Date,
  timeZone?: string,
): boolean {
  const zoned = timeZone === undefined ? undefined : zonedDayTime(moment, timeZone);
  const day = zoned?.day ?? moment.getDay();
  if (days?.length && !days.includes(day)) return false;
  if (!from || !to) return true;

  const start = minutesOf(from);
  const end = minutesOf(to);
  if (start === undefined || end === undefined || start === end) return true;

  const now = (zoned && minutesOf(zoned.time)) ?? moment.getHours() * 60 + moment.getMinutes();
  return start < end ? start <= now && now < end : now >= start || now < end;
}
