import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { asRecord } from "@/core/lib/json";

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

/** Asks for the ticket: one till gets it, with what stands on it. */
export async function claimWaiterTicket(eventId: string): Promise<{ ticket: unknown; at: unknown } | undefined> {
  try {
    const { data } = await getClient().post<unknown>(claimPath(eventId));
    const { granted, ticket, at } = asRecord(asRecord(data).data);
    return granted === true ? { ticket, at } : undefined;
  } catch (error) {
    // The server may have given the ticket to this till. Without returning it, nobody would print it.
    if (failedAnswer(error).status === undefined) await releaseKitchenClaim(eventId);
    throw error;
  }
}
