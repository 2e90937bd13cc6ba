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
    const config = { headers: { ours: { "idempotency-key": uuid() } } };
    const { data } = await doOnce(() => getClient().post<unknown>(path(orderId, "claim"), undefined, config), {
      attempts: 3,
      delayMs: () => 300,
    });
    const { granted, token, alreadyPrinted } = asRecord(asRecord(data).data);
    return { token: granted === true ? asText(token) : undefined, isPrinted: alreadyPrinted === true };
  },
  keep: (orderId, token) => getClient().post(path(orderId, "claim"), { ours: { token } }),
  giveBack: (orderId, token) => getClient().delete(path(orderId, "claim"), { data: { token } }),
  end: (orderId) => getClient().post(path(orderId, "done")),
};

/** When a till stops after it has claimed a ticket, the server gives it to another one after this time. */
export const CLAIM_LIFE_MS = 125_000;
const ASK_AGAIN_MS = 2000;
/** By then another till that has the ticket has printed it, or given it back. */
const OTHERS_MS = 15_000;

/**
 * A claim that a page asks for, or whose answer was lost, be it with the page. A plain server may have granted it: then
 * it never tells its token again, and keeps it for ever.
 */
interface UnheardClaim {
  orderId: string;
  /** "refused": once since. */
  step: "asked" | "refused";
}

const isUnheardClaim = (value: unknown): value is UnheardClaim =>
  isRecord(value) && typeof value.orderId === "string" && typeof value.step === "string";

const unheard = storedRecords("caisse_kitchen_unheard_claims", isUnheardClaim, ({ orderId }) => orderId, { most: 200 });

/** This till's, without a token where that was lost; printed elsewhere; or worth asking for again after a while. */
type OrderClaim = { token?: string | undefined } | "printed" | { againMs: number; error?: unknown };

export async function claimOrderTicket(orderId: string): Promise<OrderClaim> {
  const before = unheard.read().find((claim) => claim.orderId === orderId)?.step;
  if (!before && !knowsAdditions()) unheard.put({ orderId, step: "asked" });

  try {
    const { token, isPrinted } = await orderTickets.ask(orderId);

    if (before === "asked" && !token && !isPrinted) {
      unheard.put({ orderId, step: "refused" });
      return { againMs: OTHERS_MS };
    }

    unheard.drop(orderId);
    if (isPrinted) return "printed";
    // Refused twice, and printed by nobody: it is the one whose answer was lost.
    return token || before ? { token } : { againMs: CLAIM_LIFE_MS };
  } catch (error) {
    if (before) return { againMs: CLAIM_LIFE_MS, error };
    if (!knowsAdditions() && mayBeGranted(error)) return { againMs: ASK_AGAIN_MS, error };
    unheard.drop(orderId);
    return { againMs: CLAIM_LIFE_MS, error };
  }
}
