/*
 * Serves the waiters' app: it opens bills, adds orders to them, cancels lines, and sets covers,
 * tip and discount. A handler gets a Desk and a TableBills built on it, so orders and bills are
 * changed on behalf of the same member. A new order is created first, then announced to the
 * kitchen, then moved on to preparation. Changes to a bill reach its unpaid orders first, and the
 * bill is saved last.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { HELD_OPTION } from "@/core/kitchen/heldWords";
import { isUnpaid } from "@/core/orders/orderActs";
import { normalizeOrder } from "@/core/orders/service/normalizeOrder";
import type { Call, RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { kinds, type OrderRecord } from "../../model";
import { changeOrder } from "../../orders/change";
import { createOrder } from "../../orders/create";
import { moveOrder } from "../../orders/kitchen/kitchen";
import { cancelLine, discountOrder } from "../../orders/lines";
import { newOrder, orderDiscount, quantity } from "../../orders/requests";
import { Desk } from "../../orders/rights/desk";
import { requireRights, rightsForBillDiscount } from "../../orders/rights/rights";
import { openBill, TableBills } from "../../orders/tables/tableBills";
import { orderAnswer } from "../../orders/wire";
import { announceWaiterTicket } from "./waiterTickets";

const BILLS = "/api/waiter/bills";
const SERVES = { permission: "manage_tables" } as const;

/**
 * The key is required because the order route uses it to recognise an order that is sent twice.
 */
const order = newOrder
  .pick({ items: true, customItems: true, kitchenNote: true })
  .extend({ idempotencyKey: z.string().min(1).max(200) });

/**
 * Turns an order into the lines of a kitchen ticket. The held mark comes first, then the chosen
 * options, then the note as an option priced 0: a held steak with "rare" and the note "no salt"
 * gets three options in that sequence.
 */
const ticketLines = (order: OrderRecord) =>
  normalizeOrder(order).items.map(
    ({ menuItemId, categoryId, comboMenuId, name, quantity, isHeld, options = [], note }) => ({
      productId: menuItemId,
      ...(comboMenuId ? { comboMenuId } : {}),
      categoryId: categoryId ?? null,
      name,
      quantity,
      orderNumber: order.displayOrderNumber,
      orderId: order.id,
      options: [
        ...(isHeld ? [HELD_OPTION] : []),
        ...options,
        ...(note ? [{ name: note, price: 0, isForAll: true }] : []),
      ],
    }),
  );

/** What the waiters' app does: opens bills, takes orders, asks for the bill. Tills learn of it through the bills. */
export const waiterAppRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);

  const at = (call: Call) => {
    const desk = Desk.of(call, context, shared);
    return { desk, bills: new TableBills(desk) };
  };

  api.post(BILLS, { ...SERVES, body: openBill }, (call) => {
    const { bills } = at(call);
    return { data: { bill: bills.answer(bills.open(call.body)) } };
  });

  api.post(`${BILLS}/:id/orders`, { ...SERVES, body: order }, (call) => {
    const { desk, bills } = at(call);
    const bill = bills.get(call.params.id);
    // Must run before createOrder. Afterwards the key would also be found for a first order, and
    // its ticket would never be announced.
    const known = desk.kinds.orders.findByRef(call.body.idempotencyKey, call.restaurantId);
    const created = createOrder(
      desk,
      { ...call.body, restaurantId: call.restaurantId, externalTableBillId: bill.id },
      "WAITER_APP",
    );

    // The kitchen gets a repeat only once.
    if (!known)
      announceWaiterTicket(context, call.restaurantId, {
        label: bill.tableName,
        covers: bill.covers,
        kind: "COMMANDE",
        ...(created.kitchenNote ? { kitchenNote: created.kitchenNote } : {}),
        lines: ticketLines(created),
      });

    // Only a pending order is moved to PREPARING. Any other is given its own status again, so a
    // repeat of an order that is already further on does not send it back.
    return {
      order: orderAnswer(
        desk,
        moveOrder(desk, created.id, created.status === "PENDING" ? "PREPARING" : created.status),
      ),
    };
  });

  api.post(
    `${BILLS}/:id/orders/:orderId/items/:itemId/cancel`,
    { permission: "void_item", body: z.object({ quantity, reason: z.string().trim().max(200).default("") }) },
    (call) => {
      const { desk, bills } = at(call);
      const { orderId, itemId, id } = call.params;
      const { quantity, reason } = call.body;
      // Read before the cancellation, because the event below needs the product name and the line
      // may be gone by then.
      const line = desk.order(orderId).items.find((item) => item.id === itemId);
      if (!line) throw new ApiError(404, "ITEM_NOT_FOUND", "Un des articles n'est plus dans cette commande.");

      const { order: changed } = cancelLine(desk, orderId, itemId, quantity, reason);
      // Recorded after cancelLine, so a cancellation that throws leaves no event on the bill. The
      // fresh id makes each cancellation an event of its own.
      bills.record(bills.get(id), {
        eventId: randomUUID(),
        type: "ITEM_CANCELLED",
        toName: line.productName,
        quantity,
        reason,
      });
      return { order: orderAnswer(desk, changed) };
    },
  );

  // All fields are optional, and for the discount a missing value differs from null: missing
  // leaves it alone, null takes it off.
  api.patch(
    `${BILLS}/:id`,
    {
      ...SERVES,
      body: z
        .object({
          covers: z.number().int().min(1).max(999),
          tip: z.number().min(0).max(100_000),
          discount: orderDiscount.nullable(),
        })
        .partial(),
    },
    (call) => {
      const { desk, bills } = at(call);
      const { covers, tip, discount } = call.body;
      const grantedBy = desk.actor?.id;
      const bill = bills.get(call.params.id);
      // Ids without an order are skipped and paid orders are left out, so neither tip nor discount
      // touches what is already paid.
      const unpaid = bill.orderIds
        .flatMap((orderId) => shared.orders.find(call.restaurantId, orderId) ?? [])
        .filter(isUnpaid);

      // Checked before anything is written, so a refusal leaves tip, covers and orders unchanged.
      // Removing a discount is checked as one of 0 percent.
      if (discount !== undefined)
        requireRights(desk, rightsForBillDiscount(discount ?? { type: "percent", value: 0 }, unpaid));
      // The whole tip goes on the first unpaid order and the others are set to 0: 10 over three
      // orders gives 10, 0 and 0. Putting it on each would count it three times.
      if (tip !== undefined)
        unpaid.forEach((entry, index) =>
          changeOrder(desk, entry.id, { act: "tip" }, (order) => ({ ...order, tip: index === 0 ? tip : 0 })),
        );
      // An amount is spread over the orders by the till that settles them.
      if (discount !== undefined && discount?.type !== "amount")
        for (const entry of unpaid) discountOrder(desk, entry.id, discount && { ...discount, grantedBy }, true);

      // The bill keeps a discount of any type, including an amount, which was not applied to the
      // orders above. A null discount is stored too, since only undefined is left out.
      return {
        data: {
          bill: bills.answer(
            bills.save({
              ...bill,
              ...(covers ? { covers } : {}),
              ...(discount === undefined ? {} : { discount, discountGrantedBy: grantedBy }),
            }),
          ),
        },
      };
    },
  );
};
