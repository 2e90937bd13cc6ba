import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { isWorthRepeating } from "@/core/http/failures";
import { retry } from "@/core/lib/retry";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { claimPrint, kitchenPrintClaims, markKitchenPrintDone, takeUp } from "@/kitchen/queue/kitchenPrintClaims";
import { getKitchenPrinter, type KitchenPrinter } from "@/kitchen/queue/kitchenPrinter";
import { printKeptTicket, sayDelayed } from "@/kitchen/queue/kitchenRetries";
import { keepTicket, newTicket, notePrinting } from "@/kitchen/queue/kitchenRetryQueue";
import { CLAIM_LIFE_MS, claimOrderTicket } from "@/kitchen/queue/orderTicketClaims";
import { giveUpTicket } from "@/kitchen/queue/ticketsToCheck";
import { noteAwaited } from "@/kitchen/tickets/cooksOfOrder";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { readWaiterBillOf, shouldPrintOutsideOrder, tableTicketFromOutsideOrder } from "./outsideOrders";

const PRINT_ATTEMPTS = 3;
const PRINT_DELAY_MS = 2000;
const SWEEP_MS = 2 * 3_600_000;

const prepareOutsideOrderForKitchen = async (order: Order): Promise<KitchenOrder> =>
  tableTicketFromOutsideOrder(order, await readWaiterBillOf(order));

const said = new Set<"error" | "info">();

/** One of each type since the start: every further order would repeat it. */
function sayOnce(text: string, type: "error" | "info"): void {
  if (!said.has(type)) toast(text, type);
  said.add(type);
}

/** The printer, when this till prints such an order; what keeps it from doing so is said once. */
async function printerFor(order: KitchenOrder): Promise<KitchenPrinter | undefined> {
  const printer = await getKitchenPrinter();
  const papers = printer?.planKitchenTickets(order) ?? [];
  if (papers.some(({ copies }) => copies > 0)) return printer;
  // Nobody wants a paper of it here. With the claim, the till that has one for its cooks would get none.
  if (papers.length > 0) return undefined;

  if (printer)
    sayOnce(
      tr(
        "Aucune imprimante cuisine n'est configuree sur cette caisse : les commandes en ligne sont imprimees par un autre poste.",
      ),
      "info",
    );
  else
    sayOnce(
      tr(
        "Cette caisse ne peut pas imprimer les commandes en ligne (navigateur). Imprime-les depuis la liste des commandes, ou utilise la caisse installee sur le poste.",
      ),
      "error",
    );
  return undefined;
}

const labelOf = (order: Order) => (order.orderNumber ? getDisplayOrderNumber(order) : order.id);

async function printClaimed(order: Order, printer: KitchenPrinter): Promise<void> {
  notePrinting(order.id, {}, { order: await prepareOutsideOrderForKitchen(order) });

  try {
    await printKeptTicket(order.id, printer, (print) =>
      retry(print, { attempts: PRINT_ATTEMPTS, delayMs: () => PRINT_DELAY_MS }),
    );
  } catch (error) {
    reportError("externalOrderPrinting:print", error);
    sayDelayed(labelOf(order));
  }
}

/** The orders that this till asks for again. The server announces to nobody that another till has given one up. */
const comesBackTo = new Set<string>();

function tryAgainLater(orderId: string, delayMs: number): void {
  kitchenPrintClaims.forget(orderId);
  if (comesBackTo.has(orderId)) return;
  comesBackTo.add(orderId);
  setTimeout(() => {
    comesBackTo.delete(orderId);
    fetchOrder(orderId)
      .then((order) => sweepRecentExternalOrders([order]))
      .catch((error: unknown) => {
        reportError("externalOrderPrinting:claim", error);
        if (isWorthRepeating(error)) tryAgainLater(orderId, CLAIM_LIFE_MS);
      });
  }, delayMs);
}

async function claimAndPrint(order: Order, printer: KitchenPrinter): Promise<void> {
  const { id } = order;
  const claim = await claimOrderTicket(id);
  if (claim === "printed") return;

  if ("againMs" in claim) {
    tryAgainLater(id, claim.againMs);
    if (claim.error) throw claim.error;
    return;
  }

  keepTicket(newTicket(tableTicketFromOutsideOrder(order), labelOf(order), claim.token));
  // At a table, an order is cancelled too when its last dish goes to another one, where it is still wanted.
  const isAtTable = order.source === "TABLE_QR" || order.externalTableBillId;
  if (!isAtTable && !knowsAdditions()) noteAwaited(id);
  // Without its token it cannot be given back: it is this till's alone.
  if (!claim.token) void markKitchenPrintDone(id);
  await printClaimed(order, printer);
}

/** Nobody waits for its dishes any more, or somebody has told the kitchen: a person decides. Asked once a start. */
async function askAboutMissed(order: Order): Promise<void> {
  const { token } = await claimPrint(order.id).catch((error: unknown) => {
    kitchenPrintClaims.forget(order.id);
    throw error;
  });

  if (!token) return;
  giveUpTicket(newTicket(await prepareOutsideOrderForKitchen(order), labelOf(order)));
  await markKitchenPrintDone(order.id);
}

/**
 * Prints the kitchen ticket of an order from outside, if the server grants it to this till. `isMissed`: it came so long
 * ago that people are only told of it. Never fails.
 */
export async function printExternalOrderKitchenTicket(order: Order, isMissed = false): Promise<void> {
  if (!shouldPrintOutsideOrder(order) || !deviceSettingsStore.getState().autoPrintKitchen) return;

  try {
    const printer = await printerFor(order);
    if (!printer || !takeUp(order.id)) return;
    await (isMissed ? askAboutMissed(order) : claimAndPrint(order, printer));
  } catch (error) {
    reportError("externalOrderPrinting:claim", error);
  }
}

/** Prints what arrived while this till heard nothing. Of what is too old for that, whoever signs in is told. */
export async function sweepRecentExternalOrders(
  orders: readonly Order[],
  now = currentTime().getTime(),
): Promise<void> {
  for (const order of orders) {
    const isMissed = now - Date.parse(order.createdAt) > SWEEP_MS;
    if (!isMissed || !staffLockStore.getState().locked) await printExternalOrderKitchenTicket(order, isMissed);
  }
}
