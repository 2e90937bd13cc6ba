import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { wait } from "@/core/lib/wait";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/orderService";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { fetchActiveTableBills } from "@/tables/sync/tableBills";
import { claimPrint, kitchenPrintClaims, releasePrint, sendDone } from "./kitchenPrintClaims";
import { getKitchenPrinter, type KitchenOrder, type KitchenPrinter } from "./kitchenPrinter";
import {
  addDonePending,
  addKitchenRetry,
  bumpKitchenRetry,
  type KitchenRetryEntry,
  readDonePending,
  readKitchenRetryQueue,
  removeDonePending,
  removeKitchenRetry,
  takeDueKitchenRetries,
} from "./kitchenRetryQueue";
import { shouldPrintOutsideOrder, tableTicketFromOutsideOrder } from "./outsideOrders";

const PRINT_ATTEMPTS = 3;
const PRINT_DELAY_MS = 2000;
const DONE_ATTEMPTS = 3;
const DONE_DELAY_MS = 1000;
const TICK_MS = 10_000;
const SWEEP_MS = 2 * 3_600_000;

const toast = (message: string, type: "info" | "success" | "error") => notifStore.getState().addNotif(message, type);

/** Tells the server that the ticket is out; when it does not hear, it is told later. */
async function markKitchenPrintDone(orderId: string): Promise<void> {
  // First on the device: a till switched off now would leave the order to be printed by another.
  addDonePending(orderId);
  for (let attempt = 1; attempt <= DONE_ATTEMPTS; attempt += 1) {
    if (await sendDone(orderId)) {
      removeDonePending(orderId);
      return;
    }
    if (attempt < DONE_ATTEMPTS) await wait(DONE_DELAY_MS);
  }
  startRetryTick();
}

async function prepareOutsideOrderForKitchen(order: Order): Promise<KitchenOrder> {
  const billId = order.externalTableBillId;
  if (!billId) return tableTicketFromOutsideOrder(order);
  try {
    return tableTicketFromOutsideOrder(order, (await fetchActiveTableBills()).find(({ id }) => id === billId));
  } catch (error) {
    reportError("externalOrderPrinting:bill", error);
    return tableTicketFromOutsideOrder(order);
  }
}

const said = new Set<"browser" | "printer">();

/** Said once since the start: every further order would repeat it. */
function isFirst(problem: "browser" | "printer"): boolean {
  const isNew = !said.has(problem);
  said.add(problem);
  return isNew;
}

/** The printer, when this till prints such an order; what keeps it from doing so is said once. */
async function printerFor(order: KitchenOrder): Promise<KitchenPrinter | undefined> {
  const printer = await getKitchenPrinter();
  if (!printer) {
    if (isFirst("browser")) toast(tr("Cette caisse ne peut pas imprimer les commandes en ligne (navigateur). Imprime-les depuis la liste des commandes, ou utilise la caisse installee sur le poste."), "error");
    return undefined;
  }
  if (printer.planKitchenTickets(order).length > 0) return printer;
  if (isFirst("printer")) toast(tr("Aucune imprimante cuisine n'est configuree sur cette caisse : les commandes en ligne sont imprimees par un autre poste."), "info");
  return undefined;
}

/** Keeps a ticket of which something is missing, and tries it again by itself. */
export function printRestLater(entry: Parameters<typeof addKitchenRetry>[0]): void {
  addKitchenRetry(entry);
  startRetryTick();
}

async function printClaimed(order: Order, token: string, printer: KitchenPrinter): Promise<void> {
  const { id: orderId } = order;
  const ticket = await prepareOutsideOrderForKitchen(order);
  const printed = printer.createPrintedCopySet();
  for (let attempt = 1; ; attempt += 1) {
    try {
      await printer.printKitchenTickets(ticket, undefined, printed);
      await markKitchenPrintDone(orderId);
      return;
    } catch (error) {
      if (attempt === PRINT_ATTEMPTS) {
        reportError("externalOrderPrinting:print", error);
        break;
      }
      await wait(PRINT_DELAY_MS);
    }
  }
  const label = order.orderNumber ? getDisplayOrderNumber(order) : orderId;
  const isStarted = printed.size > 0;
  printRestLater({ orderId, label, order: ticket, printedRoutes: [...printed], ...(isStarted ? { owned: true } : {}) });
  toast(tr("Imprimante injoignable pour la commande {{p0}} : le bon sortira automatiquement dès qu'elle répondra.", { p0: label }), "error");
  if (isStarted) await markKitchenPrintDone(orderId);
  else {
    kitchenPrintClaims.forget(orderId);
    await releasePrint(orderId, token);
  }
}

