import { reportError } from "@/core/errors/reportError";
import { withoutOtherWindows, withWindowLock } from "@/core/lib/windowLock";
import { toast } from "@/core/notify/notifStore";
import { signedInRestaurant } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { isChangeTicket } from "@/printing/model/kitchenOrder";
import { retryPrint } from "@/printing/service/printResult";
import { endRequests, isTicketCancelled } from "./cancelledOrders";
import {
  claimPrint,
  markKitchenPrintDone,
  readDonePending,
  releasePrint,
  tellDonePending,
  watchDonePending,
} from "./kitchenPrintClaims";
import { getKitchenPrinter, type KitchenPrinter } from "./kitchenPrinter";
import {
  findKitchenRetry,
  inHand,
  isAnybodys,
  type KitchenRetryEntry,
  noteFailure,
  notePrinting,
  readKitchenRetryQueue,
  removeKitchenRetry,
  retryKitchenPrintsOf,
  retryLateTicketsNow,
  takeDueKitchenRetries,
  waitingBefore,
  watchKitchenRetryQueue,
} from "./kitchenRetryQueue";
import { giveUpTicket, papersToCheckOf } from "./ticketsToCheck";
import { type FirstTries, printingHere, tryTicket, whilePrinting } from "./tryTicket";

/** Of two windows of the till, each would print the copies that are missing: one at a time tries tickets again. */
const RETRIES = "kitchen_retries";

const delayedText = (label: string) =>
  tr("Imprimante injoignable pour la commande {{p0}} : le bon sortira automatiquement dès qu'elle répondra.", {
    p0: label,
  });

export const sayDelayed = (label: string) => toast(delayedText(label), "error");

/** The first try of a ticket that has just been put into the queue. */
export const printKeptTicket = (
  orderId: string,
  printer: KitchenPrinter,
  tries: FirstTries = retryPrint,
): Promise<void> =>
  whilePrinting(orderId, async () => {
    const entry = findKitchenRetry(orderId);
    if (entry && isChangeTicket(entry.order)) await printWhatWaitsBefore(orderId);
    await tryTicket(orderId, printer, tries);
  });

/** The missing copies of a ticket that this till has the right to print. */
export async function retryOwnedKitchenTicket({ orderId, label, state }: KitchenRetryEntry): Promise<void> {
  const printer = await getKitchenPrinter();
  if (!printer) return noteFailure(orderId, true);
  const isKnownToBeLate = state.step !== "first try";

  try {
    await tryTicket(orderId, printer);
    // Out of paper again, or perhaps: somebody has just been asked to look.
    if (!isKnownToBeLate || papersToCheckOf(orderId).length > 0) return;
    retryLateTicketsNow();
    toast(tr("Bon cuisine de la commande {{p0}} imprimé (imprimante de nouveau joignable).", { p0: label }), "success");
  } catch (error) {
    reportError("externalOrderPrinting:retryPrint", error);
    if (!isKnownToBeLate) sayDelayed(label);
  }
}

/** Asks the server for a ticket that any till may print. */
async function claimAgain(entry: KitchenRetryEntry): Promise<boolean> {
  const { orderId } = entry;
  const { token } = inHand(entry);

  if (!(await getKitchenPrinter())) {
    noteFailure(orderId, false);
    return false;
  }

  // The page that had the permission was closed before it could give it back. Once only: a plain server may take it
  // from the till that has the ticket by then.
  if (token) {
    await releasePrint(orderId, token);
    notePrinting(orderId, { token: undefined });
  }

  const claim = await claimPrint(orderId).catch((error: unknown) =>
    reportError("externalOrderPrinting:retryClaim", error),
  );

  if (claim?.token) notePrinting(orderId, { token: claim.token });
  else if (claim?.isPrinted) removeKitchenRetry(orderId);
  else noteFailure(orderId, false);
  return claim?.token !== undefined;
}

async function retryTicket(entry: KitchenRetryEntry): Promise<void> {
  const { orderId, owned } = entry;
  if (await isTicketCancelled(entry.order)) return (await import("./cancelledTickets")).dropCancelledTicket(entry);

  if (isAnybodys(entry)) {
    if (!(await claimAgain(entry))) return;
  } else if (!owned) {
    // Its page was closed between two copies: another till would print all of them.
    notePrinting(orderId, { token: undefined });
    await markKitchenPrintDone(orderId);
  }

  await retryOwnedKitchenTicket(entry);
}

/** Somebody may have taken note of the ticket, or it may have come out, while those before it were tried. */
async function retryIfWaiting({ orderId }: KitchenRetryEntry): Promise<void> {
  const entry = findKitchenRetry(orderId);
  if (!entry || printingHere(orderId)) return;

  if (entry.state.step === "doubted") {
    removeKitchenRetry(orderId);
    giveUpTicket(entry);
  } else await whilePrinting(orderId, () => retryTicket(entry));
}

/** Before a change is printed: what it changes should be out by then. Another window may be at that. */
async function printWhatWaitsBefore(orderId: string): Promise<void> {
  const earlier = waitingBefore({ orderId });
  if (earlier.length === 0) return;

  await withoutOtherWindows(RETRIES, async () => {
    for (const entry of earlier) await (printingHere(entry.orderId) ?? retryIfWaiting(entry));
  });
}

/** Prints one of this till's tickets now, because somebody asks for it. Fails while its printer does not answer. */
export async function printWaitingTicket(entry: KitchenRetryEntry): Promise<void> {
  await withWindowLock(RETRIES, () => retryIfWaiting(entry));
  if (findKitchenRetry(entry.orderId)) throw new Error(delayedText(entry.label));
}

let isProcessing = false;

async function processOnce(now: number): Promise<void> {
  await tellDonePending();
  const { expired, due } = takeDueKitchenRetries(now, signedInRestaurant());
  expired.forEach(giveUpTicket);
  for (const entry of due) await retryIfWaiting(entry);
}

/** One pass over what waits: messages to the server first, then the tickets whose time has come. */
export async function processKitchenRetryQueue(now = Date.now()): Promise<void> {
  if (isProcessing) return;
  isProcessing = true;

  try {
    await withWindowLock(RETRIES, () => processOnce(now));
  } finally {
    isProcessing = false;
  }

  tickWhileNeeded();
}

const processQueue = () =>
  void processKitchenRetryQueue().catch((error: unknown) => reportError("externalOrderPrinting:retryQueue", error));

/**
 * The server says that an order was changed: what waits here of it is tried at once, and nobody is asked to see to what
 * was cancelled. All windows of the till hear of it in the same moment: one that wrote to the queue while another
 * prints would bring back a ticket that is out.
 */
export function hearOfChangedOrder(orderId: string): void {
  const retryNow = async () => {
    if (retryKitchenPrintsOf(orderId)) processQueue();
  };

  if (readKitchenRetryQueue().length > 0) void withWindowLock(RETRIES, retryNow);
  void endRequests(orderId);
}

const TICK_MS = 10_000;
let tick: ReturnType<typeof setInterval> | undefined;

/** The queue holds tickets from before a restart, those of this page and those that another window left behind. */
function tickWhileNeeded(): void {
  const isNeeded = readKitchenRetryQueue().length > 0 || readDonePending().length > 0;
  if (!isNeeded) clearInterval(tick);
  tick = isNeeded ? (tick ?? setInterval(processQueue, TICK_MS)) : undefined;
}

tickWhileNeeded();
watchKitchenRetryQueue(tickWhileNeeded);
watchDonePending(tickWhileNeeded);
