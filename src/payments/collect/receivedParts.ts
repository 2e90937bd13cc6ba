import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { owedFor } from "@/core/orders/owedFor";
import type { CheckoutMethod, PaymentLine } from "@/core/payments/paymentDetails";
import { sumOf } from "../split/splitPayment";
import { tellReceivedHere } from "./receivedHere";

/**
 * What guests have given for an order while the card of another one was refused: the order awaits all of its payment,
 * and only this till knows of that money.
 */
interface ReceivedParts {
  orderId: string;
  parts: PaymentLine[];
}

const isReceivedParts = (value: unknown): value is ReceivedParts =>
  isRecord(value) && typeof value.orderId === "string" && Array.isArray(value.parts);

const MAX_KEPT = 100;

const received = storedRecords("caisse_received_parts", isReceivedParts, ({ orderId }) => orderId, { most: MAX_KEPT });

export const receivedPartsOf = (orderId: string): readonly PaymentLine[] =>
  received.read().find((known) => known.orderId === orderId)?.parts ?? [];

/**
 * Without any, the guests have their money back. No card is charged before the end, and a credit note is not used up by
 * a payment that was refused.
 */
export function keepReceivedParts(orderId: string, payments: readonly PaymentLine[]): void {
  const parts = payments
    .filter(({ method }) => method !== "CARD" && method !== "CREDIT_NOTE")
    .map(({ method, amount }) => ({ method, amount }));

  if (parts.length > 0) received.put({ orderId, parts });
  else if (receivedPartsOf(orderId).length > 0) received.drop(orderId);
}

/** The orders for which this till keeps such money. */
export const partlyReceivedOrders = (): string[] => received.read().map(({ orderId }) => orderId);

/**
 * The order is paid or cancelled. What was paid in one way alone, or not at all, does not contain what these guests had
 * given: they get it back. `own`: how this till has just booked it.
 */
export function endReceivedParts(order: Order, own?: CheckoutMethod): void {
  const parts = receivedPartsOf(order.id);
  const stage = stageOf(order);
  if (parts.length === 0 || (stage !== "paid" && stage !== "cancelled")) return;
  received.drop(order.id);
  const amount = sumOf(parts);
  const method = own ?? order.paymentMethod;

  if (stage === "paid") {
    const { total, tip, deposit } = owedFor(order);
    // Where only the order tells, the parts may have paid all of it.
    if (!method || method === "MIXED" || (!own && amount >= total + tip - deposit - 0.005)) return;
  }

  // Whoever took the rest in the same way may have counted them in.
  const mayBeCounted = stage === "paid" && parts.some((part) => part.method === method);
  tellReceivedHere(order, amount, { mayBeCounted });
}
