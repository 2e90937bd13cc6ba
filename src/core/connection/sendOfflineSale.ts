import { fetchOrder, createOrder } from "@/core/orders/orderService";
import type { Order } from "@/core/orders/order";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { isOrderAlreadyConfirmed } from "@/core/payments/paymentRules";
import type { OfflineSaleEntry } from "./offlineQueues";

const isPaid = (order: Order) => order.status === "PAID" || order.paymentStatus === "SUCCEEDED";

async function pay(order: Order, { paymentMethod, paymentDetails }: OfflineSaleEntry): Promise<Order> {
  const opened = order.status === "AWAITING_PAYMENT" ? order : (await startCounterPayment(order.id)).order;
  if (isPaid(opened)) return opened;
  return (await confirmCounterPayment(opened.id, paymentMethod || "COUNTER", paymentDetails)).order;
}

/**
 * Hands one sale to the server: the order, its payment, the confirmation. Whatever of it the server did before,
 * under an answer that never arrived, is found again and not done twice.
 */
export async function sendOfflineSale(entry: OfflineSaleEntry): Promise<Order> {
  const { payload, id, createdAt } = entry;
  const { order } = await createOrder({ ...payload, idempotencyKey: payload.idempotencyKey || id, offlineCreatedAt: createdAt });
  if (isPaid(order)) return order;
  try {
    return await pay(order, entry);
  } catch (error) {
    if (!isOrderAlreadyConfirmed(error)) throw error;
    // The money is booked; the order as it now stands is only for the lists.
    return fetchOrder(order.id).catch(() => ({ ...order, status: "PAID", paymentStatus: "SUCCEEDED" }));
  }
}
