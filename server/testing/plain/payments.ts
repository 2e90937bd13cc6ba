import { isPaid } from "@/core/orders/orderActs";
import { sealOrder } from "../../fiscal/journal";
import { ApiError } from "../../kernel/errors";
import { kinds } from "../../model";
import { depositOf, legsOf } from "../../orders/money/legs";
import type { Differences, PlainCall } from "./difference";

const restaurantOf = ({ request, context }: PlainCall): string =>
  context.sessions.read(request.headers.authorization?.replace("Bearer ", "")).restaurantId;

export const PAYMENTS: Differences = [
  {
    at: "POST /api/payments/counter",
    before: ({ orderId }, call) => {
      const order = kinds(call.context.store).orders.find(restaurantOf(call), String(orderId));
      if (order && isPaid(order))
        throw new ApiError(400, "ORDER_ALREADY_CONFIRMED", "Cette commande est déjà encaissée.");
    },
  },
  {
    at: "POST /api/payments/counter/confirm",
    // It takes a deposit off what is paid in cash or at the counter alone.
    before: ({ orderId, paymentMethod }, call) => {
      const desk = { kinds: kinds(call.context.store), restaurantId: restaurantOf(call) };
      if (
        paymentMethod !== "CASH" &&
        paymentMethod !== "COUNTER" &&
        depositOf(legsOf(desk, { id: String(orderId) })) > 0
      )
        throw new ApiError(400, "VALIDATION_ERROR", "Données invalides");
    },
  },
  {
    at: "POST /api/orders/:id/adjust/collect",
    lacks: ["order", "collected"],
    // Its order names the first payment alone.
    after: (answer, call) => {
      const restaurantId = restaurantOf(call);
      const { orders, payments } = kinds(call.context.store);
      const order = orders.get(restaurantId, (call.request.params as { id: string }).id);
      const methods = new Set(
        payments.list(restaurantId, { state: order.id }).flatMap(({ kind, method }) => (kind === "SALE" ? method : [])),
      );
      const [first = "CASH"] = methods;
      const named = { ...order, paymentMethod: methods.size > 1 ? ("MIXED" as const) : first };
      orders.put(restaurantId, named);
      sealOrder(call.context.store, restaurantId, named);
      return answer;
    },
  },
  {
    at: "POST /api/admin/tpe/payment",
    // It does not remember that a card was charged for the order: asked again, it charges again.
    before: ({ orderId }, call) => {
      const restaurantId = restaurantOf(call);
      const charges = call.context.store.kind<{ id: string; isVoid?: true }>("tpe-payment");
      for (const charge of charges.list(restaurantId, { state: String(orderId) }))
        charges.put(restaurantId, { ...charge, isVoid: true });
    },
  },
  { at: "POST /api/admin/tpe/payment/:requestId/lookup", isMissing: true },
  { at: "GET /api/admin/tpe/providers", lacks: ["modes"] },
  { at: "GET /api/admin/tpe/config", lacks: ["providers"] },
  { at: "PUT /api/admin/tpe/config", lacks: ["data"] },
];
