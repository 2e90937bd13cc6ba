import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { signedInRestaurant } from "@/core/session/authStore";
import { firstTicketNumber, isTicketOut, ordersOfTicket } from "@/kitchen/tickets/cooksOfOrder";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { kitchenPrintClaims, markKitchenPrintDone } from "./kitchenPrintClaims";
import { getKitchenPrinter, type KitchenPrinter } from "./kitchenPrinter";
import { printWaitingTicket, processKitchenRetryQueue } from "./kitchenRetries";
import {
  allows,
  isTicketOfRestaurant,
  keepTicket,
  type KitchenRetryEntry,
  noteFailure,
  notePrinting,
  readKitchenRetryQueue,
  removeKitchenRetry,
  retryKitchenPrintNow,
  watchKitchenRetryQueue,
} from "./kitchenRetryQueue";
import { type Missing, missingOf } from "./missingPapers";
import {
  dropTicketToCheck,
  papersToCheckOf,
  readTicketsToCheck,
  type TicketToCheck,
  watchTicketsToCheck,
} from "./ticketsToCheck";

/** The kitchen tickets that the staff must know of: each stays here until it is printed or somebody has taken note. */
export interface KitchenBacklog {
  /** Did not come out at the first tries, and are tried again by themselves. */
  late: readonly KitchenRetryEntry[];
  toCheck: readonly TicketToCheck[];
}

const NONE: readonly never[] = [];
const orNone = <T>(list: readonly T[]): readonly T[] => (list.length > 0 ? list : NONE);

const readBacklog = (): KitchenBacklog => ({
  late: orNone(readKitchenRetryQueue().filter((entry) => allows("beMissed", entry))),
  toCheck: orNone(readTicketsToCheck()),
});

export const kitchenBacklogStore = createStore<KitchenBacklog>()(readBacklog);

const refresh = () => kitchenBacklogStore.setState(readBacklog());
watchKitchenRetryQueue(refresh);
watchTicketsToCheck(refresh);

/** One that was given up waits again, with what is missing of it. */
function tryAgain(ticket: KitchenRetryEntry): KitchenRetryEntry {
  const { state, order } = ticket;
  const again: KitchenRetryEntry = {
    ...ticket,
    order: state.step === "doubted" ? { ...order, isReprint: true } : order,
    state: { step: "late" },
    firstFailedAt: Date.now(),
    attempts: 0,
    nextAttemptAt: 0,
  };

  keepTicket(again);
  dropTicketToCheck(ticket.orderId);
  return again;
}

const givenUpAmong = (toCheck: readonly TicketToCheck[]) =>
  toCheck.flatMap((entry) => ("ticket" in entry ? entry.ticket : []));

/** Prints the missing copies at once instead of at the next planned try, for when somebody has repaired the printer. */
export async function printKitchenBacklog(): Promise<void> {
  const restaurantId = signedInRestaurant();
  const isOurs = (ticket: Pick<KitchenRetryEntry, "restaurantId">) => isTicketOfRestaurant(ticket, restaurantId);
  const { late, toCheck } = kitchenBacklogStore.getState();
  for (const { orderId } of late.filter(isOurs)) retryKitchenPrintNow(orderId);
  givenUpAmong(toCheck.filter(isOurs)).forEach(tryAgain);
  await processKitchenRetryQueue();
}

/** Tries each of them. Fails with the first problem. */
async function printMissing({ waiting, toCheck }: Missing, printer: KitchenPrinter): Promise<void> {
  const problems: unknown[] = [];
  const tickets = [...givenUpAmong(toCheck).map(tryAgain), ...waiting];
  const tries = [
    ...toCheck.flatMap((entry) => ("papers" in entry ? () => printer.reprintKitchenPapers(entry) : [])),
    ...tickets.map((entry) => () => printWaitingTicket(entry)),
  ];

  for (const print of tries) {
    try {
      await print();
    } catch (error) {
      problems.push(error);
    }
  }

  if (problems.length > 0) throw problems[0];
}

/**
 * What another till has printed is not known here. A first paper must never pass for a copy of one, nor a copy for a
 * first paper: the cook, and the barman who asked for nothing, would make it all twice.
 */
function isReprintOf({ id }: KitchenOrder, waiting: KitchenRetryEntry | undefined): KitchenOrder["isReprint"] {
  if (isTicketOut(id)) return true;
  // Where tills print nothing by themselves, the first that somebody asks for is a new one.
  return !waiting && getPrinterSettings().autoPrintKitchen ? "perhaps" : false;
}

/**
 * Prints the ticket of an order for somebody who asks for it. Where papers of it are missing, they come out and nothing
 * else: the cooks who have theirs would make the dishes twice, and nobody would read that one is cancelled.
 */
export async function reprintKitchenTicket(order: KitchenOrder): Promise<void> {
  const printer = await getKitchenPrinter();
  if (!printer) return;

  const missing = missingOf(order);
  if (missing.waiting.length + missing.toCheck.length > 0) return printMissing(missing, printer);

  const waiting = readKitchenRetryQueue().find((entry) => ordersOfTicket(entry.order).every((id) => id === order.id));
  const toCheck = papersToCheckOf(order.id);
  const number = firstTicketNumber(order.id);
  const ticket = {
    ...order,
    isReprint: isReprintOf(order, waiting),
    ...(number ? { displayOrderNumber: number } : {}),
  };
  const printed = printer.createPrintedCopySet();

  try {
    await printer.printKitchenTickets(ticket, undefined, printed);
  } catch (error) {
    // What waits would bring out the copies of the other printers once more.
    if (waiting && printed.size > 0) {
      notePrinting(waiting.orderId, {}, { printedRoutes: [...printed], zones: printer.zonesOfToday() });
      noteFailure(waiting.orderId, true);
      void markKitchenPrintDone(waiting.orderId);
    }

    throw error;
  }

  if (waiting) dismissLateTicket(waiting);

  // What is asked about this print itself stays.
  for (const { id, at } of readTicketsToCheck())
    if (toCheck.some((ticket) => ticket.id === id && ticket.at === at)) dropTicketToCheck(id);
}

/** The kitchen has been told, or does not need it: the ticket is not printed any more, here or by another till. */
export function dismissLateTicket({ orderId, owned }: KitchenRetryEntry): void {
  removeKitchenRetry(orderId);
  if (owned) return;
  kitchenPrintClaims.claim(orderId);
  markKitchenPrintDone(orderId).catch((error: unknown) => reportError("kitchenBacklog:dismiss", error));
}
