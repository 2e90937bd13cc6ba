import { createLook } from "@/core/connection/lookAgain";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { isWorthRepeating } from "@/core/http/failures";
import { asList, asRecord, asText } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import type { OrderItemOption } from "@/core/orders/order";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { tr } from "@/i18n";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { getKitchenPrinter, type KitchenPrinter } from "@/kitchen/queue/kitchenPrinter";
import { waiterTicketId } from "@/kitchen/queue/kitchenPrintClaims";
import { readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { keepTicket, printKeptTicket } from "@/kitchen/queue/printTicket";
import { claimWaiterTicket, hasForgottenClaims, releaseForgottenClaims, releaseKitchenClaim, TABLE_BILL_EVENTS_PATH } from "@/kitchen/queue/waiterTicketClaims";
import { tableLabel } from "@/kitchen/tickets/tableLabel";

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
  id: waiterTicketId(eventId),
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

/** The printer of a till that prints kitchen tickets by itself; nothing on every other till. */
const automaticPrinter = async (): Promise<KitchenPrinter | undefined> => (deviceSettingsStore.getState().autoPrintKitchen ? getKitchenPrinter() : undefined);

/** Prints a ticket that this till has been granted. Never fails: somebody is told. */
async function printClaimed(eventId: string, order: KitchenOrder, printer: KitchenPrinter): Promise<void> {
  const label = order.kitchenTableName ?? "";
  const ticket = { orderId: order.id, label: tableLabel(label), order, token: eventId };
  keepTicket(ticket);
  try {
    await printKeptTicket(ticket, printer);
  } catch (error) {
    reportError("waiterKitchenTickets:print", error);
    const reason = (error instanceof Error && error.message) || String(error);
    notifStore.getState().addNotif(tr("Bon cuisine non imprime pour {{p0}} : {{p1}}", { p0: label, p1: reason }), "error");
  }
}

async function claimAndPrint(eventId: string, printer: KitchenPrinter): Promise<void> {
  const granted = await claimWaiterTicket(eventId);
  if (!granted) return;
  try {
    if (!granted.ticket) throw new Error("The claim was granted without a ticket");
    const order = buildWaiterKitchenOrder(eventId, asText(granted.at) ?? new Date().toISOString(), granted.ticket as WaiterKitchenTicket);
    if (printer.planKitchenTickets(order).length === 0) await releaseKitchenClaim(eventId);
    else await printClaimed(eventId, order, printer);
  } catch (error) {
    // Without returning it to the server, nobody would print the ticket.
    await releaseKitchenClaim(eventId);
    throw error;
  }
}

const LOOK_AGAIN_MS = 20_000;
const nextLook = createLook(catchUpWaiterKitchenTickets);

/** The server announces a ticket once. What it could not give to any till waits there to be asked for. */
function reportFailure(context: string, error: unknown): void {
  reportError(`waiterKitchenTickets:${context}`, error);
  if (isWorthRepeating(error)) nextLook.in(LOOK_AGAIN_MS);
}

const pendingKitchenClaims = new Set<string>();

/** Prints one ticket, if the server grants it to this till. */
export async function claimWaiterKitchenTicket(eventId: string): Promise<void> {
  const isWaiting = readKitchenRetryQueue().some(({ orderId }) => orderId === waiterTicketId(eventId));
  if (isWaiting || pendingKitchenClaims.has(eventId)) return;
  pendingKitchenClaims.add(eventId);
  try {
    const printer = await automaticPrinter();
    if (printer) await claimAndPrint(eventId, printer);
  } catch (error) {
    reportFailure("claim", error);
  } finally {
    pendingKitchenClaims.delete(eventId);
    if (hasForgottenClaims()) nextLook.in(LOOK_AGAIN_MS);
  }
}

/** Prints the tickets that no till has taken, one after the other. */
export async function catchUpWaiterKitchenTickets(): Promise<void> {
  try {
    await releaseForgottenClaims();
    if (!(await automaticPrinter())) return;
    const { data } = await getClient().get<unknown>(`${TABLE_BILL_EVENTS_PATH}/kitchen-pending`);
    for (const eventId of asList(asRecord(asRecord(data).data).eventIds)) {
      if (typeof eventId === "string") await claimWaiterKitchenTicket(eventId);
    }
  } catch (error) {
    reportFailure("catchUp", error);
  }
}
