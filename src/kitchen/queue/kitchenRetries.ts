import { reportError } from "@/core/errors/reportError";
import { retry } from "@/core/lib/retry";
import { wait } from "@/core/lib/wait";
import { withWindowLock } from "@/core/lib/windowLock";
import { toast } from "@/core/notify/notifStore";
import { fetchOrder } from "@/core/orders/orderService";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { ordersNow } from "@/kitchen/tickets/cooksOfOrder";
import { tableStore } from "@/tables/store/tableStore";
import { claimPrint, kitchenPrintClaims, releasePrint, sendDone } from "./kitchenPrintClaims";
import { getKitchenPrinter, type KitchenPrinter } from "./kitchenPrinter";
import {
  addDonePending,
  bumpKitchenRetry,
  forgetKitchenToken,
  isAfterOthers,
  type KitchenRetryEntry,
  noteKitchenPrint,
  readDonePending,
  readKitchenRetryQueue,
  removeDonePending,
  removeKitchenRetry,
  retryKitchenPrintsOf,
  takeDueKitchenRetries,
  waitingBefore,
  watchKitchenRetryQueue,
} from "./kitchenRetryQueue";
import { printingHere, printNoted, whilePrinting, zonesOfTicket } from "./printProgress";
import { askToCheckTicket, giveUpTicket } from "./ticketsToCheck";

const DONE_ATTEMPTS = 3;
const DONE_DELAY_MS = 1000;
const TICK_MS = 10_000;
const LOOK_MS = 200;

/** Tells the server that the ticket is out; when it does not hear, it is told later. */
export async function markKitchenPrintDone(orderId: string): Promise<void> {
  // Written to the device first: if the till is switched off now, the server would let another till print the order
  // again.
  addDonePending(orderId);

  const tell = async () => {
    if (!(await sendDone(orderId))) throw new Error("The server was not told");
  };

  try {
    await retry(tell, { attempts: DONE_ATTEMPTS, delayMs: () => DONE_DELAY_MS });
    removeDonePending(orderId);
  } catch {
    startRetryTick();
  }
}

const delayedText = (label: string) =>
  tr("Imprimante injoignable pour la commande {{p0}} : le bon sortira automatiquement dès qu'elle répondra.", {
    p0: label,
  });

export const sayDelayed = (label: string) => toast(delayedText(label), "error");

/** Prints what is left of a ticket; the answer says whether all of it is out. */
async function printRest(entry: KitchenRetryEntry, printer: KitchenPrinter, printed: Set<string>): Promise<boolean> {
  const { orderId, label, sending, sendingPaper } = entry;
  for (const key of entry.printedRoutes) printed.add(key);
  // Still waiting for paper, or out: a printer program that knows its tickets again can say so.
  const left =
    sending && sendingPaper && getDesktopShell()?.printer?.remembersPrints
      ? { copy: sending, ...sendingPaper }
      : undefined;

  if (sending && !left) {
    printed.add(sending);
    const paper = printer.paperOf?.(entry.order, sending, zonesOfTicket(orderId));
    askToCheckTicket(sending.split("|")[0] ?? "", label, orderId, paper && [paper]);
  }

  try {
    await printNoted(orderId, entry.order, printer, printed, left);
    return true;
  } catch (error) {
    reportError("externalOrderPrinting:retryPrint", error);

    if (entry.isFirstTry) {
      noteKitchenPrint(orderId, { isFirstTry: false });
      sayDelayed(label);
    }

    return false;
  }
}

function finishRetry({ orderId, label, isFirstTry }: KitchenRetryEntry) {
  removeKitchenRetry(orderId);
  if (!isFirstTry)
    toast(tr("Bon cuisine de la commande {{p0}} imprimé (imprimante de nouveau joignable).", { p0: label }), "success");
}

/** The missing copies of a ticket that no other till prints. */
export async function retryOwnedKitchenTicket(entry: KitchenRetryEntry): Promise<void> {
  const printer = await getKitchenPrinter();
  const printed = new Set<string>();
  if (printer && (await printRest(entry, printer, printed))) finishRetry(entry);
  else bumpKitchenRetry(entry.orderId, printed);
}

/** Once only: a plain server may take it from the till that has the ticket by then. */
async function giveBack(orderId: string, token: string): Promise<void> {
  await releasePrint(orderId, token);
  forgetKitchenToken(orderId);
}

async function retryUnclaimed(entry: KitchenRetryEntry): Promise<void> {
  const { orderId } = entry;
  const printer = await getKitchenPrinter();
  if (!printer) return bumpKitchenRetry(orderId);
  // The page that had the permission was closed before it could give it back.
  if (entry.token) await giveBack(orderId, entry.token);
  const claim = await claimPrint(orderId).catch((error: unknown) =>
    reportError("externalOrderPrinting:retryClaim", error),
  );

  if (!claim?.token) return claim?.alreadyPrinted ? removeKitchenRetry(orderId) : bumpKitchenRetry(orderId);
  noteKitchenPrint(orderId, { token: claim.token });
  const printed = new Set<string>();

  if (await printRest(entry, printer, printed)) {
    kitchenPrintClaims.claim(orderId);
    // Before the entry goes: a till switched off in between would print the ticket anew.
    addDonePending(orderId);
    finishRetry(entry);
    return markKitchenPrintDone(orderId);
  }

  const isOurs = printed.size > 0 || isAfterOthers(orderId);
  bumpKitchenRetry(orderId, printed, isOurs);
  return isOurs ? markKitchenPrintDone(orderId) : giveBack(orderId, claim.token);
}

