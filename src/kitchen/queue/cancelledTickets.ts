import type { OrderItem } from "@/core/orders/order";
import { ordersOfTicket, papersOf } from "@/kitchen/tickets/cooksOfOrder";
import { claimPrint, releasePrint } from "./kitchenPrintClaims";
import { allows, changeKitchenRetries, inHand, type KitchenRetryEntry } from "./kitchenRetryQueue";

/**
 * Takes the right to print an outside order and gives it back at once. Whoever gets it knows that no paper is out: that
 * would have come out at the till that has this right.
 */
async function claimAndRelease(orderId: string): Promise<{ wasFree: boolean }> {
  const { token } = await claimPrint(orderId).catch((): { token?: string | undefined } => ({}));
  if (token) await releasePrint(orderId, token);
  return { wasFree: token !== undefined };
}

/**
 * Takes out the first ticket of a cancelled order. What a cook has no paper of is not called off there either: it would
 * be taken from another guest.
 */
export async function dropCancelledTicket(ticket: KitchenRetryEntry): Promise<void> {
  const { orderId, owned, order, printedRoutes } = ticket;
  const isKnown = !order.isReprint && !inHand(ticket).copy && (owned || (await claimAndRelease(orderId)).wasFree);
  const orderIds = ordersOfTicket(order);
  const out = papersOf(orderId);

  const calledOff = (dish: OrderItem): OrderItem[] => {
    if (!dish.orderId || !orderIds.includes(dish.orderId)) return [dish];
    if (printedRoutes.length === 0) return [];

    const places = [dish.menuItemId, ...(dish.choices ?? [])].flatMap((product) => out[product ?? ""] ?? []);
    if (places.length === 0) return [dish];

    const papers = Object.fromEntries(Object.entries(out).map(([product, at]) => [product, at.filter(Boolean)]));
    return places.some(Boolean) ? [{ ...dish, papers }] : [];
  };

  changeKitchenRetries((entry) => {
    if (entry.orderId === orderId) return undefined;

    const { token, copy } = inHand(entry);
    const isOurs = entry.owned || token;
    if (!isKnown || !isOurs || copy || !allows("loseDishes", entry)) return entry;

    const items = entry.order.items.flatMap(calledOff);
    // The page that is at its first try ends it.
    const isOver = items.length === 0 && entry.state.step !== "first try";
    return isOver ? undefined : { ...entry, order: { ...entry.order, items } };
  });
}