/** Prints the kitchen ticket of an order from outside, if the server grants it to this till. Never fails. */
export async function printExternalOrderKitchenTicket(order: Order): Promise<void> {
  if (!shouldPrintOutsideOrder(order) || !deviceSettingsStore.getState().autoPrintKitchen) return;
  const { id } = order;
  try {
    const printer = await printerFor(order);
    const isWaiting = readDonePending().includes(id) || readKitchenRetryQueue().some(({ orderId }) => orderId === id);
    if (!printer || isWaiting || !kitchenPrintClaims.claim(id)) return;
    const { token, alreadyPrinted } = await claimPrint(id).catch((error: unknown) => {
      kitchenPrintClaims.forget(id);
      throw error;
    });
    if (token) await printClaimed(order, token, printer);
    // The till that has it may still fail: a later event tries again.
    else if (!alreadyPrinted) kitchenPrintClaims.forget(id);
  } catch (error) {
    reportError("externalOrderPrinting:claim", error);
  }
}

/** Prints what arrived while this till heard nothing. */
export async function sweepRecentExternalOrders(orders: readonly Order[], now = Date.now()): Promise<void> {
  for (const order of orders) {
    if (now - Date.parse(order.createdAt) <= SWEEP_MS) await printExternalOrderKitchenTicket(order);
  }
}

/** Prints what is left of a ticket; the answer says whether all of it is out. */
async function printRest(entry: KitchenRetryEntry, printer: KitchenPrinter, printed: Set<string>): Promise<boolean> {
  for (const key of entry.printedRoutes) printed.add(key);
  try {
    await printer.printKitchenTickets(entry.order, undefined, printed);
    return true;
  } catch (error) {
    reportError("externalOrderPrinting:retryPrint", error);
    return false;
  }
}

function finishRetry({ orderId, label }: KitchenRetryEntry) {
  removeKitchenRetry(orderId);
  toast(tr("Bon cuisine de la commande {{p0}} imprimé (imprimante de nouveau joignable).", { p0: label }), "success");
}

/** The missing copies of a ticket that the server knows as printed. */
export async function retryOwnedKitchenTicket(entry: KitchenRetryEntry): Promise<void> {
  const printer = await getKitchenPrinter();
  const printed = new Set<string>();
  if (printer && (await printRest(entry, printer, printed))) finishRetry(entry);
  else bumpKitchenRetry(entry.orderId, printed);
}

async function retryUnclaimed(entry: KitchenRetryEntry): Promise<void> {
  const { orderId } = entry;
  const printer = await getKitchenPrinter();
  if (!printer) return bumpKitchenRetry(orderId);
  const claim = await claimPrint(orderId).catch((error: unknown) => reportError("externalOrderPrinting:retryClaim", error));
  if (!claim?.token) return claim?.alreadyPrinted ? removeKitchenRetry(orderId) : bumpKitchenRetry(orderId);
  const printed = new Set<string>();
  if (await printRest(entry, printer, printed)) {
    kitchenPrintClaims.claim(orderId);
    // Before the entry goes: a till switched off in between would print the ticket anew.
    addDonePending(orderId);
    finishRetry(entry);
    return markKitchenPrintDone(orderId);
  }
  bumpKitchenRetry(orderId, printed, printed.size > 0);
  return printed.size > 0 ? markKitchenPrintDone(orderId) : releasePrint(orderId, claim.token);
}

async function retry(entry: KitchenRetryEntry): Promise<void> {
  const order = await fetchOrder(entry.orderId).catch(() => undefined);
  if (order?.status === "CANCELLED") removeKitchenRetry(entry.orderId);
  else if (entry.owned) await retryOwnedKitchenTicket(entry);
  else await retryUnclaimed(entry);
}

let isProcessing = false;

/** One pass over what waits: messages to the server first, then the tickets whose time has come. */
export async function processKitchenRetryQueue(now = Date.now()): Promise<void> {
  if (isProcessing) return;
  isProcessing = true;
  try {
    for (const orderId of readDonePending()) if (await sendDone(orderId)) removeDonePending(orderId);
    const { expired, due } = takeDueKitchenRetries(now);
    for (const { label } of expired) toast(tr("Bon cuisine de la commande {{p0}} toujours pas imprimé : imprime-le depuis la liste des commandes.", { p0: label }), "error");
    for (const entry of due) await retry(entry);
  } finally {
    isProcessing = false;
  }
  if (!hasWork()) stopRetryTick();
}

const hasWork = () => readKitchenRetryQueue().length > 0 || readDonePending().length > 0;

let tick: ReturnType<typeof setInterval> | undefined;

function startRetryTick() {
  tick ??= setInterval(() => void processKitchenRetryQueue().catch((error: unknown) => reportError("externalOrderPrinting:retryQueue", error)), TICK_MS);
}

function stopRetryTick() {
  clearInterval(tick);
  tick = undefined;
}

// What waited when the till was closed.
if (hasWork()) startRetryTick();
