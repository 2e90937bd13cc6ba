/**
 * What time it is. `Date.now()` only measures how long something took on this device: a tablet's clock may be hours
 * off.
 */

/** Up to here nothing goes wrong: the back end lets the till's own prices hold for a quarter of an hour. */
const HARMLESS_MS = 10 * 60_000;
/** Nobody knows when an answer was dated that took longer, nor who set the clock meanwhile. */
const QUICK_ANSWER_MS = 30_000;

/** By how much the server's clock is ahead of this device's. */
let difference = 0;

/**
 * Compares this device's clock with the server's, by the `date` of an answer. A tablet whose battery was empty may be
 * hours off: by its own clock it would ask for other deals than the server, and date its sales on another day.
 */
export function compareClocks(date: unknown, askedAt: number | undefined): void {
  const here = Date.now();
  const ahead = typeof date === "string" ? Date.parse(date) - here : Number.NaN;
  if (Number.isNaN(ahead) || askedAt === undefined || Math.abs(here - askedAt) > QUICK_ANSWER_MS) return;
  difference = ahead;
}

/**
 * The time by the server's clock, as far as this page has heard of it: for prices, for what is dated here, and beside
 * what the server has dated.
 */
export const currentTime = (): Date => new Date(Date.now() + (Math.abs(difference) > HARMLESS_MS ? difference : 0));

/**
 * The same to the second, for how long ago the server has heard of something: a tablet some minutes ahead would take
 * every other till for switched off.
 */
export const serverTime = (): number => Date.now() + difference;
