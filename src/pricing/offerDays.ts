import { wallClockOf } from "@/core/time";

/**
 * The days of an offer are written as midnights of UTC, and mean days of the restaurant. Any other time is a moment, on
 * whose day it falls.
 */
const dayOf = (time: string, timeZone: string): string => {
  const moment = new Date(time);
  return moment.getTime() % 86_400_000 === 0 ? moment.toISOString().slice(0, 10) : wallClockOf(moment, timeZone).date;
};

/** Whether the day is one of the offer's, its last one included. */
export const isOfferOn = (
  { startsAt, endsAt }: { startsAt: string; endsAt?: string | null },
  today: string,
  timeZone: string,
): boolean => dayOf(startsAt, timeZone) <= today && (!endsAt || today <= dayOf(endsAt, timeZone));
