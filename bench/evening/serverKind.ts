/**
 * The word `plain` on the command line: the week is played at a restaurant's own server, which knows none of our back
 * end's additions. What people do otherwise there, and what then does not come, is decided here.
 */
export const PLAIN = "plain";
export const IS_PLAIN = process.argv.includes(PLAIN);

const unlessPlain = <T>(ours: T, plain: T): T => (IS_PLAIN ? plain : ours);

/** What is asked for again is done once. */
export const REPEATS_SAFELY = unlessPlain(true, false);
/** The kitchen hears of a refund or a cancellation though its answer was lost, or no till made it. */
export const HEARS_OF_EVERY_REFUND = unlessPlain(true, false);
/** No other sum is booked than the one that was asked, also when a dish is cancelled in that very moment. */
export const BOOKS_WHAT_WAS_ASKED = unlessPlain(true, false);
/** Papers of what a waiter takes back on which the order's note stands. */
export const MARKED_CANCELLATIONS = unlessPlain(1, 0);
/** A percentage of an order that grows afterwards: a plain server keeps what it came to. */
export const KEEPS_PERCENT = unlessPlain(true, false);
/** A sale without a network costs in the end what its guest was asked for. */
export const KEEPS_OFFLINE_PRICES = unlessPlain(true, false);
/** A table can go on at the other till. */
export const SHARES_TABLES = unlessPlain(true, false);
/** The balance of a changed order is found again later. */
export const REMEMBERS_BALANCE = unlessPlain(true, false);
/** Until the panel of a waiter's bill shows it with its deals. */
export const BILL_PRICED_MS = unlessPlain(1000, 5000);
