import { businessDateOf, businessDayBounds } from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { businessStore } from "./businessStore";

/** The day that the sales of this moment count for: where the last guests leave at two, midnight begins no new one. */
export function businessToday(): string {
  const { timeZone, dayStartMinutes } = businessStore.getState();
  return businessDateOf(currentTime(), timeZone, dayStartMinutes);
}

/** When that day began. */
export function startOfToday(): Date {
  const { timeZone, dayStartMinutes } = businessStore.getState();
  const today = businessToday();
  return businessDayBounds(today, today, timeZone, dayStartMinutes).start;
}
