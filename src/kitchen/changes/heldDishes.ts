import { isRetriableAdminError } from "@/core/adminQueue/adminMutations";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { wasSilent } from "@/core/http/health";
import { isInKitchen } from "@/core/kitchen/inKitchen";
import { OFFLINE_ORDER_PREFIX, type Order } from "@/core/orders/order";
import { fireOrderItem } from "@/core/orders/service/orderService";
import { currentTime } from "@/core/time/clock";
import { readWaiterBillOf } from "@/kitchen/outside/outsideOrders";
import { automaticPrinter } from "@/kitchen/outside/waiterKitchenTickets";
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

async function sendAndPrint(order: Order, itemId: string): Promise<Order | undefined> {
  const dish = order.items.find(({ id }) => id === itemId);
  const isOwed = dish && isInKitchen(order) && (await isPaperOurs({ ...order, items: [dish] }));
  const prints = isOwed && (await loadChangePrints().catch((error: unknown) => reportError("heldDishes:load", error)));
  if (!prints) return (await tellServer(order, itemId, false))?.order;
  if ((await linesCalledHere()).has(itemId)) return undefined;
  const said = { dishes: [{ productId: dish.menuItemId, name: dish.name }] };
  // An earlier change of this order whose paper is still owed keeps its place, and must not tell of this dish again.
  const earlier = readOpenChanges().find(({ before }) => before.id === order.id);
  if (!earlier) keepOpenChange(order, said);

  try {
    const [answer] = await Promise.all([tellServer(order, itemId, true), wasSilent() || readWaiterBillOf(order)]);
    if (!answer?.isKitchenTold)
      void prints.printKitchenModification([{ before: order, after: withDishSent(order, itemId), said }]);
    if (earlier)
      keepOpenChange(
        { ...earlier.before, items: withDishSent({ ...order, items: earlier.before.items }, itemId).items },
        earlier.said,
        earlier.startedAt,
      );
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