/** Its last dish may be at another table already: until that is answered, nobody knows in which order. */
const isMoving = (orderId: string) =>
  Object.values(tableStore.getState().sessions).some(({ items }) =>
    items.some(({ openMove, backendOrderId }) => openMove && backendOrderId === orderId),
  );

/** Whether nobody wants any of these orders' dishes, wherever they went: another till may have moved them. */
async function areGone(orderIds: readonly string[]): Promise<boolean> {
  const isGone = async (id: string) => {
    const now = await fetchOrder(id).catch(() => undefined);
    return now?.status === "CANCELLED" && !isMoving(id) && areGone(now.movedTo ?? []);
  };

  return (await Promise.all(orderIds.map(isGone))).every(Boolean);
}

/** Nobody cooks what was cancelled meanwhile. A ticket that says so itself has to come out. */
async function isCancelled({ order: { id, kitchenCancellation } }: KitchenRetryEntry): Promise<boolean> {
  const orderIds = ordersNow(id);
  if (kitchenCancellation || !(await areGone(orderIds))) return false;
  // While the server was asked, a dish may have come to another table.
  return ordersNow(id).length === orderIds.length;
}

async function retryTicket(entry: KitchenRetryEntry): Promise<void> {
  const isStarted = entry.printedRoutes.length > 0 || entry.sending !== undefined;
  if (await isCancelled(entry)) return (await import("./cancelledTickets")).dropCancelledTicket(entry);
  if (!entry.owned && !isStarted) return retryUnclaimed(entry);

  if (entry.isDoubted) {
    removeKitchenRetry(entry.orderId);
    return giveUpTicket(entry);
  }

  // Its page was closed between two copies: another till would print all of them.
  if (!entry.owned) await markKitchenPrintDone(entry.orderId);
  await retryOwnedKitchenTicket(entry);
}

/** Somebody may have taken note of the ticket, or it may have come out, while those before it were tried. */
async function retryIfWaiting({ orderId }: KitchenRetryEntry): Promise<void> {
  const entry = readKitchenRetryQueue().find((other) => other.orderId === orderId);
  if (entry && !printingHere(orderId)) await whilePrinting(orderId, () => retryTicket(entry));
}

/** Before a change is printed: what it changes has to be out by then. */
export async function printWhatWaitsBefore(orderId: string): Promise<void> {
  const earlier = readKitchenRetryQueue()
    .filter((entry) => entry.orderId === orderId)
    .flatMap((entry) => waitingBefore(entry));

  const printAll = async () => {
    for (const entry of earlier) await (printingHere(entry.orderId) ?? retryIfWaiting(entry));
  };

  // Another window may be at them: a cook who reads the change first would make what was cancelled.
  while (earlier.length > 0 && !(await withWindowLock("kitchen_retries", printAll)).done) await wait(LOOK_MS);
}

/** Prints one of this till's tickets now, because somebody asks for it. Fails while its printer does not answer. */
export async function printWaitingTicket(entry: KitchenRetryEntry): Promise<void> {
  await withWindowLock("kitchen_retries", () => retryIfWaiting(entry));
  if (readKitchenRetryQueue().some(({ orderId }) => orderId === entry.orderId))
    throw new Error(delayedText(entry.label));
}

let isProcessing = false;

async function processOnce(now: number): Promise<void> {
  for (const orderId of readDonePending()) if (await sendDone(orderId)) removeDonePending(orderId);
  const { expired, due } = takeDueKitchenRetries(now, authStore.getState().user?.restaurantId);
  for (const entry of expired) giveUpTicket(entry);
  for (const entry of due) await retryIfWaiting(entry);
}

/** One pass over what waits: messages to the server first, then the tickets whose time has come. */
export async function processKitchenRetryQueue(now = Date.now()): Promise<void> {
  if (isProcessing) return;
  isProcessing = true;

  try {
    // Two windows of the till would each print the copies that are missing.
    await withWindowLock("kitchen_retries", () => processOnce(now));
  } finally {
    isProcessing = false;
  }

  if (!hasWork()) stopRetryTick();
}

const processQueue = () =>
  void processKitchenRetryQueue().catch((error: unknown) => reportError("externalOrderPrinting:retryQueue", error));

/**
 * The server says that an order was changed: what waits here of it is tried at once. All windows of the till hear of it
 * in the same moment: one that wrote to the queue while another prints would bring back a ticket that is out.
 */
export function hearOfChangedOrder(orderId: string): void {
  const retryNow = async () => {
    if (retryKitchenPrintsOf(orderId)) processQueue();
  };

  if (readKitchenRetryQueue().length > 0) void withWindowLock("kitchen_retries", retryNow);
}

const hasWork = () => readKitchenRetryQueue().length > 0 || readDonePending().length > 0;

let tick: ReturnType<typeof setInterval> | undefined;

function startRetryTick() {
  tick ??= setInterval(processQueue, TICK_MS);
}

function stopRetryTick() {
  clearInterval(tick);
  tick = undefined;
}

/** The queue holds tickets from before a restart, those of this page and those that another window left behind. */
const startWhenNeeded = () => {
  if (hasWork()) startRetryTick();
};

startWhenNeeded();
watchKitchenRetryQueue(startWhenNeeded);
