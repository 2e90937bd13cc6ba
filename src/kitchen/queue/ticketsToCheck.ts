import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { toast } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import type { KitchenTicketJob } from "@/kitchen/tickets/kitchenPlanner";
import type { KitchenRetryEntry } from "./kitchenRetryQueue";

/** A ticket that the till does nothing more about by itself: somebody has to look at the kitchen's printer. */
export interface TicketToCheck {
  id: string;
  /** What messages call the order. */
  label: string;
  at: number;
  restaurantId?: string | undefined;
  /** The zones whose printer did not confirm their copy. */
  zones?: string;
  /** What that printer was given, each with the copies that may be missing. Older records have none. */
  papers?: readonly KitchenTicketJob[];
  /** A ticket that could not be printed for so long that nobody waits for the dishes any more. */
  ticket?: KitchenRetryEntry;
}

const MAX_KEPT = 50;

const isTicketToCheck = (value: unknown): value is TicketToCheck =>
  isRecord(value) && typeof value.id === "string" && typeof value.label === "string" && typeof value.at === "number";
const tickets = storedRecords("caisse_kitchen_tickets_to_check", isTicketToCheck, ({ id }) => id, { most: MAX_KEPT });

export const readTicketsToCheck = tickets.read;
export const watchTicketsToCheck = tickets.watch;
export const dropTicketToCheck = tickets.drop;

export const zonesOf = (papers: readonly KitchenTicketJob[]): string =>
  [...new Set(papers.map(({ routeName }) => routeName))].join(", ");

/** After another try, these papers of a ticket may still be missing. */
export function keepMissingPapers(ticket: TicketToCheck, papers: readonly KitchenTicketJob[]): void {
  if (papers.length > 0) tickets.put({ ...ticket, zones: zonesOf(papers), papers });
  else tickets.drop(ticket.id);
}

export const sayToCheck = (zones: string, label: string): void =>
  toast(
    tr(
      "Imprimante sans confirmation pour : {{p0}}. Vérifie que le bon de la commande {{p1}} est sorti ; s'il manque, réimprime-le depuis la commande.",
      { p0: zones, p1: label },
    ),
    "error",
  );

/**
 * The printer received the copies of these zones and did not confirm them. Asks the staff to check whether they came
 * out.
 */
export function askToCheckTicket(
  zones: string,
  label: string,
  orderId: string,
  papers: readonly KitchenTicketJob[] = [],
): void {
  const id = `${orderId}|${zones}`;
  // Of two copies for one zone, the other may be missing since an earlier try.
  const missing = [...(tickets.read().find((ticket) => ticket.id === id)?.papers ?? []), ...papers];

  tickets.put({
    id,
    label,
    zones,
    ...(missing.length > 0 ? { papers: missing } : {}),
    at: Date.now(),
    restaurantId: authStore.getState().user?.restaurantId,
  });
  sayToCheck(zones, label);
}

/**
 * Stops trying to print a ticket that has become too old, or that may be out already, and asks the staff to see to it.
 */
export function giveUpTicket(ticket: KitchenRetryEntry): void {
  const { orderId, label, restaurantId, isDoubted } = ticket;
  tickets.put({ id: orderId, label, ticket, at: Date.now(), restaurantId });
  toast(
    isDoubted
      ? tr("Bon cuisine de la commande {{p0}} peut-être déjà sorti : vérifie en cuisine, et imprime-le s'il manque.", {
          p0: label,
        })
      : tr("Bon cuisine de la commande {{p0}} toujours pas imprimé : imprime-le depuis la liste des commandes.", {
          p0: label,
        }),
    "error",
  );
}
