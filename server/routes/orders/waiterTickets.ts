import type { Context, RouteFamily } from "../../kernel/api";
import { type KitchenTicketRecord, KitchenTickets } from "../../orders/kitchen/kitchenTickets";

/** Takes a ticket in and tells the tills: the first to claim it prints it. */
export function announceWaiterTicket(
  { store, realtime, now }: Context,
  restaurantId: string,
  ticket: KitchenTicketRecord["ticket"],
): KitchenTicketRecord {
  const record = new KitchenTickets(store).add(restaurantId, now(), ticket);
  realtime.emit(restaurantId, "table-bill:kitchen-ticket", { eventId: record.id });
  return record;
}

/**
 * Whoever takes a ticket keeps all others from printing it. Giving it back, or saying that it is out, is for the till
 * that has it.
 */
const COOKS = { permission: ["process_payment", "manage_tables", "defer_payment"] } as const;

export const waiterTicketRoutes: RouteFamily = (api, { store }) => {
  const tickets = new KitchenTickets(store);
  const path = "/api/admin/table-bill-events";

  api.get(`${path}/kitchen-pending`, { permission: "anybody" }, ({ restaurantId, now }) => ({
    data: { eventIds: tickets.waiting(restaurantId, now), untaken: tickets.untaken(restaurantId, now) },
  }));

  api.post(`${path}/:id/kitchen-claim`, COOKS, (call) => ({ data: tickets.claim(call) }));

  api.delete(`${path}/:id/kitchen-claim`, { permission: "anybody" }, (call) => {
    tickets.release(call);
    return { data: {} };
  });

  api.post(`${path}/:id/kitchen-done`, { permission: "anybody" }, (call) => {
    tickets.done(call);
    return { data: {} };
  });
};
