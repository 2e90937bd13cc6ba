import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { isWorthRepeating } from "@/core/http/failures";
import { retry } from "@/core/lib/retry";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/orderService";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { fetchActiveTableBills } from "@/tables/sync/tableBills";
import { claimPrint, kitchenPrintClaims } from "@/kitchen/queue/kitchenPrintClaims";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { getKitchenPrinter, type KitchenPrinter } from "@/kitchen/queue/kitchenPrinter";
import { sayDelayed } from "@/kitchen/queue/kitchenRetries";
import { noteKitchenPrint, readDonePending, readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { shouldPrintOutsideOrder, tableTicketFromOutsideOrder } from "./outsideOrders";
import { keepTicket, type KitchenTicket, printKeptTicket } from "@/kitchen/queue/printTicket";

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

async function printClaimed(order: Order, ticket: KitchenTicket, printer: KitchenPrinter): Promise<void> {
  const prepared = await prepareOutsideOrderForKitchen(order);
  noteKitchenPrint(order.id, { order: prepared });
  try {
    await printKeptTicket({ ...ticket, order: prepared }, printer, (print) => retry(print, { attempts: PRINT_ATTEMPTS, delayMs: () => PRINT_DELAY_MS }));
  } catch (error) {
    reportError("externalOrderPrinting:print", error);
    sayDelayed(ticket.label);
  }
}

/** When a till stops while it holds a ticket, the server gives it to another till after this time, but announces it to nobody. */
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
      .catch((error: unknown) => {
        reportError("externalOrderPrinting:claim", error);
        if (isWorthRepeating(error)) tryAgainLater(orderId);
      });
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
      const ticket: KitchenTicket = { orderId: id, label: labelOf(order), order: tableTicketFromOutsideOrder(order), token };
      keepTicket(ticket);
      await printClaimed(order, ticket, printer);
    } else if (!alreadyPrinted) tryAgainLater(id);
  } catch (error) {
    reportError("externalOrderPrinting:claim", error);
  }
}

/** Prints what arrived while this till heard nothing. */
export async function sweepRecentExternalOrders(orders: readonly Order[], now = currentTime().getTime()): Promise<void> {
  for (const order of orders) {
    if (now - Date.parse(order.createdAt) <= SWEEP_MS) await printExternalOrderKitchenTicket(order);
  }
}
