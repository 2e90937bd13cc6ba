import { wallClockOf } from "@/core/time";
import { isFormulaAvailableAt, zonedDayTime } from "./formulas";

/**
 * The days of an offer are written as midnights of UTC, and mean days of the restaurant. Any other time is a moment, on
 * whose day it falls.
 */
const dayOf = (time: string, timeZone: string): string => {
  const moment = new Date(time);
  return moment.getTime() % 86_400_000 === 0 ? moment.toISOString().slice(0, 10) : wallClockOf(moment, timeZone).date;
};

export interface WeeklySlot {
  availableFrom?: string | null;
  availableTo?: string | null;
  availableDays?: number[] | null;
}

/** Whether the moment lies in a price's hours, on the restaurant's clock. */
export function isSlotOpen(
  { availableFrom, availableTo, availableDays }: WeeklySlot,
  at: Date,
  timeZone: string,
): boolean {
  if (!availableFrom && !availableTo && !availableDays?.length) return true;
  const { day, time } = zonedDayTime(at, timeZone);

  return isFormulaAvailableAt(
    { availableFrom: availableFrom ?? null, availableTo: availableTo ?? null, availableDays: availableDays ?? [] },
    day,
    time,
  );
}

/** Nothing may be left out: the till would announce an offer whose price the back end does not give. */
interface OfferTimes extends Required<WeeklySlot> {
  startsAt: string | null;
  endsAt: string | null;
}

/** Whether the offer runs: on its days, the last one included, and in its hours. */
export function isOfferOn(offer: OfferTimes, at: Date, timeZone: string): boolean {
  const today = wallClockOf(at, timeZone).date;

  return (
    (!offer.startsAt || dayOf(offer.startsAt, timeZone) <= today) &&
    (!offer.endsAt || today <= dayOf(offer.endsAt, timeZone)) &&
    isSlotOpen(offer, at, timeZone)
  );
}
