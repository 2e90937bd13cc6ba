import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { doOnce } from "@/core/http/doOnce";
import { uuid } from "@/core/lib/ids";
import { asRecord, asText, isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { mayBeGranted, type TicketClaims } from "./waiterTicketClaims";

const path = (orderId: string, action: "claim" | "done") =>
  `/api/orders/${encodeURIComponent(orderId)}/kitchen-print-${action}`;

/** The tickets of orders that customers place without a till. */
export const orderTickets: TicketClaims = {
  ask: async (orderId) => {
    const config = { headers: { "idempotency-key": uuid() } };
    const { data } = await doOnce(() => getClient().post<unknown>(path(orderId, "claim"), undefined, config), {
      attempts: 3,
      delayMs: () => 300,
    });
    const { granted, token, alreadyPrinted } = asRecord(asRecord(data).data);
    return { token: granted === true ? asText(token) : undefined, isPrinted: alreadyPrinted === true };
  },
  keep: (orderId, token) => getClient().post(path(orderId, "claim"), { token }),
  giveBack: (orderId, token) => getClient().delete(path(orderId, "claim"), { data: { token } }),
  end: (orderId) => getClient().post(path(orderId, "done")),
};

/** When a till stops after it has claimed a ticket, the server gives it to another one after this time. */
export const CLAIM_LIFE_MS = 125_000;
const ASK_AGAIN_MS = 2000;
/** By then another till that has the ticket has printed it, or given it back. */
const OTHERS_MS = 15_000;

interface UnheardClaim {
  orderId: string;
  /** How often it was refused since. */
  refused: number;
}

const isUnheardClaim = (value: unknown): value is UnheardClaim =>
  isRecord(value) && typeof value.orderId === "string" && typeof value.refused === "number";

/**
 * The claims that a page asks for, or whose answer was lost, be it with the page. A plain server may have granted them:
 * then it never tells their token again, and keeps them for ever.
 */
const unheard = storedRecords("caisse_kitchen_unheard_claims", isUnheardClaim, ({ orderId }) => orderId, { most: 200 });

/** This till's, without a token where that was lost; printed elsewhere; or worth asking for again after a while. */
type OrderClaim = { token?: string | undefined } | "printed" | { againMs: number; error?: unknown };

export async function claimOrderTicket(orderId: string): Promise<OrderClaim> {
  const refused = unheard.read().find((claim) => claim.orderId === orderId)?.refused;
  if (refused === undefined && !knowsAdditions()) unheard.put({ orderId, refused: 0 });

  try {
    const { token, isPrinted } = await orderTickets.ask(orderId);

    // Refused twice, and printed by nobody: it is the one whose answer was lost.
    if (!token && !isPrinted && !refused) {
      if (refused === 0) unheard.put({ orderId, refused: 1 });
      else unheard.drop(orderId);
      return { againMs: refused === 0 ? OTHERS_MS : CLAIM_LIFE_MS };
    }

    unheard.drop(orderId);
    return isPrinted ? "printed" : { token };
  } catch (error) {
    const isNew = !knowsAdditions() && mayBeGranted(error) && refused === undefined;
    if (!isNew && refused === undefined) unheard.drop(orderId);
    return { againMs: isNew ? ASK_AGAIN_MS : CLAIM_LIFE_MS, error };
  }
}
