import { businessDateOf, businessDayBounds } from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { businessStore } from "./businessStore";

/** The day that a sale counts for: where the last guests leave at two, midnight begins no new one. */
export function businessDayOf(moment: Date): string {
  const { timeZone, dayStartMinutes } = businessStore.getState();
  return businessDateOf(moment, timeZone, dayStartMinutes);
}

export const businessToday = (): string => businessDayOf(currentTime());

/** The instants between which such a day lies: the first belongs to it, the last does not. */
export function boundsOfDay(day: string): { start: Date; end: Date } {
  const { timeZone, dayStartMinutes } = businessStore.getState();
  return businessDayBounds(day, day, timeZone, dayStartMinutes);
}

/** When today began. */
export const startOfToday = (): Date => boundsOfDay(businessToday()).start;
