import { isRetriableAdminError } from "@/core/adminQueue/adminMutations";
import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { askAdditions } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { wasSilent } from "@/core/http/health";
import { isInKitchen } from "@/core/kitchen/inKitchen";
import { withWindowLock } from "@/core/lib/windowLock";
import { isClosedStatus, OFFLINE_ORDER_PREFIX, type Order, type OrderItem } from "@/core/orders/order";
import { readActiveOrdersCache } from "@/core/orders/service/orderCaches";
import { fetchOrder, fireOrderItem } from "@/core/orders/service/orderService";
import { currentTime } from "@/core/time/clock";
import { readWaiterBillOf } from "@/kitchen/outside/outsideOrders";
import { automaticPrinter } from "@/kitchen/outside/waiterKitchenTickets";
import { endTimes, ordersNow, type TimedDish, timesUp, withoutTakenBack } from "@/kitchen/tickets/cooksOfOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { inChangesTurn, loadChangePrints } from "./kitchenChanges";
import { dropOpenChange, keepOpenChange, readOpenChanges } from "./openChanges";
import { linesCalledHere, queueCall } from "./queuedCalls";

/** The order once this dish is called for. What was ready is being cooked again. */
export function withDishSent(order: Order, itemId: string): Order {
  const now = currentTime().toISOString();
  const items = order.items.map((item) => (item.id === itemId ? { ...item, isHeld: false, firedAt: now } : item));
  return { ...order, status: order.status === "READY" ? "PREPARING" : order.status, updatedAt: now, items };
}

const withDishesSent = (order: Order, itemIds: readonly string[]): Order => itemIds.reduce(withDishSent, order);

/** Nothing when it waits in the queue. */
async function tellServer(
  { id }: Order,
  itemId: string,
  printsItself: boolean,
): Promise<Awaited<ReturnType<typeof fireOrderItem>> | undefined> {
  try {
    // The server does not know a sale of an outage yet, and on a dead network the cook would wait for seconds.
    if (!id.startsWith(OFFLINE_ORDER_PREFIX) && !wasSilent()) return await fireOrderItem(id, itemId, printsItself);
  } catch (error) {
    if (!isRetriableAdminError(error)) throw error;
  }

  await queueCall(id, itemId, printsItself);
  return undefined;
}

/** With a plain server nobody else would: a till without a printer then says that the kitchen got nothing. */
async function isPaperOurs(order: Order): Promise<boolean> {
  if (!knowsAdditions()) return deviceSettingsStore.getState().autoPrintKitchen;
  const printer = await automaticPrinter().catch(() => undefined);
  return printer !== undefined && printer.planKitchenTickets(order).length > 0;
}

const openChangeOf = ({ id }: Order) => readOpenChanges().find(({ before }) => before.id === id);

/** Whatever paper is still owed of this order, the kitchen has heard of these dishes. */
function tellNoMoreOf(order: Order, itemIds: readonly string[]): void {
  const change = openChangeOf(order);
  if (!change) return;
  const { before, said, startedAt } = change;
  keepOpenChange(
    { ...before, items: withDishesSent({ ...order, items: before.items }, itemIds).items },
    said,
    startedAt,
  );
}

async function sendAndPrint(order: Order, itemId: string): Promise<Order | undefined> {
  // Its time may have come, or a colleague have called for it, while this waited for its turn.
  const known = readActiveOrdersCache().find(({ id }) => id === order.id);
  if (known?.items.some(({ id, isHeld }) => id === itemId && !isHeld)) return known;

  const dish = order.items.find(({ id }) => id === itemId);
  const isOwed = dish && isInKitchen(order) && (await isPaperOurs({ ...order, items: [dish] }));
  const prints = isOwed && (await loadChangePrints().catch((error: unknown) => reportError("heldDishes:load", error)));
  if (!prints) return (await tellServer(order, itemId, false))?.order;
  if ((await linesCalledHere()).has(itemId)) return undefined;

  const said = { dishes: [{ productId: dish.menuItemId, name: dish.name }] };
  // An earlier change of this order whose paper is still owed keeps its place.
  const earlier = openChangeOf(order);
  if (!earlier) keepOpenChange(order, said);

  try {
    const [answer] = await Promise.all([tellServer(order, itemId, true), wasSilent() || readWaiterBillOf(order)]);
    if (!answer?.isKitchenTold)
      void prints.printKitchenModification([{ before: order, after: withDishSent(order, itemId), said }]);
    tellNoMoreOf(order, [itemId]);
    return answer?.order;
  } finally {
    if (!earlier) dropOpenChange(order.id);
  }
}

