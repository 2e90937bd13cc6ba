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

/** Names this page among the windows of the till, and those that come after it. */
const PAGE = uuid();

/** A ticket that this till has asked for: a plain server counts it as printed until it is returned. */
interface Claim {
  eventId: string;
  /** "asked": the page may be closed before it hears the answer. */
  step: "asked" | "granted" | "to return";
  page: string;
  since: number;
}

const isClaim = (value: unknown): value is Claim =>
  isRecord(value) && typeof value.eventId === "string" && typeof value.step === "string";

const claims = storedRecords("caisse_kitchen_unreleased_claims", isClaim, ({ eventId }) => eventId);
const claimOf = (eventId: string) => claims.read().find((claim) => claim.eventId === eventId);
const note = (eventId: string, step: Claim["step"]) =>
  void claims.put({ eventId, step, page: PAGE, since: Date.now() });
const RETURNABLE_MS = 2 * 3_600_000;

async function returnTicket(eventId: string): Promise<void> {
  if (claimOf(eventId)?.step !== "to return") note(eventId, "to return");

  try {
    await getClient().delete(claimPath(eventId));
    claims.drop(eventId);
  } catch (error) {
    if (readFailure(error).kind === "refused") claims.drop(eventId);
    throw error;
  }
}

const returning = new Map<string, Promise<void>>();

/** Once at a time: a second call that arrives late would free the ticket while this till prints it after all. */
function giveBack(eventId: string): Promise<void> {
  const way = returning.get(eventId) ?? returnTicket(eventId).finally(() => returning.delete(eventId));
  returning.set(eventId, way);
  return way;
}

/** Lets another till print the ticket. */
export const releaseKitchenClaim = (eventId: string): Promise<void> =>
  giveBack(eventId).catch((error: unknown) => reportError("waiterKitchenTickets:release", error));

/** Another window may still be asking for a younger one. */
const LEFT_MS = 10_000;

// The next page returns what this one may be granted, before it asks for the same.
globalThis.addEventListener?.("pagehide", () => {
  for (const { eventId, step, page } of claims.read())
    if (step === "asked" && page === PAGE) note(eventId, "to return");
});

const isForgotten = ({ step, page, since }: Claim): boolean =>
  step === "to return" || (step === "asked" && page !== PAGE && Math.abs(Date.now() - since) > LEFT_MS);

export const hasForgottenClaims = (): boolean => claims.read().some(isForgotten);

const isStillForgotten = (eventId: string): boolean => {
  const claim = claimOf(eventId);
  return claim !== undefined && isForgotten(claim);
};

export async function releaseForgottenClaims(): Promise<void> {
  for (const { eventId, since } of claims.read().filter(isForgotten)) {
    if (Date.now() - since > RETURNABLE_MS) claims.drop(eventId);
    else if (isStillForgotten(eventId)) await releaseKitchenClaim(eventId);
  }
}

/** A lost answer costs a moment, not the ticket; nor does a page that is closed before it hears one. */
const ask: TicketClaims["ask"] = async (eventId) => {
  const config = { headers: { ours: { "idempotency-key": uuid() } } };
  let isAsked = false;

  const post = async () => {
    // Our back end gives the same answer again. A plain server would refuse the ticket to the very till that has it.
    if (isAsked ? !knowsAdditions() : isStillForgotten(eventId)) await giveBack(eventId);
    isAsked = true;
    note(eventId, "asked");
    return getClient().post<unknown>(claimPath(eventId), undefined, config);
  };

  try {
    const { data } = await retry(post, { attempts: 3, delayMs: () => 300, isWorthIt: mayBeGranted });
    const { granted, ticket, at, alreadyPrinted } = asRecord(asRecord(data).data);

    if (granted === true) {
      // Whoever asked writes the ticket down at once.
      note(eventId, "granted");
      return { token: eventId, isPrinted: false, ticket, at };
    }

    claims.drop(eventId);
    // To a plain server a ticket that some till has taken is printed.
    return { isPrinted: alreadyPrinted === true || !knowsAdditions() };
  } catch (error) {
    // The server may have given the ticket to this till. Without returning it, nobody would print it.
    if (mayBeGranted(error)) await releaseKitchenClaim(eventId);
    else claims.drop(eventId);
    throw error;
  }
};

const keep = (eventId: string): Promise<unknown> => getClient().post(claimPath(eventId));

/** A plain server knows it of a ticket that stays taken. */
async function end(eventId: string): Promise<void> {
  const isOurs = claimOf(eventId)?.step === "granted";
  claims.drop(eventId);
  if (await askAdditions()) await getClient().post(`${eventPath(eventId)}/kitchen-done`);
  else if (!isOurs) await keep(eventId);
}

/** What waiters send with their app, and what our back end writes of changes. */
export const waiterTickets: TicketClaims = { ask, keep, giveBack: releaseKitchenClaim, end };
