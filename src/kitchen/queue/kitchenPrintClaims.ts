import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { doOnce } from "@/core/http/doOnce";
import { failedAnswer } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { asRecord, asText } from "@/core/lib/json";
import { retry } from "@/core/lib/retry";
import { storedRecords } from "@/core/lib/storedRecords";
import { claimWaiterTicket, endWaiterTicket, keepWaiterTicket, releaseKitchenClaim } from "./waiterTicketClaims";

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

const path = (orderId: string, action: "claim" | "done") =>
  `/api/orders/${encodeURIComponent(orderId)}/kitchen-print-${action}`;

const WAITER_PREFIX = "waiter-";

/** The ticket that a waiter sent with this event. */
export const waiterTicketId = (eventId: string): string => WAITER_PREFIX + eventId;

const waiterEventOf = (orderId: string): string | undefined =>
  orderId.startsWith(WAITER_PREFIX) ? orderId.slice(WAITER_PREFIX.length) : undefined;

/** Asks the server for the right to print: one till gets it. */
export async function claimPrint(orderId: string): Promise<{ token?: string; alreadyPrinted: boolean }> {
  const eventId = waiterEventOf(orderId);

  if (eventId) {
    const claim = await claimWaiterTicket(eventId);

    // To a plain server a ticket that some till has taken is printed.
    return claim.granted
      ? { token: eventId, alreadyPrinted: false }
      : { alreadyPrinted: claim.alreadyPrinted || !knowsAdditions() };
  }

  const config = { headers: { "idempotency-key": uuid() } };
  const { data } = await doOnce(() => getClient().post<unknown>(path(orderId, "claim"), undefined, config), {
    attempts: 3,
    delayMs: () => 300,
  });
  const { granted, token, alreadyPrinted } = asRecord(asRecord(data).data);
  const given = granted === true ? asText(token) : undefined;
  return { ...(given ? { token: given } : {}), alreadyPrinted: alreadyPrinted === true };
}

/**
 * Tells our back end that this till is still at it: after two minutes it would give the ticket to another till as well.
 */
export async function keepPrint(orderId: string, token: string): Promise<void> {
  if (!knowsAdditions()) return;
  const eventId = waiterEventOf(orderId);

  try {
    await (eventId ? keepWaiterTicket(eventId) : getClient().post(path(orderId, "claim"), { token }));
  } catch (error) {
    reportError("externalOrderPrinting:keep", error);
  }
}

/** Leaves the ticket to whichever till asks for it next. */
export async function releasePrint(orderId: string, token: string): Promise<void> {
  const eventId = waiterEventOf(orderId);
  if (eventId) return releaseKitchenClaim(eventId);

  try {
    await getClient().delete(path(orderId, "claim"), { data: { token } });
  } catch (error) {
    reportError("externalOrderPrinting:release", error);
  }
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
  const eventId = waiterEventOf(orderId);

  try {
    await (eventId ? endWaiterTicket(eventId) : getClient().post(path(orderId, "done")));
  } catch (error) {
    // Nobody will print an order again that is gone.
    if (failedAnswer(error).status !== 404) {
      reportError("externalOrderPrinting:done", error);
      throw error;
    }
  }

  donePending.drop(orderId);
}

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
