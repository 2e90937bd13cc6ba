import { isChangeTicket } from "@/printing/model/kitchenOrder";
import { keepPrint, kitchenPrintClaims, markKitchenPrintDone, releasePrint } from "./kitchenPrintClaims";
import type { KitchenPrinter } from "./kitchenPrinter";
import {
  findKitchenRetry,
  type HandedCopy,
  inHand,
  type KitchenRetryEntry,
  noteFailure,
  notePrinting,
  removeKitchenRetry,
  retryKitchenPrintNow,
  waitingBefore,
} from "./kitchenRetryQueue";

/** The tickets that this page is printing, each with the end of that. */
const printing = new Map<string, Promise<unknown>>();

// Another window, or the page that comes next, goes on from what is noted.
globalThis.addEventListener?.("pagehide", () => [...printing.keys()].forEach(retryKitchenPrintNow));

/** The end of it, while this page is printing the ticket. */
export const printingHere = (orderId: string): Promise<unknown> | undefined => printing.get(orderId);

/** The server's permission, which a page of this till has at the moment. */
function tokenOf(orderId: string): string | undefined {
  const entry = findKitchenRetry(orderId);
  return entry && inHand(entry).token;
}

const STILL_AT_IT_MS = 25_000;

/**
 * Behind the tickets that wait for paper, a ticket may take minutes. Without a word, others would print it meanwhile.
 */
function sayStillAtIt(orderId: string): void {
  notePrinting(orderId);
  const token = tokenOf(orderId);
  if (token) void keepPrint(orderId, token);
}

/** Until the work has ended, no other page and no other till touches the ticket. */
export async function whilePrinting<T>(orderId: string, work: () => Promise<T>): Promise<T> {
  notePrinting(orderId);
  const pulse = setInterval(() => sayStillAtIt(orderId), STILL_AT_IT_MS);
  const end = Promise.resolve().then(work);
  printing.set(
    orderId,
    end.catch(() => undefined),
  );

  try {
    return await end;
  } finally {
    clearInterval(pulse);
    printing.delete(orderId);
  }
}

/** The zones by which what is out of a ticket, or may be, was told apart. */
const formerZones = (entry: KitchenRetryEntry) =>
  entry.printedRoutes.length > 0 || inHand(entry).copy ? entry.zones : undefined;

/** Prints the copies that are missing, and notes each in the queue before and after. Fails while some still are. */
async function printCopies(orderId: string, printer: KitchenPrinter): Promise<void> {
  const entry = findKitchenRetry(orderId);
  // Somebody has taken note of it, or all of it was cancelled.
  if (!entry || entry.order.items.length === 0) return;

  const { order, printedRoutes } = entry;
  const printed = new Set(printedRoutes);
  const former = formerZones(entry);
  const zones = former ?? printer.zonesOfToday();
  const earlier = isChangeTicket(order) ? waitingBefore(entry).filter(({ owned }) => owned) : [];
  const busy = earlier.flatMap((other) =>
    printer.printersMissing(other.order, other.printedRoutes, formerZones(other)),
  );

  const note = (copy?: HandedCopy) => notePrinting(orderId, { copy }, { printedRoutes: [...printed], zones });

  try {
    await printer.printKitchenTickets(order, undefined, printed, {
      onSend: note,
      handed: inHand(entry).copy,
      zones: former,
      busy,
    });
  } finally {
    note();
  }
}

/** How often a print is tried before the queue goes on with it. */
export type FirstTries = (print: () => Promise<void>) => Promise<unknown>;

/**
 * Prints what is missing of a ticket that stands in the queue. It leaves the queue once all of it is out; else it stays
 * there as late, and this fails with the last error.
 */
export async function tryTicket(
  orderId: string,
  printer: KitchenPrinter,
  tries: FirstTries = (print) => print(),
): Promise<void> {
  try {
    await tries(() => printCopies(orderId, printer));
  } catch (error) {
    const token = tokenOf(orderId);
    const isSomeOut = Boolean(findKitchenRetry(orderId)?.printedRoutes.length);
    // Another till would print all of it, or before what this one still has to print of the same order.
    const isOurs = !token || isSomeOut || waitingBefore({ orderId }).length > 0;
    noteFailure(orderId, isOurs);

    if (token && isOurs) await markKitchenPrintDone(orderId);
    else if (token) await releasePrint(orderId, token);
    throw error;
  }

  if (!tokenOf(orderId)) return removeKitchenRetry(orderId);

  kitchenPrintClaims.claim(orderId);
  const told = markKitchenPrintDone(orderId);
  removeKitchenRetry(orderId);
  await told;
}
