import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { isWorthRepeating } from "@/core/http/failures";
import { onTicketOf } from "@/core/kitchen/ticketTable";
import { asList, asRecord, asText } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import type { OrderItem, OrderItemOption, ServiceMode } from "@/core/orders/order";
import { tr } from "@/i18n";
import { linesCalledHere } from "@/kitchen/changes/queuedCalls";
import {
  claimPrint,
  kitchenPrintClaims,
  markKitchenPrintDone,
  takeUp,
  waiterTicketId,
} from "@/kitchen/queue/kitchenPrintClaims";
import { getKitchenPrinter, type KitchenPrinter } from "@/kitchen/queue/kitchenPrinter";
import { printKeptTicket, printWaitingTicket } from "@/kitchen/queue/kitchenRetries";
import { keepTicket, lateTicketsOf, newTicket, notePrinting } from "@/kitchen/queue/kitchenRetryQueue";
import {
  hasForgottenClaims,
  releaseForgottenClaims,
  releaseKitchenClaim,
  TABLE_BILL_EVENTS_PATH,
} from "@/kitchen/queue/waiterTicketClaims";
import { forgetKitchenChange } from "@/kitchen/spoken/kitchenReach";
import { firstTicketNumber } from "@/kitchen/tickets/cooksOfOrder";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { hasKitchenPrinter } from "@/settings/printers/printerRoles";
import { tableLabel } from "@/tables/tableName";
import { ticketTablesAt } from "./outsideOrders";

/**
 * What the server has for the kitchen: orders of the waiter app, and from our back end every change of an order that
 * the kitchen has.
 */
export interface WaiterKitchenTicket {
  /** The table's name. */
  label: string;
  covers?: number | null;
  /** `COMMANDE` orders, `ANNULATION` takes lines back; every other kind changes some. */
  kind: string;
  reason?: string | null;
  /** Of an order without a table. */
  orderNumber?: string | null;
  serviceMode?: ServiceMode | null;
  source?: string | null;
  /** What was said of the whole order. */
  kitchenNote?: string | null;
  lines: Array<{
    productId?: string | null;
    categoryId: string | null;
    name: string;
    quantity: number;
    options?: OrderItemOption[] | null;
    choices?: Array<string | null>;
    comboMenuId?: string;
    orderNumber?: string;
    calls?: string;
    orderId?: string;
  }>;
}

export const ticketItems = (
  ticketId: string,
  at: string,
  lines: ReadonlyArray<WaiterKitchenTicket["lines"][number] & Pick<OrderItem, "papers">>,
): KitchenOrder["items"] =>
  lines.map((line, index) => ({
    id: `${ticketId}-${index}`,
    menuItemId: line.productId ?? "",
    categoryId: line.categoryId,
    name: line.name,
    quantity: line.quantity,
    unitPrice: 0,
    totalPrice: 0,
    options: (line.options ?? []).map((option) => ({ ...option, groupName: null })),
    ...(line.choices ? { choices: line.choices } : {}),
    ...(line.papers ? { papers: line.papers } : {}),
    ...(line.comboMenuId ? { comboMenuId: line.comboMenuId } : {}),
    ...(line.orderNumber ? { orderNumber: line.orderNumber } : {}),
    ...(line.orderId ? { orderId: line.orderId } : {}),
    isHeld: false,
    firedAt: at,
    courseNumber: null,
  }));

const ordersOf = ({ lines }: WaiterKitchenTicket): string[] => [
  ...new Set(lines.flatMap(({ orderId }) => orderId ?? [])),
];

/** The server does not know the number under which the cooks have a sale of an outage. */
function withFirstNumber(ticket: WaiterKitchenTicket): WaiterKitchenTicket {
  const [{ orderId = "" } = {}] = ticket.lines;
  const orderNumber = ticket.orderNumber && firstTicketNumber(orderId);
  if (!orderNumber) return ticket;
  return { ...ticket, orderNumber, lines: ticket.lines.map((line) => ({ ...line, orderNumber })) };
}