/**
 * Calls for a held dish, and gives the order as the server then has it; nothing while the server is away. A till that
 * prints for the kitchen prints this paper itself, and says so beforehand: after a lost answer it could not know
 * whether the server has written one.
 */
export const sendHeldDish = (order: Order, itemId: string): Promise<Order | undefined> =>
  inChangesTurn(() => sendAndPrint(order, itemId));

/** Nobody waits any more for what was wanted so long ago. */
const PRINTABLE_MS = 2 * 3_600_000;
/** A server may count in whole minutes, and from a moment before. */
const ABOUT_MS = 60_000;

/** Whether the server has sent the dish by itself. Whoever did so before its time has told the kitchen. */
const isSentInTime = ({ firedAt }: OrderItem, { since, minutes }: TimedDish): boolean =>
  Date.parse(firedAt ?? "") > Date.parse(since) + minutes * 60_000 - ABOUT_MS;

/** The dish, if the kitchen waits for it. In another order, since an outage or at another table, its line is new. */
const findTimed = ({ id, items }: Order, dish: TimedDish, orderId: string): OrderItem | undefined =>
  items
    .filter((item) => (id === orderId ? item.id === dish.lineId : item.menuItemId === dish.productId))
    .find((item) => item.isHeld || isSentInTime(item, dish));

/** As far as it is known while the server is away. */
async function readOrder(orderId: string): Promise<Order[]> {
  const known = readActiveOrdersCache().filter(({ id }) => id === orderId);
  if (orderId.startsWith(OFFLINE_ORDER_PREFIX) || (known.length > 0 && wasSilent())) return known;

  try {
    return [await fetchOrder(orderId)];
  } catch (error) {
    if (failedAnswer(error).status === 404) return [];
    if (known.length === 0) throw error;
    return known;
  }
}

/** Tells the server, where it has not sent them by itself, and the kitchen: with one paper. */
async function callInTime(order: Order, dishes: readonly OrderItem[]): Promise<void> {
  const prints = await loadChangePrints();

  for (const { id, isHeld } of dishes) {
    // Whatever it says to that, the guests wait for their dish.
    if (isHeld) await tellServer(order, id, true).catch((error: unknown) => reportError("heldDishes:tell", error));
  }

  if (!wasSilent()) await readWaiterBillOf(order);
  const ids = dishes.map(({ id }) => id);
  const items = order.items.map((item) => (ids.includes(item.id) ? { ...item, isHeld: true } : item));
  const said = { dishes: dishes.map(({ menuItemId, name }) => ({ productId: menuItemId, name })) };
  void prints.printKitchenModification([{ before: { ...order, items }, after: withDishesSent(order, ids), said }]);
  tellNoMoreOf(order, ids);
}

async function callTimedDishes(orderId: string): Promise<void> {
  // Somebody may have called for one of them while this waited for its turn.
  const dishes = timesUp().find((order) => order.orderId === orderId)?.dishes ?? [];
  const isLate = ({ toldAt, minutes }: TimedDish) => Date.now() - toldAt > minutes * 60_000 + PRINTABLE_MS;
  const isServers = await askAdditions();
  const orderIds = ordersNow(orderId).filter((id) => !isServers || id.startsWith(OFFLINE_ORDER_PREFIX));
  const orders = dishes.every(isLate) ? [] : (await Promise.all(orderIds.map(readOrder))).flat();

  for (const order of orders.filter(({ status }) => !isClosedStatus(status)).map(withoutTakenBack)) {
    const due = new Set(dishes.flatMap((dish) => findTimed(order, dish, orderId) ?? []));
    if (due.size > 0 && isInKitchen(order) && (await isPaperOurs({ ...order, items: [...due] })))
      await callInTime(order, [...due]);
  }

  endTimes(orderId, dishes);
}

/**
 * Calls for the dishes whose time has come. Our back end does that by itself. A plain server may send them, but no cook
 * hears of it: the till whose paper says "Dans 5 min" prints the next one too, also while the server is away.
 */
export const callDishesInTime = async (): Promise<void> => {
  await withWindowLock("timed_dishes", async () => {
    for (const { orderId } of timesUp())
      await inChangesTurn(() => callTimedDishes(orderId)).catch((error: unknown) =>
        reportError("heldDishes:time", error),
      );
  });
};

whileOpen(() => timesUp().length > 0, callDishesInTime, { worksAlone: true });
