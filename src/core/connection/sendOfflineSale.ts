import { fetchOrder, createOrder } from "@/core/orders/service/orderService";
import type { Order } from "@/core/orders/order";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { isOrderAlreadyConfirmed } from "@/core/payments/paymentRules";
import type { OfflineSaleEntry } from "./offlineQueues";

const isPaid = (order: Order) => order.status === "PAID" || order.paymentStatus === "SUCCEEDED";

async function pay(order: Order, { paymentMethod, paymentDetails, sessionOpenedAt }: OfflineSaleEntry): Promise<Order> {
  const opened = order.status === "AWAITING_PAYMENT" ? order : (await startCounterPayment(order.id)).order;
  if (isPaid(opened)) return opened;

  return (
    await confirmCounterPayment(
      opened.id,
      paymentMethod || "COUNTER",
      paymentDetails,
      sessionOpenedAt ? { sessionOpenedAt } : {},
    )
  ).order;
}

/** How often one sale can be cancelled between two of its attempts, at the very most. */
const MAX_CANCELLED = 20;

/**
 * The order of a sale. An earlier attempt made it and was interrupted, and a colleague cancelled what looked abandoned:
 * its key will find that order for ever, so the sale goes on under the next one. Each is made from the first, so that a
 * repeat of the repeat finds its order too.
 */
async function orderOf({ payload, id, createdAt }: OfflineSaleEntry): Promise<Order> {
  const key = payload.idempotencyKey || id;

  for (let turn = 1; ; turn += 1) {
    const { order } = await createOrder({
      ...payload,
      idempotencyKey: turn === 1 ? key : `${key}:${turn}`,
      offlineCreatedAt: createdAt,
    });

    // Finalised: it was sold, and refunded since.
    if (order.status !== "CANCELLED" || order.isFinalized || turn === MAX_CANCELLED) return order;
  }
}

/**
 * Hands one sale to the server: the order, its payment, the confirmation. Whatever of it the server did before,
 * under an answer that never arrived, is found again and not done twice.
 */
export async function sendOfflineSale(entry: OfflineSaleEntry): Promise<Order> {
  const order = await orderOf(entry);
  if (isPaid(order) || order.isFinalized) return order;

  try {
    return await pay(order, entry);
  } catch (error) {
    if (!isOrderAlreadyConfirmed(error)) throw error;
    // The money is booked; the order as it now stands is only for the lists.
    return fetchOrder(order.id).catch(() => ({ ...order, status: "PAID", paymentStatus: "SUCCEEDED" }));
  }
}
