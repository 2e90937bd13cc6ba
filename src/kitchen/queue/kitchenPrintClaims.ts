import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { failedAnswer } from "@/core/http/failures";
import { retry } from "@/core/lib/retry";
import { storedRecords } from "@/core/lib/storedRecords";
import { findKitchenRetry } from "./kitchenRetryQueue";
import { orderTickets } from "./orderTicketClaims";
import { type TicketClaims, waiterTickets } from "./waiterTicketClaims";

const MAX_CLAIMS = 500;

/** The tickets that this till has taken since it started: two events of one order must not print it twice. */
const claimed = new Set<string>();

export const kitchenPrintClaims = {
  claim(orderId: string): boolean {
    if (claimed.has(orderId)) return false;

    claimed.add(orderId);
    const [oldest] = claimed;
    if (claimed.size > MAX_CLAIMS && oldest !== undefined) claimed.delete(oldest);
    return true;
  },
  forget: (orderId: string): void => void claimed.delete(orderId),
  has: (orderId: string): boolean => claimed.has(orderId),
  size: (): number => claimed.size,
};

const WAITER_PREFIX = "waiter-";

/** The ticket that a waiter sent with this event. */
export const waiterTicketId = (eventId: string): string => WAITER_PREFIX + eventId;

const claimsOf = (ticketId: string): [claims: TicketClaims, id: string] =>
  ticketId.startsWith(WAITER_PREFIX) ? [waiterTickets, ticketId.slice(WAITER_PREFIX.length)] : [orderTickets, ticketId];

/** Asks the server for the right to print: one till gets it. */
export function claimPrint(ticketId: string): ReturnType<TicketClaims["ask"]> {
  const [claims, id] = claimsOf(ticketId);
  return claims.ask(id);
}

/**
 * Tells our back end that this till is still at it: after two minutes it would give the ticket to another till as well.
 */
export async function keepPrint(ticketId: string, token: string): Promise<void> {
  const [claims, id] = claimsOf(ticketId);
  if (knowsAdditions())
    await claims.keep(id, token).catch((error: unknown) => reportError("externalOrderPrinting:keep", error));
}

/** Leaves the ticket to whichever till asks for it next. */
export async function releasePrint(ticketId: string, token: string): Promise<void> {
  const [claims, id] = claimsOf(ticketId);
  kitchenPrintClaims.forget(ticketId);
  await claims.giveBack(id, token).catch((error: unknown) => reportError("externalOrderPrinting:release", error));
}

/** Orders whose ticket is out, which the server has not heard yet. */
const donePending = storedRecords(
  "caisse_kitchen_done_pending",
  (id): id is string => typeof id === "string",
  (id) => id,
  { most: 200 },
);

export const { read: readDonePending, watch: watchDonePending } = donePending;

async function tellDone(orderId: string): Promise<void> {
  const [claims, id] = claimsOf(orderId);

  try {
    await claims.end(id);
  } catch (error) {
    // Nobody will print an order again that is gone.
    if (failedAnswer(error).status !== 404) {
      reportError("externalOrderPrinting:done", error);
      throw error;
    }
  }

  donePending.drop(orderId);
}

/**
 * Whether this till takes up a ticket that any till may print. Not while it has it already, or is asking for it: two
 * events may tell of the same one.
 */
export const takeUp = (ticketId: string): boolean =>
  !donePending.read().includes(ticketId) &&
  findKitchenRetry(ticketId) === undefined &&
  kitchenPrintClaims.claim(ticketId);

/** The next pass tells what the server does not hear now. */
const leaveToNextPass = () => undefined;

/**
 * Tells the server that the ticket is out. That stands on the device before anything else is done: if the till is
 * switched off now, the server would let another till print the order again.
 */
export async function markKitchenPrintDone(orderId: string): Promise<void> {
  if (!donePending.put(orderId))
    reportError("externalOrderPrinting:donePending", new Error("The device's storage refused the list"));

  await retry(() => tellDone(orderId), { attempts: 3, delayMs: () => 1000 }).catch(leaveToNextPass);
}

/** Tells the server what it could not hear before. */
export async function tellDonePending(): Promise<void> {
  for (const orderId of donePending.read()) await tellDone(orderId).catch(leaveToNextPass);
}
