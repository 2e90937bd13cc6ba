import { businessStore } from "@/core/business/businessStore";
import { businessToday } from "@/core/business/today";
import { instantOf, shiftDateKey } from "@/core/time";
import { currentTime } from "@/core/time/clock";

const MORNING_MINUTES = 8 * 60;

/** Ends of a sale stop that people choose with one tap. */
export const inHours = (hours: number): Date => new Date(currentTime().getTime() + hours * 3_600_000);

/** Before the next service: what is out at one in the morning is not missing for a whole day more. */
export const tomorrowMorning = (): Date =>
  instantOf(shiftDateKey(businessToday(), -1), MORNING_MINUTES, businessStore.getState().timeZone);

/** A stop that ends before it begins would stop nothing. */
export const isReturnPast = (until: Date | string): boolean => new Date(until) <= currentTime();
