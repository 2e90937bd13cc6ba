import type { Menu } from "@/back_office/shared/catalogue/menus";
import type { AdminCategory } from "@/back_office/shared/catalogue/records";
import { tr } from "@/i18n";
import { isWithinSchedule } from "@/pricing/schedule";

export const isWithinWeeklySlot = isWithinSchedule;

export const isMenuActiveAt = (
  { active, scheduleEnabled, scheduleFrom, scheduleTo, scheduleDays }: Menu,
  moment: Date,
): boolean =>
  active !== false && (!scheduleEnabled || isWithinWeeklySlot(scheduleFrom, scheduleTo, scheduleDays, moment));

export const isCategoryActiveAt = (
  { active, availableFrom, availableTo, availableDays }: AdminCategory,
  moment: Date,
): boolean => active !== false && isWithinWeeklySlot(availableFrom, availableTo, availableDays, moment);

/** Monday first, as people read a week. */
export const WEEK = [1, 2, 3, 4, 5, 6, 0] as const;

export const dayLetters = (): Readonly<Record<number, string>> => ({
  0: "D",
  1: "L",
  2: "M",
  3: "M",
  4: "J",
  5: "V",
  6: "S",
});

export function formatMenuDays(days: readonly number[]): string {
  const chosen = WEEK.filter((day) => days.includes(day));
  if (chosen.length === 0 || chosen.length === WEEK.length) return tr("Tous les jours");
  const letters = dayLetters();
  return chosen.map((day) => letters[day]).join(", ");
}

const DAY_MINUTES = 24 * 60;

function minutesOf(time: string): number {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return hours * 60 + minutes;
}

/** The parts of a day that a slot covers, from 0 to 1. One past midnight has two. */
export function slotBars(from: string, to: string): Array<{ start: number; end: number }> {
  const start = minutesOf(from) / DAY_MINUTES;
  const end = minutesOf(to) / DAY_MINUTES;
  if (start < end) return [{ start, end }];

  return [
    { start, end: 1 },
    { start: 0, end },
  ].filter((bar) => bar.start < bar.end);
}
