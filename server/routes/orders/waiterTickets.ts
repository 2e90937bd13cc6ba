import type { Api, Call, Context, RouteFamily } from "../../kernel/api";
import type { Store } from "../../kernel/store";

/** What a waiter sent to the kitchen from the waiter app, until some till has printed it. */
export interface WaiterTicketRecord {
  id: string;
  ticket: {
    label: string;
    covers?: number;
    kind: string;
    reason?: string;
    lines: Array<{ productId?: string; categoryId: string | null; name: string; quantity: number; options?: unknown[] }>;
  };
  /** The till that prints it, or has. */
  claimedBy: string | null;
  createdAt: string;
}

const WAITING = "waiting";
/** Nobody cooks this morning what was ordered last night: older tickets are for people to look up. */
const PRINTABLE_MS = 2 * 3_600_000;

const tickets = (store: Store) => store.kind<WaiterTicketRecord>("waiter-ticket", { state: (ticket) => (ticket.claimedBy === null ? WAITING : null), label: "Bon cuisine" });

/** Takes a ticket in and tells the tills: the first to claim it prints it. */
export function announceWaiterTicket({ store, realtime, now }: Context, restaurantId: string, ticket: WaiterTicketRecord["ticket"]): WaiterTicketRecord {
  const record = tickets(store).create(restaurantId, { ticket, claimedBy: null, createdAt: now().toISOString() });
  realtime.emit(restaurantId, "table-bill:kitchen-ticket", { eventId: record.id });
  return record;
}

const tillOf = ({ session }: Call): string => session.deviceId ?? session.account.id;

export const waiterTicketRoutes: RouteFamily = (api: Api, { store }) => {
  const kind = tickets(store);

  api.get("/api/admin/table-bill-events/kitchen-pending", {}, ({ restaurantId, now }) => {
    const from = new Date(now.getTime() - PRINTABLE_MS).toISOString();
    return { data: { eventIds: kind.list(restaurantId, { state: WAITING, from }).map(({ id }) => id) } };
  });

  api.post("/api/admin/table-bill-events/:id/kitchen-claim", {}, (call) => {
    const record = kind.get(call.restaurantId, call.params.id ?? "");
    if (record.claimedBy !== null) return { data: { granted: false } };
    kind.patch(call.restaurantId, record.id, { claimedBy: tillOf(call) });
    return { data: { granted: true, ticket: record.ticket, at: record.createdAt } };
  });

  api.delete("/api/admin/table-bill-events/:id/kitchen-claim", {}, (call) => {
    const record = kind.get(call.restaurantId, call.params.id ?? "");
    // A till may only give back what it took: another one may be printing the ticket right now.
    if (record.claimedBy === tillOf(call)) kind.patch(call.restaurantId, record.id, { claimedBy: null });
    return { data: {} };
  });
};
