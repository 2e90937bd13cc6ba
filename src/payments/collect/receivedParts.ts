import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { PaymentLine } from "@/core/payments/paymentDetails";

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

/** The order is paid, or the guests have their money back. */
export function forgetReceivedParts(orderId: string): void {
  if (receivedPartsOf(orderId).length > 0) received.drop(orderId);
}

/** A credit note is not used up by a payment that was refused. */
export function keepReceivedParts(orderId: string, payments: readonly PaymentLine[] = []): void {
  const parts = payments.filter(({ method }) => method !== "CARD" && method !== "CREDIT_NOTE");
  if (parts.length > 0) received.put({ orderId, parts });
  else forgetReceivedParts(orderId);
}
