/**
 * Every ticket that starts an order of this till begins here, and waits in `kitchenRetryQueue` until it is out. See
 * docs/kitchen.md for its way.
 */
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { tr } from "@/i18n";
import { isTicketOut, noteTimes } from "@/kitchen/tickets/cooksOfOrder";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { getKitchenPrinter } from "./kitchenPrinter";
import { printKeptTicket } from "./kitchenRetries";
import { keepTicket, type KitchenRetryEntry, newTicket, removeKitchenRetry } from "./kitchenRetryQueue";
import { type FirstTries, whilePrinting } from "./tryTicket";

/** A ticket of this till that may be out already. */
export const doubtedTicket = (order: KitchenOrder, label: string): KitchenRetryEntry => ({
  ...newTicket(order, label),
  state: { step: "doubted" },
});

/**
 * An order that is cooked once it is paid. Its cooks may have a ticket of it all the same: a card had paid, and then a
 * colleague changed the order before the server could book that, or somebody has asked for the paper.
 */
export const asPaidTicket = <T extends KitchenOrder>(order: T): T =>
  isTicketOut(order.id) ? { ...order, isReprint: "perhaps" } : order;

/** Prints the ticket that starts an order of this till, of the counter or a table. Fails like `printKeptTicket`. */
export function printOwnTicket(
  order: KitchenOrder,
  label = getDisplayOrderNumber(order),
  tries?: FirstTries,
): Promise<void> {
  keepTicket(newTicket(order, label));
  noteTimes(order, order.createdAt);

  // From here on: a page that is closed while it still loads what prints would keep the ticket for a minute.
  return whilePrinting(order.id, async () => {
    const printer = await getKitchenPrinter();
    if (printer && printer.planKitchenTickets(order).length > 0) return printKeptTicket(order.id, printer, tries);

    // No printer of this till will ever take it: there is nothing to wait for.
    removeKitchenRetry(order.id);
    if (!printer) throw new Error(tr("Impression cuisine indisponible sur cette plateforme"));
    throw new Error(tr("Aucune imprimante cuisine configuree pour cette commande"));
  });
}