/** A plain server names only the table where the guests sit by now. */
async function withTicketTable(order: KitchenOrder): Promise<KitchenOrder> {
  const { kitchenTableName, kitchenCancellation, items } = order;
  if (knowsAdditions() || !kitchenCancellation || !kitchenTableName) return order;
  return { ...order, items: onTicketOf(await ticketTablesAt(kitchenTableName), items) };
}

export const buildWaiterKitchenOrder = (eventId: string, at: string, ticket: WaiterKitchenTicket): KitchenOrder => ({
  id: waiterTicketId(eventId),
  orderNumber: "",
  displayOrderNumber: ticket.orderNumber ?? "",
  ...(ticket.orderNumber ? {} : { kitchenTableName: ticket.label }),
  source: ticket.source ?? "POS",
  status: "PREPARING",
  serviceMode: ticket.serviceMode ?? "DINE_IN",
  totalAmount: 0,
  createdAt: at,
  ...(ticket.covers ? { covers: ticket.covers } : {}),
  ...(ticket.kitchenNote ? { kitchenNote: ticket.kitchenNote } : {}),
  ...(ticket.kind === "ANNULATION" ? { kitchenCancellation: { reason: ticket.reason ?? "" } } : {}),
  ...(ticket.kind !== "ANNULATION" && ticket.kind !== "COMMANDE" ? { kitchenModification: true } : {}),
  ...(ordersOf(ticket).length > 0 ? { changedOrderIds: ordersOf(ticket) } : {}),
  items: ticketItems(eventId, at, ticket.lines),
});

/** The printer of a till that prints kitchen tickets by itself; nothing on every other till. */
export async function automaticPrinter(): Promise<KitchenPrinter | undefined> {
  return deviceSettingsStore.getState().autoPrintKitchen && hasKitchenPrinter() ? getKitchenPrinter() : undefined;
}

/** Prints a ticket that this till has been granted. Never fails: somebody is told. */
async function printClaimed(eventId: string, order: KitchenOrder, printer: KitchenPrinter): Promise<void> {
  const { kitchenTableName, displayOrderNumber } = order;
  const label = kitchenTableName ? tableLabel(kitchenTableName) : `#${displayOrderNumber}`;
  keepTicket(newTicket(order, kitchenTableName ? tableLabel(kitchenTableName) : (displayOrderNumber ?? ""), eventId));
  notePrinting(order.id, {}, { order: await withTicketTable(order) });

  try {
    await printKeptTicket(order.id, printer);
  } catch (error) {
    reportError("waiterKitchenTickets:print", error);
    const reason = (error instanceof Error && error.message) || String(error);
    notifStore
      .getState()
      .addNotif(tr("Bon cuisine non imprime pour {{p0}} : {{p1}}", { p0: label, p1: reason }), "error");
  }
}

/** The server may have a ticket that it announces no more. */
let isSomeLeft = false;
whileOpen(() => isSomeLeft || hasForgottenClaims(), catchUpWaiterKitchenTickets);

/** A ticket that this till has, and is printing. */
interface Taken {
  printed: Promise<void>;
}

