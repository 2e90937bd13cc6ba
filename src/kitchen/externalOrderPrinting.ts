import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { wait } from "@/core/lib/wait";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/orderService";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { fetchActiveTableBills } from "@/tables/sync/tableBills";
import { printNoted, whilePrinting } from "./keptPrints";
import { claimPrint, kitchenPrintClaims, releasePrint } from "./kitchenPrintClaims";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { getKitchenPrinter, type KitchenPrinter } from "./kitchenPrinter";
import { markKitchenPrintDone, printRestLater, sayDelayed } from "./kitchenRetries";
import { addDonePending, addKitchenRetry, noteKitchenPrint, readDonePending, readKitchenRetryQueue, removeKitchenRetry } from "./kitchenRetryQueue";
import { shouldPrintOutsideOrder, tableTicketFromOutsideOrder } from "./outsideOrders";

const PRINT_ATTEMPTS = 3;
const PRINT_DELAY_MS = 2000;
const SWEEP_MS = 2 * 3_600_000;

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

const labelOf = (order: Order) => (order.orderNumber ? getDisplayOrderNumber(order) : order.id);

async function printClaimed(order: Order, token: string, printer: KitchenPrinter): Promise<void> {
  const { id: orderId } = order;
  const ticket = await prepareOutsideOrderForKitchen(order);
  noteKitchenPrint(orderId, { order: ticket });
  const printed = printer.createPrintedCopySet();
  for (let attempt = 1; ; attempt += 1) {
    try {
      await printNoted(orderId, ticket, printer, printed);
      // Before the entry goes: a till switched off in between would print the ticket anew.
      addDonePending(orderId);
      removeKitchenRetry(orderId);
      return await markKitchenPrintDone(orderId);
    } catch (error) {
      if (attempt === PRINT_ATTEMPTS) {
        reportError("externalOrderPrinting:print", error);
        break;
      }
      await wait(PRINT_DELAY_MS);
    }
  }
  const label = labelOf(order);
  const isStarted = printed.size > 0;
  printRestLater({ orderId, label, order: ticket, printedRoutes: [...printed], ...(isStarted ? { owned: true } : {}) });
  sayDelayed(label);
  if (isStarted) await markKitchenPrintDone(orderId);
  else {
    kitchenPrintClaims.forget(orderId);
    await releasePrint(orderId, token);
  }
}

/** The server lets another till have the ticket of one that died with it after this time, but tells nobody. */
const CLAIM_LIFE_MS = 125_000;
const comesBackTo = new Set<string>();

function tryAgainLater(orderId: string): void {
  kitchenPrintClaims.forget(orderId);
  if (comesBackTo.has(orderId)) return;
  comesBackTo.add(orderId);
  setTimeout(() => {
    comesBackTo.delete(orderId);
    fetchOrder(orderId)
      .then((order) => sweepRecentExternalOrders([order]))
      .catch((error: unknown) => reportError("externalOrderPrinting:claim", error));
  }, CLAIM_LIFE_MS);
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
      tryAgainLater(id);
      throw error;
    });
    if (token) {
      // A page that goes away from here on leaves the ticket to the next one.
      addKitchenRetry({ orderId: id, label: labelOf(order), order: tableTicketFromOutsideOrder(order), printedRoutes: [], token, isFirstTry: true });
      await whilePrinting(id, () => printClaimed(order, token, printer));
    } else if (!alreadyPrinted) tryAgainLater(id);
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
