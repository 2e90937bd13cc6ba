import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";
import { keepPrint } from "./kitchenPrintClaims";
import type { KitchenPrinter, LeftCopy } from "./kitchenPrinter";
import { noteKitchenPrint, readKitchenRetryQueue, retryKitchenPrintNow } from "./kitchenRetryQueue";

/** The queued tickets that this page is printing, each with the end of that. */
const own = new Map<string, Promise<void>>();

/** The end of it, while this page is printing the ticket. */
export const printingHere = (orderId: string): Promise<void> | undefined => own.get(orderId);

// Another window, or the page that comes next, goes on from what is noted.
globalThis.addEventListener?.("pagehide", () => [...own.keys()].forEach(retryKitchenPrintNow));

const STILL_AT_IT_MS = 25_000;

/**
 * Behind the tickets that wait for paper, a ticket may take minutes. Without a word, others would print it meanwhile.
 */
function sayStillAtIt(orderId: string): void {
  noteKitchenPrint(orderId, {});
  const token = readKitchenRetryQueue().find((entry) => entry.orderId === orderId)?.token;
  if (token) void keepPrint(orderId, token);
}

/**
 * Works on a ticket that stands in the queue. Until the work has ended, no other page and no other till touches the
 * ticket.
 */
export async function whilePrinting<T>(orderId: string, work: () => Promise<T>): Promise<T> {
  let end = () => {};
  own.set(orderId, new Promise((resolve) => (end = resolve)));
  noteKitchenPrint(orderId, {});
  const pulse = setInterval(() => sayStillAtIt(orderId), STILL_AT_IT_MS);

  try {
    return await work();
  } finally {
    clearInterval(pulse);
    own.delete(orderId);
    end();
  }
}

/** The zones by which the copies of a ticket that are out were told apart. Somebody may have changed them since. */
export function zonesOfTicket(orderId: string): KitchenZones | undefined {
  const entry = readKitchenRetryQueue().find((other) => other.orderId === orderId);
  return entry && entry.printedRoutes.length > 0 ? entry.zones : undefined;
}

/** Prints what the set lacks of a queued ticket, and notes in the queue which copies are out. */
export async function printNoted(
  orderId: string,
  order: KitchenOrder,
  printer: KitchenPrinter,
  printed: Set<string>,
  left?: LeftCopy,
): Promise<void> {
  const former = zonesOfTicket(orderId);
  const zones = former ?? printer.zonesOfToday?.();
  const progress = () => ({ printedRoutes: [...printed], zones });

  try {
    await printer.printKitchenTickets(
      order,
      undefined,
      printed,
      (sending, sendingPaper) => noteKitchenPrint(orderId, { ...progress(), sending, sendingPaper }),
      left,
      former,
    );
  } finally {
    noteKitchenPrint(orderId, { ...progress(), sending: undefined, sendingPaper: undefined });
  }
}
