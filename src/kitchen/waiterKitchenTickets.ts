import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { isNetworkError } from "@/core/http/failures";
import { asList, asRecord, asText } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import type { OrderItemOption } from "@/core/orders/order";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { tr } from "@/i18n";
import { printNoted, whilePrinting } from "./keptPrints";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { getKitchenPrinter, type KitchenPrinter } from "./kitchenPrinter";
import { printRestLater } from "./kitchenRetries";
import { addKitchenRetry, removeKitchenRetry } from "./kitchenRetryQueue";

const TABLE_BILL_EVENTS_PATH = "/api/admin/table-bill-events";

/** What a waiter sent to the kitchen from the waiter app. */
export interface WaiterKitchenTicket {
  /** The table's name. */
  label: string;
  covers?: number | null;
  /** `ANNULATION` takes lines back; every other kind sends or changes some. */
  kind: string;
  reason?: string | null;
  lines: Array<{ productId?: string | null; categoryId: string | null; name: string; quantity: number; options?: OrderItemOption[] | null }>;
}

export const buildWaiterKitchenOrder = (eventId: string, at: string, ticket: WaiterKitchenTicket): KitchenOrder => ({
  id: `waiter-${eventId}`,
  orderNumber: "",
  displayOrderNumber: "",
  kitchenTableName: ticket.label,
  source: "POS",
  status: "PREPARING",
  serviceMode: "DINE_IN",
  totalAmount: 0,
  createdAt: at,
  ...(ticket.covers ? { covers: ticket.covers } : {}),
  ...(ticket.kind === "ANNULATION" ? { kitchenCancellation: { reason: ticket.reason ?? "" } } : { kitchenModification: true }),
  items: ticket.lines.map((line, index) => ({
    id: `${eventId}-${index}`,
    menuItemId: line.productId ?? "",
    categoryId: line.categoryId,
    name: line.name,
    quantity: line.quantity,
    unitPrice: 0,
    totalPrice: 0,
    options: (line.options ?? []).map((option) => ({ ...option, groupName: null })),
    isHeld: false,
    firedAt: at,
    courseNumber: null,
  })),
});

const claimPath = (eventId: string) => `${TABLE_BILL_EVENTS_PATH}/${encodeURIComponent(eventId)}/kitchen-claim`;

/** Tickets that this till could not give back: nobody else may print them until it has. */
const unreleased = new Set<string>();

/** Lets another till print the ticket. */
export async function releaseKitchenClaim(eventId: string): Promise<void> {
  try {
    await getClient().delete(claimPath(eventId));
  } catch (error) {
    if (isNetworkError(error)) unreleased.add(eventId);
    reportError("waiterKitchenTickets:release", error);
  }
}

/** The printer of a till that prints kitchen tickets by itself; nothing on every other till. */
const automaticPrinter = async (): Promise<KitchenPrinter | undefined> => (deviceSettingsStore.getState().autoPrintKitchen ? getKitchenPrinter() : undefined);

/** Prints a ticket that this till has been granted. Never fails: somebody is told. */
async function printClaimed(eventId: string, order: KitchenOrder, printer: KitchenPrinter): Promise<void> {
  // One set for all tries: a copy that came out is not printed again because its neighbour failed.
  const printed = printer.createPrintedCopySet();
  const label = order.kitchenTableName ?? "";
  // The server will not offer it again: a page that goes away from here on leaves the ticket to the next one.
  addKitchenRetry({ orderId: order.id, label, order, printedRoutes: [], owned: true, isFirstTry: true });
  try {
    await whilePrinting(order.id, () => printer.retryPrint(() => printNoted(order.id, order, printer, printed)));
    removeKitchenRetry(order.id);
  } catch (error) {
    reportError("waiterKitchenTickets:print", error);
    // Another till would print all of it: once some copies are out, the others are this till's alone.
    if (printed.size > 0) printRestLater({ orderId: order.id, label, order, printedRoutes: [...printed], owned: true });
    else {
      removeKitchenRetry(order.id);
      await releaseKitchenClaim(eventId);
    }
    const reason = (error instanceof Error && error.message) || String(error);
    notifStore.getState().addNotif(tr("Bon cuisine non imprime pour {{p0}} : {{p1}}", { p0: label, p1: reason }), "error");
  }
}

async function claimAndPrint(eventId: string, printer: KitchenPrinter): Promise<void> {
  let isClaimed = false;
  try {
    const { data } = await getClient().post<unknown>(claimPath(eventId));
    const { granted, ticket, at } = asRecord(asRecord(data).data);
    if (granted !== true) return;
    isClaimed = true;
    if (!ticket) throw new Error("The claim was granted without a ticket");
    const order = buildWaiterKitchenOrder(eventId, asText(at) ?? new Date().toISOString(), ticket as WaiterKitchenTicket);
    if (printer.planKitchenTickets(order).length === 0) {
      await releaseKitchenClaim(eventId);
      return;
    }
    await printClaimed(eventId, order, printer);
  } catch (error) {
    reportError("waiterKitchenTickets:claim", error);
    // Without this the ticket would wait for a till that has given up. A claim whose answer was lost may be ours too.
    if (isClaimed || failedAnswer(error).status === undefined) await releaseKitchenClaim(eventId);
  }
}

const pendingKitchenClaims = new Set<string>();

/** Prints one ticket, if the server grants it to this till. */
export async function claimWaiterKitchenTicket(eventId: string): Promise<void> {
  if (pendingKitchenClaims.has(eventId)) return;
  pendingKitchenClaims.add(eventId);
  try {
    const printer = await automaticPrinter();
    if (printer) await claimAndPrint(eventId, printer);
  } catch (error) {
    reportError("waiterKitchenTickets:claim", error);
  } finally {
    pendingKitchenClaims.delete(eventId);
  }
}

/** Prints the tickets that no till has taken, one after the other. */
export async function catchUpWaiterKitchenTickets(): Promise<void> {
  try {
    const kept = [...unreleased];
    unreleased.clear();
    for (const eventId of kept) await releaseKitchenClaim(eventId);
    if (!(await automaticPrinter())) return;
    const { data } = await getClient().get<unknown>(`${TABLE_BILL_EVENTS_PATH}/kitchen-pending`);
    for (const eventId of asList(asRecord(asRecord(data).data).eventIds)) {
      if (typeof eventId === "string") await claimWaiterKitchenTicket(eventId);
    }
  } catch (error) {
    reportError("waiterKitchenTickets:catchUp", error);
  }
}
