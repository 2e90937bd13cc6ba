import { getClient } from "@/core/http/client";
import { bookOnce, unansweredPosts } from "@/core/http/writeOnce";
import { asRecord } from "@/core/lib/json";
import { noteCancelledHere } from "@/core/orders/cancelledHere";
import type { Order } from "@/core/orders/order";
import { cacheOrder } from "@/core/orders/service/orderCaches";
import { orderFrom } from "@/core/orders/service/saidDishes";
import { tableHeader } from "@/core/orders/texts/tableHeader";
import { getDeviceId } from "@/core/session/device";
import { type LoyaltyResult, parseLoyaltyResult } from "./loyaltyResult";
import type { PaymentDetails } from "./paymentDetails";

/**
 * Not checked as other answers with an order are: the money is booked, and an odd field must not look like a failed
 * payment.
 */
const takeOrder = (answer: unknown): Order => cacheOrder(orderFrom(asRecord(asRecord(answer).order)));

export interface PaymentTerms {
  /** What the person saw is owed. Another sum is refused with `AMOUNT_CHANGED`. */
  expected?: number;
  /** The table at which it is paid. */
  tableId?: string;
}

export interface PaymentOpening extends PaymentTerms {
  /** True while this till charges a card for it: no other till can change or pay the order meanwhile. */
  charging?: boolean;
}

/** Opens the payment of an order at the counter: the server then holds it as awaiting payment. */
export async function startCounterPayment(orderId: string, opening: PaymentOpening = {}): Promise<{ order: Order }> {
  const { data } = await getClient().post<unknown>("/api/payments/counter", {
    orderId,
    ours: { deviceId: getDeviceId(), ...opening },
  });

  return { order: takeOrder(data) };
}

/** Books the payment. A repeat after a lost answer books nothing more. */
export async function confirmCounterPayment(
  orderId: string,
  paymentMethod = "COUNTER",
  paymentDetails?: PaymentDetails,
  terms: PaymentTerms & { /** An offline sale: see `sessionOpenedAt` of the device. */ sessionOpenedAt?: string } = {},
  signal?: AbortSignal,
): Promise<{ order: Order; loyalty: LoyaltyResult | undefined }> {
  const body = {
    orderId,
    paymentMethod,
    ...(paymentDetails ? { paymentDetails } : {}),
    deviceId: getDeviceId(),
    ours: terms,
  };
  const answer = await bookOnce("/api/payments/counter/confirm", body, undefined, {
    isRepeatRefused: true,
    ...(signal ? { signal } : {}),
  });

  return { order: takeOrder(answer), loyalty: parseLoyaltyResult(asRecord(answer).loyalty) };
}

/** This till's bookings of the order that no answer came for. */
export const unansweredConfirmations = (orderId: string) =>
  unansweredPosts(/^\/api\/payments\/counter\/(confirm)$/).filter(({ body }) => asRecord(body).orderId === orderId);

/**
 * Gives the counter payment up; the order comes back as the server then holds it. The kitchen reads why, and of which
 * table.
 */
export async function rejectCounterPayment(
  orderId: string,
  why?: { reason: string; table: string },
): Promise<{ order: Order }> {
  noteCancelledHere(orderId);
  const { data } = await getClient().post<unknown>(
    "/api/payments/counter/reject",
    { orderId, ours: { reason: why?.reason } },
    { headers: { ours: tableHeader(why?.table) } },
  );

  return { order: takeOrder(data) };
}
