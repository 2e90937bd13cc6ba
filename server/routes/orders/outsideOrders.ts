import { z } from "zod";
import { isPaid } from "@/core/orders/orderActs";
import type { RouteFamily } from "../../kernel/api";
import { definedOnly } from "../../kernel/definedOnly";
import { kioskKind } from "../../kiosks/fleet";
import { kinds } from "../../model";
import { createOrder } from "../../orders/create";
import { moveOrder } from "../../orders/kitchen/kitchen";
import { confirmPayment, startPayment } from "../../orders/money/payments";
import { newOrder } from "../../orders/requests";
import { Desk } from "../../orders/rights/desk";
import { orderAnswer } from "../../orders/wire";

const outsideOrder = newOrder
  .pick({
    items: true,
    kitchenNote: true,
    externalTableBillId: true,
    serviceMode: true,
    customerName: true,
    customerPhone: true,
    deliveryAddress: true,
    deliveryPostalCode: true,
    deliveryCity: true,
    deliveryInstructions: true,
  })
  .extend({
    idempotencyKey: z.string().min(1).max(200),
    source: z.enum(["KIOSK", "CLICK_COLLECT", "TABLE_QR", "DELIVERY"]),
    /** The customer has paid where the order was made: no till takes that money. */
    isPaid: z.boolean().default(false),
    kioskId: z.string().max(200).optional(),
  });

/** What comes to the guest is cooked at once, and paid there. */
const EATEN_BEFORE_PAID: readonly string[] = ["TABLE_QR", "DELIVERY"];

/** The orders that customers place by themselves: at a kiosk, on the web, at their table, with a delivery service. */
export const outsideOrderRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);

  api.post("/api/outside/orders", { permission: "process_payment", body: outsideOrder }, (call) => {
    const desk = Desk.of(call, context, shared);
    const { source, isPaid: wasPaid, kioskId, ...request } = call.body;
    const kiosk = kioskId ? kioskKind(context.store).get(call.restaurantId, kioskId) : undefined;
    const origin = definedOnly({ kioskId: kiosk?.id, kioskName: kiosk?.name });
    const created = createOrder(desk, { ...request, restaurantId: call.restaurantId }, source, {
      ...origin,
      isPaidFor: wasPaid,
    });

    if (isPaid(created) || (!wasPaid && created.status !== "PENDING")) return { order: orderAnswer(desk, created) };
    if (!wasPaid && (created.externalTableBillId || EATEN_BEFORE_PAID.includes(source)))
      return { order: orderAnswer(desk, moveOrder(desk, created.id, "PREPARING")) };

    const opened = startPayment(desk, { orderId: created.id });
    // The guest comes to the counter with the money: the till shows what waits for it.
    if (!wasPaid) return { order: orderAnswer(desk, opened) };

    const paid = confirmPayment(desk.asCustomer(), { orderId: created.id, paymentMethod: "COUNTER" });
    return { order: orderAnswer(desk, paid.order) };
  });
};
