import { sendMenuOf } from "@/core/adminQueue/beforeOrders";
import { reportError } from "@/core/errors/reportError";
import { readFailure } from "@/core/http/failures";
import { offlineOrderNumber } from "@/core/orders/offlineOrder";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { createOrder, deferOrder, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import type { PaymentDetails } from "@/core/payments/paymentDetails";
import { isOrderAlreadyConfirmed, isOrderNotReady } from "@/core/payments/paymentRules";
import { withoutSurplus } from "@/core/payments/withoutSurplus";
import { formatMoney, tr } from "@/i18n";
import type { OfflineSaleEntry } from "./offlineQueues";
import { atPaidPrice, costOf } from "./paidPrice";
import { tellSaleSent } from "./sentSales";

const isDone = (order: Order) => order.status === "PAID" || isPaid(order);

/** A server that keeps to a lower price refuses more than that: the rest is in the drawer, and somebody was told so. */
function detailsOf(order: Order, entry: OfflineSaleEntry): PaymentDetails | undefined {
  const { payments } = entry.paymentDetails ?? {};

  return payments
    ? { ...entry.paymentDetails, payments: withoutSurplus(payments, costOf(order, entry)) }
    : entry.paymentDetails;
}

async function pay(order: Order, entry: OfflineSaleEntry): Promise<Order> {
  const { paymentMethod, sessionOpenedAt } = entry;
  const opened = order.status === "AWAITING_PAYMENT" ? order : (await startCounterPayment(order.id)).order;
  if (isDone(opened)) return opened;

  return (
    await confirmCounterPayment(
      opened.id,
      paymentMethod || "COUNTER",
      detailsOf(order, entry),
      sessionOpenedAt ? { sessionOpenedAt } : {},
    )
  ).order;
}

/** Its payment is refused, and somebody will collect it from a list: no till may send it to the kitchen once more. */
async function leaveServed(order: Order, entry: OfflineSaleEntry): Promise<void> {
  const { id, total = costOf(order, entry) } = entry;
  tellSaleSent(id, order);
  const p = { p0: offlineOrderNumber(id), p1: formatMoney(total) };

  await deferOrder(order.id, tr("Vente {{p0}} : le client a déjà payé {{p1}}", p)).catch((error: unknown) =>
    reportError("OfflineSync:leaveServed", error),
  );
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
  await sendMenuOf(entry.createdAt);
  const order = await orderOf(entry);
  if (isDone(order) || order.isFinalized) return order;

  try {
    return await pay(await atPaidPrice(order, entry), entry);
  } catch (error) {
    if (!isOrderAlreadyConfirmed(error)) {
      if (readFailure(error).kind === "refused" && !isOrderNotReady(error)) await leaveServed(order, entry);
      throw error;
    }

    // The money is booked; the order as it now stands is only for the lists.
    return fetchOrder(order.id).catch(() => ({ ...order, status: "PAID", paymentStatus: "SUCCEEDED" }));
  }
}
