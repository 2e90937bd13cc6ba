import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { asRecord } from "@/core/lib/json";
import { retry } from "@/core/lib/retry";

export const TABLE_BILL_EVENTS_PATH = "/api/admin/table-bill-events";

const claimPath = (eventId: string) => `${TABLE_BILL_EVENTS_PATH}/${encodeURIComponent(eventId)}/kitchen-claim`;

/** Tickets that this till holds and could not return to the server: no other till can print them until they are returned. */
const unreleased = new Set<string>();

/** Lets another till print the ticket. */
export async function releaseKitchenClaim(eventId: string): Promise<void> {
  try {
    await getClient().delete(claimPath(eventId));
  } catch (error) {
    if (failedAnswer(error).status === undefined) unreleased.add(eventId);
    reportError("waiterKitchenTickets:release", error);
  }
}

export const hasForgottenClaims = (): boolean => unreleased.size > 0;

export async function releaseForgottenClaims(): Promise<void> {
  const eventIds = [...unreleased];
  unreleased.clear();
  for (const eventId of eventIds) await releaseKitchenClaim(eventId);
}

export type WaiterTicketClaim = { granted: true; ticket: unknown; at: unknown } | { granted: false; alreadyPrinted: boolean };

/** Asks for the ticket: one till gets it, with what stands on it. */
export async function claimWaiterTicket(eventId: string): Promise<WaiterTicketClaim> {
  // Asked again under the same key, the server gives the same answer: a lost one costs a moment, not the ticket.
  const config = { headers: { "idempotency-key": uuid() } };
  const hasNoAnswer = (error: unknown) => failedAnswer(error).status === undefined;
  try {
    const { data } = await retry(() => getClient().post<unknown>(claimPath(eventId), undefined, config), { attempts: 3, delayMs: () => 300, isWorthIt: hasNoAnswer });
    const { granted, ticket, at, alreadyPrinted } = asRecord(asRecord(data).data);
    return granted === true ? { granted, ticket, at } : { granted: false, alreadyPrinted: alreadyPrinted === true };
  } catch (error) {
    // The server may have given the ticket to this till. Without returning it, nobody would print it.
    if (hasNoAnswer(error)) await releaseKitchenClaim(eventId);
    throw error;
  }
}
