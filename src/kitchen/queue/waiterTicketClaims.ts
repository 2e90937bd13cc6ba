import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { askAdditions, getClient } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { asRecord, isRecord } from "@/core/lib/json";
import { retry } from "@/core/lib/retry";
import { storedRecords } from "@/core/lib/storedRecords";

/** How the server is asked for the tickets of one kind: it lets one till print each. */
export interface TicketClaims {
  /** With a token it is this till's. */
  ask: (id: string) => Promise<{ token?: string | undefined; isPrinted: boolean; ticket?: unknown; at?: unknown }>;
  /** This till is still at it. */
  keep: (id: string, token: string) => Promise<unknown>;
  /** Any other till may print it. */
  giveBack: (id: string, token: string) => Promise<unknown>;
  /** Nobody prints it any more. */
  end: (id: string) => Promise<unknown>;
}

export const TABLE_BILL_EVENTS_PATH = "/api/admin/table-bill-events";

const eventPath = (eventId: string) => `${TABLE_BILL_EVENTS_PATH}/${encodeURIComponent(eventId)}`;
const claimPath = (eventId: string) => `${eventPath(eventId)}/kitchen-claim`;

/** Whether the server may have granted a claim that failed. */
export const mayBeGranted = (error: unknown): boolean => ["unanswered", "broken"].includes(readFailure(error).kind);

interface Unreleased {
  eventId: string;
  since: number;
  /** A page is asking for it, or was closed before it had the answer. */
  isAsked?: boolean;
}

const isUnreleased = (value: unknown): value is Unreleased =>
  isRecord(value) && typeof value.eventId === "string" && typeof value.since === "number";

/**
 * Tickets that this till may have claimed without hearing of it, or could not return: a plain server counts them as
 * printed until they are returned.
 */
const unreleased = storedRecords("caisse_kitchen_unreleased_claims", isUnreleased, ({ eventId }) => eventId);
const RETURNABLE_MS = 2 * 3_600_000;

/** The tickets that this page is asking for, or was granted and has not given back. */
const claimed = new Set<string>();

async function giveBack(eventId: string): Promise<void> {
  claimed.delete(eventId);
  const known = unreleased.read().find((entry) => entry.eventId === eventId);
  unreleased.put({ eventId, since: known?.since ?? Date.now() });

  try {
    await getClient().delete(claimPath(eventId));
    unreleased.drop(eventId);
  } catch (error) {
    if (readFailure(error).kind === "refused") unreleased.drop(eventId);
    throw error;
  }
}

/** Lets another till print the ticket. */
export const releaseKitchenClaim = (eventId: string): Promise<void> =>
  giveBack(eventId).catch((error: unknown) => reportError("waiterKitchenTickets:release", error));

/** Another window may still be asking for a younger one. */
const LEFT_MS = 10_000;

// The next page returns what this one may be granted, before it asks for the same.
globalThis.addEventListener?.("pagehide", () => {
  for (const { eventId, since } of unreleased.read()) if (claimed.has(eventId)) unreleased.put({ eventId, since });
});

const isForgotten = ({ eventId, since, isAsked }: Unreleased): boolean =>
  !claimed.has(eventId) && (!isAsked || Math.abs(Date.now() - since) > LEFT_MS);

export const hasForgottenClaims = (): boolean => unreleased.read().some(isForgotten);

const isStillForgotten = (eventId: string): boolean =>
  unreleased.read().some((entry) => entry.eventId === eventId && isForgotten(entry));

export async function releaseForgottenClaims(): Promise<void> {
  for (const { eventId, since } of unreleased.read().filter(isForgotten)) {
    if (Date.now() - since > RETURNABLE_MS) unreleased.drop(eventId);
    else if (isStillForgotten(eventId)) await releaseKitchenClaim(eventId);
  }
}

/** A lost answer costs a moment, not the ticket; nor does a page that is closed before it hears one. */
const ask: TicketClaims["ask"] = async (eventId) => {
  const config = { headers: { "idempotency-key": uuid() } };
  let isAsked = false;

  const post = async () => {
    // Our back end gives the same answer again. A plain server would refuse the ticket to the very till that has it.
    if (isAsked ? !knowsAdditions() : isStillForgotten(eventId)) await giveBack(eventId);
    isAsked = true;
    claimed.add(eventId);
    unreleased.put({ eventId, since: Date.now(), isAsked: true });
    return getClient().post<unknown>(claimPath(eventId), undefined, config);
  };

  try {
    const { data } = await retry(post, { attempts: 3, delayMs: () => 300, isWorthIt: mayBeGranted });
    const { granted, ticket, at, alreadyPrinted } = asRecord(asRecord(data).data);
    // Whoever asked writes the ticket down at once.
    unreleased.drop(eventId);
    if (granted !== true) claimed.delete(eventId);
    // To a plain server a ticket that some till has taken is printed.
    if (granted !== true) return { isPrinted: alreadyPrinted === true || !knowsAdditions() };
    return { token: eventId, isPrinted: false, ticket, at };
  } catch (error) {
    // The server may have given the ticket to this till. Without returning it, nobody would print it.
    if (mayBeGranted(error)) await releaseKitchenClaim(eventId);
    else {
      unreleased.drop(eventId);
      claimed.delete(eventId);
    }

    throw error;
  }
};

const keep = (eventId: string): Promise<unknown> => getClient().post(claimPath(eventId));

/** A plain server knows it of a ticket that stays taken. */
async function end(eventId: string): Promise<void> {
  unreleased.drop(eventId);
  if (await askAdditions()) await getClient().post(`${eventPath(eventId)}/kitchen-done`);
  else if (!claimed.has(eventId)) await keep(eventId);
  claimed.delete(eventId);
}

/** What waiters send with their app, and what our back end writes of changes. */
export const waiterTickets: TicketClaims = { ask, keep, giveBack: releaseKitchenClaim, end };
