import { z } from "zod";
import type { Call, RouteFamily } from "../../kernel/api";
import { kinds } from "../../model";
import {
  cancelOrder,
  type Confirmation,
  confirmation,
  confirmPayment,
  isOfflinePayment,
  opening,
  startPayment,
} from "../../orders/money/payments";
import { Desk } from "../../orders/rights/desk";
import { orderAnswer } from "../../orders/wire";

const ofOrder = z.object({ orderId: z.string().min(1) });

/** The payment of an order at the counter: opened, then confirmed or given up. */
export const paymentRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);

  /**
   * The money of an offline sale is in the drawer: its payment is that of the member who took it, whoever is signed in
   * by now.
   */
  const deskFor = (call: Call, orderId: string, payment?: Confirmation): Desk => {
    const desk = Desk.of(call, context, shared);
    const { offlineBy } = desk.order(orderId);
    if (offlineBy !== undefined && (!payment || isOfflinePayment(payment))) return desk.as(offlineBy);

    desk.require("process_payment");
    return desk;
  };

  api.post("/api/payments/counter", { permission: "by content", body: opening }, (call) => {
    const desk = deskFor(call, call.body.orderId);
    return { order: orderAnswer(desk, startPayment(desk, call.body)) };
  });

  api.post("/api/payments/counter/confirm", { permission: "by content", body: confirmation }, (call) => {
    const desk = deskFor(call, call.body.orderId, call.body);
    const { order, loyalty } = confirmPayment(desk, call.body);
    return { order: orderAnswer(desk, order), loyalty };
  });

  api.post(
    "/api/payments/counter/reject",
    { permission: "cancel_order", body: ofOrder.extend({ reason: z.string().trim().max(200).nullish() }) },
    (call) => {
      const desk = Desk.of(call, context, shared);

      return {
        order: orderAnswer(
          desk,
          cancelOrder(desk, call.body.orderId, {
            action: "PAYMENT_COUNTER_REJECT",
            reason: call.body.reason || undefined,
          }),
        ),
      };
    },
  );
};
