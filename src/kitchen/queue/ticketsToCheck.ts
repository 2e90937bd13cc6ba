import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { toast } from "@/core/notify/notifStore";
import { signedInRestaurant } from "@/core/session/authStore";
import { tr } from "@/i18n";
import type { KitchenTicketJob } from "@/kitchen/tickets/kitchenPlanner";
import type { KitchenRetryEntry } from "./kitchenRetryQueue";

interface ToCheck {
  id: string;
  /** What messages call the order. */
  label: string;
  at: number;
  restaurantId: string | undefined;
}

/** Papers that a printer was given and did not confirm, each with the copies that may be missing. */
export interface PapersToCheck extends ToCheck {
  papers: readonly KitchenTicketJob[];
}

/** A whole ticket: too old for anybody to wait for it, or perhaps out already. */
export interface TicketGivenUp extends ToCheck {
  ticket: KitchenRetryEntry;
}

/** What the till does nothing more about by itself: somebody has to look at the kitchen's printer. */
export type TicketToCheck = PapersToCheck | TicketGivenUp;

const isTicketToCheck = (value: unknown): value is TicketToCheck =>
  isRecord(value) && typeof value.id === "string" && (Array.isArray(value.papers) || isRecord(value.ticket));
const tickets = storedRecords("caisse_kitchen_tickets_to_check", isTicketToCheck, ({ id }) => id, { most: 50 });

export const readTicketsToCheck = tickets.read;
/** Of one ticket: the papers that a printer did not confirm. */
export const papersToCheckOf = (ticketId: string): TicketToCheck[] =>
  tickets.read().filter(({ id }) => id.startsWith(`${ticketId}|`));
export const watchTicketsToCheck = tickets.watch;
export const dropTicketToCheck = tickets.drop;

export const zonesOf = (papers: readonly KitchenTicketJob[]): string =>
  [...new Set(papers.map(({ routeName }) => routeName))].join(", ");

/** After another try, these papers of a ticket may still be missing. */
export function keepMissingPapers(ticket: PapersToCheck, papers: readonly KitchenTicketJob[]): void {
  if (papers.length > 0) tickets.put({ ...ticket, papers });
  else tickets.drop(ticket.id);
}

export const sayToCheck = (label: string, papers: readonly KitchenTicketJob[]): void =>
  toast(
    tr(
      "Imprimante sans confirmation pour : {{p0}}. Vérifie que le bon de la commande {{p1}} est sorti ; s'il manque, réimprime-le depuis la commande.",
      { p0: zonesOf(papers), p1: label },
    ),
    "error",
  );

/** A printer received these papers and did not confirm them: asks the staff to check whether they came out. */
export function askToCheckTicket(label: string, orderId: string, papers: readonly KitchenTicketJob[]): void {
  const id = `${orderId}|${zonesOf(papers)}`;
  const known = tickets.read().find((ticket) => ticket.id === id);
  // Of two copies for one zone, the other may be missing since an earlier try.
  const missing = [...(known && "papers" in known ? known.papers : []), ...papers];
  tickets.put({ id, label, papers: missing, at: Date.now(), restaurantId: signedInRestaurant() });
  sayToCheck(label, papers);
}

/** From now on a person decides whether the ticket is printed. */
export function giveUpTicket(ticket: KitchenRetryEntry): void {
  const { orderId, label, restaurantId, state } = ticket;
  tickets.put({ id: orderId, label, ticket, at: Date.now(), restaurantId });
  toast(
    state.step === "doubted"
      ? tr("Bon cuisine de la commande {{p0}} peut-être déjà sorti : vérifie en cuisine, et imprime-le s'il manque.", {
          p0: label,
        })
      : tr("Bon cuisine de la commande {{p0}} toujours pas imprimé : imprime-le depuis la liste des commandes.", {
          p0: label,
        }),
    "error",
  );
}
