import { notifStore } from "@/core/notify/notifStore";
import type { OrderStatus } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { openRequests } from "@/kitchen/spoken/kitchenWord";
import { ordersNow, ordersOfTicket } from "@/kitchen/tickets/cooksOfOrder";
import { isChangeTicket, type KitchenOrder } from "@/printing/model/kitchenOrder";
import { tableStore } from "@/tables/store/tableStore";
import { dropTicketToCheck, readTicketsToCheck, type TicketToCheck } from "./ticketsToCheck";

/** Its last dish may be at another table already: until that is answered, nobody knows in which order. */
const isMoving = (orderId: string) =>
  Object.values(tableStore.getState().sessions).some(({ items }) =>
    items.some(({ openMove, backendOrderId }) => openMove && backendOrderId === orderId),
  );

/** Whether nobody is to make these orders' dishes, wherever they went: another till may have moved them. */
async function areOver(orderIds: readonly string[], over: readonly OrderStatus[]): Promise<boolean> {
  const isOver = async (id: string) => {
    const now = await fetchOrder(id).catch(() => undefined);
    return now !== undefined && over.includes(now.status) && !isMoving(id) && areOver(now.movedTo ?? [], over);
  };

  return (await Promise.all(orderIds.map(isOver))).every(Boolean);
}

/** Nobody cooks what was cancelled meanwhile. A ticket that says so itself has to come out. */
export async function isTicketCancelled(order: KitchenOrder): Promise<boolean> {
  const orderIds = ordersNow(order.id);
  if (isChangeTicket(order) || !(await areOver(orderIds, ["CANCELLED"]))) return false;
  // While the server was asked, a dish may have come to another table.
  return ordersNow(order.id).length === orderIds.length;
}

const ticketOf = (entry: TicketToCheck): KitchenOrder | undefined =>
  "ticket" in entry ? entry.ticket.order : entry.papers[0]?.order;

/**
 * Whoever is asked to look for a ticket, or to tell the kitchen of an order, is asked no more once that is cancelled,
 * at whatever till. Of all orders, when nothing says which have changed.
 */
export async function endRequests(changedId?: string): Promise<void> {
  const isMeant = (orderIds: readonly string[]) => changedId === undefined || orderIds.includes(changedId);

  for (const entry of readTicketsToCheck()) {
    const order = ticketOf(entry);
    if (order && isMeant(ordersOfTicket(order)) && (await isTicketCancelled(order))) dropTicketToCheck(entry.id);
  }

  for (const { about, orderId, ends } of openRequests())
    if (isMeant(ordersNow(orderId)) && (await areOver(ordersNow(orderId), ends)))
      notifStore.getState().settleNotif(about);
}
