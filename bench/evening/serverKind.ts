/**
 * The word `plain` on the command line: the week is played at a restaurant's own server, which knows none of our back
 * end's additions. What people do otherwise there, and what then does not come, is decided here.
 */
export const PLAIN = "plain";
export const IS_PLAIN = process.argv.includes(PLAIN);

const unlessPlain = <T>(ours: T, plain: T): T => (IS_PLAIN ? plain : ours);

/** What is asked for again is done once. */
export const REPEATS_SAFELY = unlessPlain(true, false);
/** The kitchen's papers of a change once an order is paid, of a refund, and of a cancellation in its panel. */
export const PANEL_PAPERS = unlessPlain(1, 0);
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
