/**
 * Every kitchen ticket goes through here, waits in `kitchenRetryQueue` and is shown by `kitchenBacklog`. What changes
 * an order comes out after its first ticket (`waitingBefore`). A table's lines that no answer came for are in
 * `kitchen/table/openTableSends`.
 */
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { kitchenPrintClaims, releasePrint } from "./kitchenPrintClaims";
import { getKitchenPrinter, type KitchenPrinter } from "./kitchenPrinter";
import { markKitchenPrintDone, printWhatWaitsBefore } from "./kitchenRetries";
import {
  addDonePending,
  addKitchenRetry,
  isAfterOthers,
  type KitchenRetryEntry,
  readKitchenRetryQueue,
  removeKitchenRetry,
} from "./kitchenRetryQueue";
import { printNoted, whilePrinting } from "./printProgress";

export interface KitchenTicket {
  /** Names the ticket in the queue. */
  orderId: string;
  /** What messages call the order. */
  label: string;
  order: KitchenOrder;
  /** The server's permission to print it. A ticket without one is this till's own. */
  token?: string;
}

/** How often a print is tried before the queue goes on with it. */
export type FirstTries = (print: () => Promise<void>) => Promise<unknown>;

const restaurantId = () => authStore.getState().user?.restaurantId;

/** A ticket of this till that may be out already. */
export const doubtedTicket = (order: KitchenOrder, label: string): KitchenRetryEntry => ({
  orderId: order.id,
  label,
  order,
  restaurantId: restaurantId(),
  printedRoutes: [],
  owned: true,
  isDoubted: true,
  firstFailedAt: Date.now(),
  attempts: 0,
  nextAttemptAt: 0,
});

/** Writes a ticket down before anything is tried: a page that closes from here on leaves it to the next one. */
export function keepTicket({ token, ...ticket }: KitchenTicket): void {
  addKitchenRetry({
    ...ticket,
    restaurantId: restaurantId(),
    printedRoutes: [],
    isFirstTry: true,
    ...(token ? { token } : { owned: true }),
  });
}

/**
 * Prints a ticket that stands in the queue. Fails with the last error when the first tries did not bring all of it out;
 * the queue then goes on with the copies that are missing.
 */
export async function printKeptTicket(
  { token, ...ticket }: KitchenTicket,
  printer: KitchenPrinter,
  tries: FirstTries = printer.retryPrint,
): Promise<void> {
  const { orderId } = ticket;
  let { order } = ticket;
  // One set for all tries: a copy that is out is not printed again because its neighbour failed.
  const printed = printer.createPrintedCopySet();

  const print = async () => {
    if (order.kitchenModification || order.kitchenCancellation) {
      await printWhatWaitsBefore(orderId);
      // What was cancelled before its own ticket came out has left this one.
      order = readKitchenRetryQueue().find((entry) => entry.orderId === orderId)?.order ?? order;
      if (order.items.length === 0) return undefined;
    }

    return tries(() => printNoted(orderId, order, printer, printed));
  };

  try {
    await whilePrinting(orderId, print);
  } catch (error) {
    // Another till would print all of it: once some copies are out, the others are this till's alone.
    const isOurs = printed.size > 0 || isAfterOthers(orderId);
    addKitchenRetry({
      ...ticket,
      order,
      restaurantId: restaurantId(),
      printedRoutes: [...printed],
      ...(token && !isOurs ? {} : { owned: true }),
    });

    if (token && isOurs) await markKitchenPrintDone(orderId);
    else if (token) {
      kitchenPrintClaims.forget(orderId);
      await releasePrint(orderId, token);
    }

    throw error;
  }

  // Before the entry goes: a till switched off in between would print the ticket anew.
  if (token) addDonePending(orderId);
  removeKitchenRetry(orderId);
  if (token) await markKitchenPrintDone(orderId);
}

/** Prints the ticket that starts an order of this till, of the counter or a table. Fails like `printKeptTicket`. */
export async function printOwnTicket(
  order: KitchenOrder,
  label = getDisplayOrderNumber(order),
  tries?: FirstTries,
): Promise<void> {
  const ticket: KitchenTicket = { orderId: order.id, label, order };
  keepTicket(ticket);
  const printer = await getKitchenPrinter();
  if (printer && printer.planKitchenTickets(order).length > 0) return printKeptTicket(ticket, printer, tries);
  // No printer of this till will ever take it: there is nothing to wait for.
  removeKitchenRetry(ticket.orderId);
  if (!printer) throw new Error(tr("Impression cuisine indisponible sur cette plateforme"));
  throw new Error(tr("Aucune imprimante cuisine configuree pour cette commande"));
}
