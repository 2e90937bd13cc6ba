import { rememberSale } from "@/core/adminQueue/adminReplay";
import { CreationWaits } from "@/core/adminQueue/beforeOrders";
import { reportError } from "@/core/errors/reportError";
import { createPause } from "@/core/lib/wait";
import { notifStore } from "@/core/notify/notifStore";
import { replaceCachedOrder } from "@/core/orders/service/orderCaches";
import { isOrderNotReady } from "@/core/payments/paymentRules";
import { signedInRestaurant } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { readFailure, retryAfterMs } from "../http/failures";
import type { OfflineSaleEntry } from "./offlineQueues";
import { sendOfflineSale } from "./sendOfflineSale";
import { tellSaleSent } from "./sentSales";

const MAX_SERVER_FAILURES = 5;
const MAX_CONSECUTIVE_FAILURES = 3;
export const OFFLINE_RETRY_DELAY_MS = 30_000;
/** Short at first: a network that returns may fail a moment longer, and the sales follow it at once. */
const FIRST_SILENCE_PAUSE_MS = 1000;

/** Why the server refused a sale, in its own words. */
export function offlineRejectionReason(error: unknown): string {
  const { status, code, message } = readFailure(error);
  return [status, code, message].filter(Boolean).join(" ") || "Refus serveur";
}

/** The queue as a replay sees it. */
export interface WaitingSales {
  /** The restaurant's sales, oldest first. */
  waiting: (restaurant: string | undefined) => OfflineSaleEntry[];
  arrived: (id: string) => void;
  refused: (id: string, reason: string) => void;
  failed: (id: string, serverFailures: number) => void;
}

/** Sends the waiting sales one after the other, and decides after each failure what it means for those behind. */
export function createSaleReplay(sales: WaitingSales) {
  /** The server asked for patience, failed on a sale or left it unanswered: until then nobody starts a run. */
  const pause = createPause();
  /** In how many runs a sale got no answer. */
  const silentRuns = new Map<string, number>();

  const pauseAfter = (error: unknown) => pause.begin(retryAfterMs(error) ?? OFFLINE_RETRY_DELAY_MS);

  const refuse = (entry: OfflineSaleEntry, error: unknown) => {
    sales.refused(entry.id, offlineRejectionReason(error));
    notifStore
      .getState()
      .addNotif(
        tr(
          "Une vente hors-ligne a ete refusee par le serveur. Elle reste conservee sur cette caisse, sans suppression : contactez le support avant de vider les donnees de l'application.",
        ),
        "error",
      );
  };

  /** The server failed on this very sale. After too many times it is put aside, so that it holds back no other. */
  const afterServerFailure = (entry: OfflineSaleEntry, error: unknown): "next" | "stop" => {
    const serverFailures = (entry.serverFailures ?? 0) + 1;

    if (serverFailures >= MAX_SERVER_FAILURES) {
      refuse(entry, error);
      return "next";
    }

    sales.failed(entry.id, serverFailures);
    pauseAfter(error);
    return "stop";
  };

  const afterFailure = (entry: OfflineSaleEntry, error: unknown, failuresInRow: number): "next" | "again" | "stop" => {
    switch (readFailure(error).kind) {
      case "session":
        return "stop";
      case "busy":
        pauseAfter(error);
        return "stop";
      case "broken":
        return afterServerFailure(entry, error);
      case "refused":
        if (isOrderNotReady(error)) return afterServerFailure(entry, error);
        refuse(entry, error);
        return "next";

      case "unanswered": {
        if (error instanceof CreationWaits) return "next";
        // The same sale again, not the next one: sales must arrive in the order in which they were made.
        if (failuresInRow < MAX_CONSECUTIVE_FAILURES) return "again";

        const runs = (silentRuns.get(entry.id) ?? 0) + 1;
        silentRuns.set(entry.id, runs);
        // Other calls may be answered all the time, and each answer asks for a run.
        pause.begin(Math.min(FIRST_SILENCE_PAUSE_MS * 2 ** (runs - 1), OFFLINE_RETRY_DELAY_MS));
        // Runs start when the server answers: a sale to which it never does must not hold back all the others.
        return runs < MAX_SERVER_FAILURES ? "stop" : "next";
      }
    }
  };

  return {
    pause,
    run: async (restaurant: string | undefined, hasLock: () => boolean): Promise<void> => {
      const tried = new Set<string>();
      let failuresInRow = 0;
      const isOurs = () => signedInRestaurant() === restaurant;

      for (;;) {
        const entry = sales.waiting(restaurant).find(({ id }) => !tried.has(id));
        if (!entry || !isOurs() || !hasLock()) return;

        try {
          const order = await sendOfflineSale(entry);
          if (isOurs()) replaceCachedOrder(entry.id, order);
          await rememberSale(entry.id, entry.payload.items, order).catch((error: unknown) =>
            reportError("OfflineSync:saleIds", error),
          );
          tellSaleSent(entry.id, order);
          sales.arrived(entry.id);
          silentRuns.delete(entry.id);
          failuresInRow = 0;
        } catch (error) {
          reportError("OfflineSync:orderReplayFailed", error);
          // Halfway through a change of restaurant, a refusal is about the new session and not about the sale.
          if (!isOurs()) return;

          failuresInRow += 1;
          const next = afterFailure(entry, error, failuresInRow);
          if (next === "stop") return;
          if (next === "again") continue;

          failuresInRow = 0;
        }

        tried.add(entry.id);
      }
    },
  };
}
