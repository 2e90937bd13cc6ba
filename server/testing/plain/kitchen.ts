import { asList, asRecord } from "@/core/lib/json";
import { kinds } from "../../model";
import type { KitchenTicketRecord } from "../../orders/kitchen/kitchenTickets";
import { tableBills } from "../../orders/tables/tableBills";
import { announceWaiterTicket } from "../../routes/orders/waiterTickets";
import type { Differences, PlainCall } from "./difference";

const EVENTS = "/api/admin/table-bill-events";

/** The record of any restaurant that has this id. */
function findIn<T>({ context }: PlainCall, find: (restaurantId: string) => T | undefined): T | undefined {
  return context.store.restaurants("account").map(find).find(Boolean);
}

const isOfChange = (id: unknown, call: PlainCall): boolean =>
  findIn(call, (restaurantId) =>
    call.context.store.kind<KitchenTicketRecord>("waiter-ticket").find(restaurantId, String(id)),
  )?.about !== undefined;

const cancellations = new WeakMap<object, () => unknown>();

/** What a waiter takes back comes as a ticket of the waiters' app, like what they order. */
function noteCancellation({ quantity, reason }: Record<string, unknown>, call: PlainCall): void {
  const { context, request } = call;
  const { id = "", orderId = "", itemId } = request.params as Record<string, string | undefined>;
  const announce = findIn(call, (restaurantId) => {
    const line = kinds(context.store)
      .orders.find(restaurantId, orderId)
      ?.items.find((item) => item.id === itemId);
    const bill = tableBills(context.store).find(restaurantId, id);
    if (!line || !bill) return undefined;

    const lines = [
      {
        ...(line.productId ? { productId: line.productId } : {}),
        categoryId: line.categoryId,
        name: line.productName,
        quantity: Number(quantity),
        options: [],
      },
    ];

    return () =>
      announceWaiterTicket(context, restaurantId, {
        label: bill.tableName,
        covers: bill.covers,
        kind: "ANNULATION",
        reason: String(reason ?? ""),
        lines,
      });
  });

  if (announce) cancellations.set(request, announce);
}

/**
 * It has the tickets of the waiters' app and no others: what our back end writes of a change is neither announced nor
 * listed.
 */
export const KITCHEN: Differences = [
  { event: "table-bill:kitchen-ticket", isMissing: ({ mayGrow }) => mayGrow === true },
  {
    at: `GET ${EVENTS}/kitchen-pending`,
    after: (answer, call) =>
      answer.data
        ? { data: { eventIds: asList(asRecord(answer.data).eventIds).filter((id) => !isOfChange(id, call)) } }
        : answer,
  },
  {
    at: `POST ${EVENTS}/:id/kitchen-claim`,
    lacks: [
      "alreadyPrinted",
      "orderNumber",
      "serviceMode",
      "source",
      "kitchenNote",
      "comboMenuId",
      "isForAll",
      "orderId",
    ],
  },
  { at: `POST ${EVENTS}/:id/kitchen-done`, isMissing: true },
  {
    at: "POST /api/waiter/bills/:id/orders/:orderId/items/:itemId/cancel",
    before: noteCancellation,
    after: (answer, { request }) => {
      if (answer.order) cancellations.get(request)?.();
      return answer;
    },
  },
  { at: "PATCH /api/orders/:id/items/:itemId/fire", lacks: ["isKitchenTold"] },
  { at: "PUT /api/admin/kds/:id/status", after: (answer) => (answer.order ? {} : answer) },
];
