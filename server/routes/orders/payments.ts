import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { kinds } from "../../model";
import { Desk } from "../../orders/desk";
import { cancelOrder, confirmation, confirmPayment, startPayment } from "../../orders/money/payments";
import { orderAnswer } from "../../orders/wire";

const ofOrder = z.object({ orderId: z.string().min(1) });

/** The payment of an order at the counter: opened, then confirmed or given up. */
export const paymentRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);

  api.post("/api/payments/counter", { permission: "process_payment", body: ofOrder }, (call) => ({
    order: orderAnswer(startPayment(Desk.of(call, context, shared), call.body.orderId)),
  }));

  api.post("/api/payments/counter/confirm", { permission: "process_payment", body: confirmation }, (call) => {
    const { order, loyalty } = confirmPayment(Desk.of(call, context, shared), call.body);
    return { order: orderAnswer(order), loyalty };
  });

  api.post("/api/payments/counter/reject", { permission: "cancel_order", body: ofOrder }, (call) => {
    const desk = Desk.of(call, context, shared);
    return { order: orderAnswer(cancelOrder(desk, desk.order(call.body.orderId), { action: "PAYMENT_COUNTER_REJECT" })) };
  });
};
