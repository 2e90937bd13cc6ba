/**
 * What the kitchen hears of an order that changes. With a plain server the till prints it, from the order as it reads
 * it before and after: the paper then says what was done, once, whichever answer was lost and however often the person
 * pressed. Our back end writes one ticket a change, for every door, until a till with a kitchen printer
 * says that it is out (`kitchen/outside/waiterKitchenTickets.ts`); a till then prints by itself only what it has just
 * sold or sent, a held dish too (`heldDishes.ts`). When no till takes the ticket, the one where the change was made
 * says so (`kitchen/spoken/kitchenReach.ts`).
 */
import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { askAdditions } from "@/core/http/client";
import { failedAnswer, mayHaveBeenDone } from "@/core/http/failures";
import { isInKitchen } from "@/core/kitchen/inKitchen";
import { createTurns } from "@/core/lib/turns";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { readWaiterBillOf, shouldPrintOutsideOrder } from "@/kitchen/outside/outsideOrders";
import { takeKitchenTickets } from "@/kitchen/outside/waiterKitchenTickets";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { type ChangeSaid, dropOpenChange, keepOpenChange, type OpenChange, readOpenChanges } from "./openChanges";

export const loadChangePrints = () => import("./printChanges");

/** Tells the kitchen that an order was cancelled or given back here, or only some of its dishes. Never fails. */
export const tellTakenBack = (order: Order, itemIds?: readonly string[]): Promise<void> =>
  loadChangePrints()
    .then((prints) => prints.printTakenBack(order, itemIds))
    .catch((error: unknown) => reportError("kitchenChanges:takenBack", error));

const { inTurn, clear } = createTurns();
globalThis.addEventListener?.("pagehide", clear);

/** Of two changes at once, each would print the other's too. */
export const inChangesTurn = <T>(work: () => Promise<T>): Promise<T> => inTurn("changes", work);

/** For so long a write that got no answer may still be carried out, and another window may be in the middle of one. */
const UNSURE_MS = 30_000;
/** Nobody cooks this morning what was changed last night. */
const PRINTABLE_MS = 2 * 3_600_000;
const LEFT_MS = 10_000;

async function readOrder(orderId: string): Promise<Order[]> {
  try {
    return [await fetchOrder(orderId)];
  } catch (error) {
    if (failedAnswer(error).status !== 404) throw error;
    dropOpenChange(orderId);
    return [];
  }
}

/**
 * Prints what has become of these orders since they were written down, and gives them as they are. `isOver`: nothing
 * more can come of it.
 */
async function printOpenChanges(orderIds: readonly string[], isOver = false): Promise<Order[]> {
  const [prints, ...read] = await Promise.all([loadChangePrints(), ...orderIds.map(readOrder)]);
  const orders = read.flat();
  await Promise.all(
    orders
      .filter(({ id }) => readOpenChanges().some(({ before, said }) => before.id === id && !said.table))
      .map(readWaiterBillOf),
  );
  // Another window may have read a later state meanwhile.
  const made = readOpenChanges().flatMap((change) =>
    orders
      .filter(({ id, updatedAt }) => id === change.before.id && !(updatedAt < change.before.updatedAt))
      .map((after) => ({ ...change, after: prints.withWaits(after, change.said.waits) })),
  );

  void prints.printKitchenModification(made);

  for (const { after, said, startedAt } of made) {
    if (isOver || Date.now() - startedAt > UNSURE_MS) dropOpenChange(after.id);
    else keepOpenChange(after, said, startedAt);
  }

  return orders.map((order) => made.find(({ after }) => after.id === order.id)?.after ?? order);
}

async function printNowOrLater(orderIds: readonly string[], isOver: boolean): Promise<void> {
  try {
    await printOpenChanges(orderIds, isOver);
  } catch (error) {
    reportError("kitchenChanges:read", error);
  }
}

/** Prints the changes that no answer came for, or that a page left behind. */
export const resumeKitchenChanges = (): Promise<void> =>
  inChangesTurn(async () => {
    for (const { before, startedAt } of readOpenChanges())
      if (Date.now() - startedAt > PRINTABLE_MS) dropOpenChange(before.id);
    const tickets = new Map<string, string[]>();

    for (const { before, said } of readOpenChanges()) {
      const place = said.table?.name || before.id;
      tickets.set(place, [...(tickets.get(place) ?? []), before.id]);
    }

    for (const orderIds of tickets.values()) await printNowOrLater(orderIds, false);
  });

/** A younger one may be under way, here or in another window, which prints it. */
const isLeftOpen = ({ startedAt }: OpenChange) => Math.abs(Date.now() - startedAt) > LEFT_MS;
whileOpen(() => readOpenChanges().some(isLeftOpen), resumeKitchenChanges);

export interface KitchenChange<T> extends ChangeSaid {
  orderIds: readonly string[];
  /** Of work that does not fail but says how it went: whether the server has answered all of it. */
  isAnswered?: (result: T) => boolean;
}

/** `read`: the orders as the server has just given them, where they had to be asked for. */
type Work<T> = (read: readonly Order[]) => Promise<T>;

async function withOwnPaper<T>(
  { orderIds, isAnswered = () => true, ...said }: KitchenChange<T>,
  work: Work<T>,
): Promise<T> {
  const orders = await printOpenChanges(orderIds);
  const cooked = orders.filter((order) =>
    said.table ? order.status !== "CANCELLED" : isInKitchen(order) || shouldPrintOutsideOrder(order),
  );

  for (const order of cooked) keepOpenChange(order, said);
  const ids = cooked.map(({ id }) => id);

  try {
    const result = await work(orders);
    await printNowOrLater(ids, isAnswered(result));
    return result;
  } catch (error) {
    if (mayHaveBeenDone(error)) await printNowOrLater(ids, false);
    else ids.forEach(dropOpenChange);
    throw error;
  }
}

/**
 * Changes orders that the kitchen may have, and decides who writes the ticket: our back end, from which some till takes
 * it, or this till. What a table orders afterwards comes out after it, and nobody waits for the printer.
 */
export async function withKitchenPaper<T>(change: KitchenChange<T>, work: Work<T>): Promise<T> {
  if (change.orderIds.length === 0 || !deviceSettingsStore.getState().autoPrintKitchen) return work([]);
  if (!(await askAdditions())) return inChangesTurn(() => withOwnPaper(change, work));

  const result = await work([]);
  const taken = takeKitchenTickets();
  if (change.table) await taken;
  return result;
}
