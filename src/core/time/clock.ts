import { storage } from "@/core/lib/storage";

/**
 * What time it is. `Date.now()` only measures how long something took on this device: a tablet's clock may be hours
 * off.
 */

/** Up to here nothing goes wrong: the back end lets the till's own prices hold for a quarter of an hour. */
const HARMLESS_MS = 10 * 60_000;
/** Nobody knows when an answer was dated that took longer, nor who set the clock meanwhile. */
const QUICK_ANSWER_MS = 30_000;

/** For a start without the server: which time that had reached, and how far it was ahead of this device. */
const NOTE_KEY = "caisse_server_clock";
const note = (reached: number, ahead: number) => void storage.set(NOTE_KEY, `${reached} ${ahead}`);

/**
 * A device that shows an earlier time than the server once did is surely wrong: its sales would count for a day that is
 * closed. Any other clock may have been set right since.
 */
function notedDifference(): number {
  const [reached = 0, ahead = 0] = (storage.get(NOTE_KEY) ?? "").split(" ").map(Number);
  const missing = reached - Date.now();
  if (!(missing > 0)) return 0;

  // Of a clock that began anew only this is known. Time goes on from there, at the next start too.
  const least = Math.max(missing, ahead);
  note(reached, least);
  return least;
}

/** By how much the server's clock is ahead of this device's. */
let difference = notedDifference();
/** When this page began, by the device's clock. Of no interest once the server was heard. */
let pageStart = Date.now() - performance.now();

function differenceNow(): number {
  // The clock was set right meanwhile.
  if (Date.now() - performance.now() - pageStart > difference / 2) difference = 0;
  return difference;
}

/**
 * Compares this device's clock with the server's, by the `date` of an answer. A tablet whose battery was empty may be
 * hours off: by its own clock it would ask for other deals than the server, and date its sales on another day.
 */
export function compareClocks(date: unknown, askedAt: number | undefined): void {
  const here = Date.now();
  const ahead = typeof date === "string" ? Date.parse(date) - here : Number.NaN;
  if (Number.isNaN(ahead) || askedAt === undefined || Math.abs(here - askedAt) > QUICK_ANSWER_MS) return;

  difference = ahead;
  pageStart = Number.POSITIVE_INFINITY;
  note(here + ahead, ahead);
}

/**
 * The time by the server's clock, as far as this page has heard of it: for prices, for what is dated here, and beside
 * what the server has dated.
 */
export function currentTime(): Date {
  const ahead = differenceNow();
  return new Date(Date.now() + (Math.abs(ahead) > HARMLESS_MS ? ahead : 0));
}

/**
 * The same to the second, for how long ago the server has heard of something: a tablet some minutes ahead would take
 * every other till for switched off.
 */
export const serverTime = (): number => Date.now() + differenceNow();
