import { z } from "zod";
import type { Call, RouteFamily } from "../../kernel/api";
import { kinds } from "../../model";
import { Desk } from "../../orders/desk";
import { cancelOrder, type Confirmation, confirmation, confirmPayment, isOfflinePayment, startPayment } from "../../orders/money/payments";
import { orderAnswer } from "../../orders/wire";

const ofOrder = z.object({ orderId: z.string().min(1) });

/** The payment of an order at the counter: opened, then confirmed or given up. */
export const paymentRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);

  /** The money of an offline sale is in the drawer: its payment is that of the member who took it, whoever is signed in by now. */
  const deskFor = (call: Call, orderId: string, payment?: Confirmation): Desk => {
    const desk = Desk.of(call, context, shared);
    const { offlineBy } = desk.order(orderId);
    if (offlineBy !== undefined && (!payment || isOfflinePayment(payment))) return desk.as(offlineBy);
    desk.require("process_payment");
    return desk;
  };

  api.post("/api/payments/counter", { body: ofOrder }, (call) => ({
    order: orderAnswer(startPayment(deskFor(call, call.body.orderId), call.body.orderId)),
  }));

  api.post("/api/payments/counter/confirm", { body: confirmation }, (call) => {
    const { order, loyalty } = confirmPayment(deskFor(call, call.body.orderId, call.body), call.body);
    return { order: orderAnswer(order), loyalty };
  });

  api.post("/api/payments/counter/reject", { permission: "cancel_order", body: ofOrder }, (call) => {
    const desk = Desk.of(call, context, shared);
    return { order: orderAnswer(cancelOrder(desk, desk.order(call.body.orderId), { action: "PAYMENT_COUNTER_REJECT" })) };
  });
};