async function claimTicket(eventId: string, printer: KitchenPrinter): Promise<Taken | undefined> {
  // Asked first: once the server has heard of these calls, it has taken them off its own tickets.
  const calledHere = await linesCalledHere();
  const ticketId = waiterTicketId(eventId);
  const claim = await claimPrint(ticketId);

  if (!claim.token) {
    // The till that has it may be switched off before it prints: then somebody else has to.
    isSomeLeft = true;
    kitchenPrintClaims.forget(ticketId);
    return undefined;
  }

  try {
    if (!claim.ticket) throw new Error("The claim was granted without a ticket");

    const ticket = withFirstNumber(claim.ticket as WaiterKitchenTicket);
    // The time of a held dish came at the server, while this till could not reach it and called for the dish itself.
    const lines = ticket.lines.filter(({ calls }) => !calls || !calledHere.has(calls));
    if (lines.length === 0) return { printed: markKitchenPrintDone(ticketId) };

    const order = buildWaiterKitchenOrder(eventId, asText(claim.at) ?? new Date().toISOString(), { ...ticket, lines });
    const papers = printer.planKitchenTickets(order);
    if (papers.some(({ copies }) => copies > 0)) return { printed: printClaimed(eventId, order, printer) };

    // No cook reads it here. Asked for again, it would be kept from the till that has a paper for it.
    if (papers.length > 0) forgetKitchenChange(eventId);
    await releaseKitchenClaim(eventId);
    return undefined;
  } catch (error) {
    // Without returning it to the server, nobody would print the ticket.
    await releaseKitchenClaim(eventId);
    throw error;
  }
}

/** The server announces a ticket once. What it could not give to any till waits there to be asked for. */
function reportFailure(context: string, error: unknown): void {
  reportError(`waiterKitchenTickets:${context}`, error);
  if (isWorthRepeating(error)) isSomeLeft = true;
}

/** Takes a ticket, if the server grants it to this till. */
async function takeTicket(eventId: string): Promise<Taken | undefined> {
  const ticketId = waiterTicketId(eventId);
  if (!takeUp(ticketId)) return undefined;

  try {
    const printer = await automaticPrinter();
    if (printer) return await claimTicket(eventId, printer);
  } catch (error) {
    reportFailure("claim", error);
  }

  kitchenPrintClaims.forget(ticketId);
  return undefined;
}

/** Prints one ticket, if the server grants it to this till. */
export async function claimWaiterKitchenTicket(eventId: string): Promise<void> {
  await (
    await takeTicket(eventId)
  )?.printed;
}

/** Dishes of a table that are changed together come one by one. */
const GROWTH_MS = 1000;
const growing = new Map<string, ReturnType<typeof setTimeout>>();

/** What waits here for paper of the order or table that was changed. Its guests may have changed tables since. */
const waitingOf = (place: string, changedId?: string) =>
  lateTicketsOf(place.startsWith("#") ? place.slice(1) : tableLabel(place), changedId ? [changedId] : []);

/** The server has a ticket for whoever can print it. One that may grow is taken once nothing more comes. */
export function hearOfKitchenTicket(eventId: string, mayGrow: boolean, place = "", orderId?: string): void {
  const take = async () => {
    growing.delete(eventId);
    if (await takeTicket(eventId)) return;
    // Another till has the change: the cook should read it beside the first ticket, not minutes before.
    for (const entry of waitingOf(place, orderId)) await printWaitingTicket(entry).catch(() => undefined);
  };

  clearTimeout(growing.get(eventId));
  // With the first ticket still here this till takes it at once: any other one could print it first.
  if (mayGrow && waitingOf(place, orderId).length === 0) growing.set(eventId, setTimeout(take, GROWTH_MS));
  else void take();
}

async function forEachWaiting(work: (eventId: string) => Promise<unknown>): Promise<void> {
  isSomeLeft = false;

  try {
    await releaseForgottenClaims();
    if (!(await automaticPrinter())) return;
    const { data } = await getClient().get<unknown>(`${TABLE_BILL_EVENTS_PATH}/kitchen-pending`);

    for (const eventId of asList(asRecord(asRecord(data).data).eventIds)) {
      if (typeof eventId === "string") await work(eventId);
    }
  } catch (error) {
    reportFailure("catchUp", error);
  }
}

/** Prints the tickets that no till has taken, one after the other. */
export async function catchUpWaiterKitchenTickets(): Promise<void> {
  await forEachWaiting(claimWaiterKitchenTicket);
}

/**
 * Takes what this till has just changed, if it prints for the kitchen. What a table then orders comes out after it, and
 * nobody waits for the printer.
 */
export async function takeKitchenTickets(): Promise<void> {
  await forEachWaiting(takeTicket);
}
