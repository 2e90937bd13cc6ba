import { isRecord } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { storedRecords } from "@/core/lib/storedRecords";
import type { PaymentDetails, PaymentLine } from "@/core/payments/paymentDetails";
import { type RecordedPayment, sumOf } from "../../split/splitPayment";
import type { OrderPayment } from "../collection";

/** A card that this till's terminal has charged. */
export interface PaidCard extends Pick<PaymentDetails, "providerPaymentId" | "cardBrand" | "cardLast4"> {
  amount: number;
  tpeTransactionId: string;
}

/** What a guest has handed over, and for which dishes, as far as anybody knows. */
export type ReceivedPart = PaymentLine & Partial<Pick<RecordedPayment, "selection" | "group">>;

/**
 * What customers have given for an order, and is in no book: the card of another guest was refused, or the order was
 * changed while a card was charged. The server awaits the whole payment, and only this till knows of that money.
 */
export interface MoneyInHand {
  orderId: string;
  /** Cash, vouchers, cards of another terminal. */
  parts: ReceivedPart[];
  cards: PaidCard[];
  /** The order has ended without it: what is to be given back, until somebody has closed that message. */
  toGiveBack?: string;
}

const isMoneyInHand = (value: unknown): value is MoneyInHand =>
  isRecord(value) && typeof value.orderId === "string" && Array.isArray(value.parts) && Array.isArray(value.cards);

const MAX_KEPT = 100;

const inHand = storedRecords("caisse_money_in_hand", isMoneyInHand, ({ orderId }) => orderId, { most: MAX_KEPT });

export const allMoneyInHand = inHand.read;
export const forgetMoneyInHand = inHand.drop;

export const moneyInHandOf = (orderId: string): MoneyInHand =>
  inHand.read().find((known) => known.orderId === orderId) ?? { orderId, parts: [], cards: [] };

export const isAnyInHand = ({ parts, cards }: MoneyInHand): boolean => parts.length + cards.length > 0;

export function keepMoneyInHand(money: MoneyInHand): void {
  if (isAnyInHand(money)) inHand.put(money);
  else if (isAnyInHand(moneyInHandOf(money.orderId))) inHand.drop(money.orderId);
}

/** Somebody has read that the terminal is to give it back. */
export const forgetCards = (orderId: string): void => keepMoneyInHand({ ...moneyInHandOf(orderId), cards: [] });

export const paidByCard = ({ cards }: MoneyInHand): number => sumOf(cards);

/** As legs of the next payment: no server hears of dishes. */
export const partLegs = ({ parts }: MoneyInHand): PaymentLine[] =>
  parts.map(({ method, amount }) => ({ method, amount }));

export const transactionsOf = ({ cards }: MoneyInHand): string =>
  cards.map(({ tpeTransactionId }) => tpeTransactionId).join(" + ");

/** The same of the cards. That payment has one of its own: these are booked like those of another terminal. */
export const cardLegs = ({ cards }: MoneyInHand): PaymentLine[] =>
  cards.map(({ amount }) => ({ method: "COUNTER", amount }));

/** What is left of these lines once money that was given in one way is off. */
function without(lines: readonly ReceivedPart[], off: PaymentLine): ReceivedPart[] {
  let left = off.amount;

  return lines.flatMap((line) => {
    const known = line.method === off.method ? Math.min(line.amount, left) : 0;
    left = round2(left - known);
    return line.amount > known ? [{ ...line, amount: round2(line.amount - known) }] : [];
  });
}

/**
 * What was handed over beside the cards, which stand among these lines as `cardLegs` has them. No card is charged
 * before the end, and a credit note is not used up by a payment that was refused.
 */
const partsOf = (lines: readonly ReceivedPart[], cards: readonly PaidCard[]): ReceivedPart[] =>
  without(
    lines.filter(({ method }) => method !== "CARD" && method !== "CREDIT_NOTE"),
    { method: "COUNTER", amount: sumOf(cards) },
  );

/** Without any, the guests have their money back. What a card has paid stays: only the terminal gives that back. */
export function keepReceived(orderId: string, payments: readonly ReceivedPart[]): void {
  const { cards } = moneyInHandOf(orderId);
  keepMoneyInHand({ orderId, cards, parts: partsOf(payments, cards) });
}

/** So much of the cash stands on the order by now. */
export function takeCash(orderId: string, amount: number): void {
  const money = moneyInHandOf(orderId);
  keepMoneyInHand({ ...money, parts: without(money.parts, { method: "CASH", amount }) });
}

/** A card has paid, and the server has refused to book it. */
export function keepCard({ order, details = {} }: OrderPayment): void {
  const { tpeTransactionId = "", providerPaymentId, cardBrand, cardLast4, cardAmount: amount = 0, payments } = details;
  const known = moneyInHandOf(order.id);
  const earlier = known.cards.filter((card) => card.tpeTransactionId !== tpeTransactionId);
  const card: PaidCard = {
    amount,
    tpeTransactionId,
    ...(providerPaymentId ? { providerPaymentId } : {}),
    ...(cardBrand ? { cardBrand } : {}),
    ...(cardLast4 ? { cardLast4 } : {}),
  };

  keepMoneyInHand({
    orderId: order.id,
    parts: payments ? partsOf(payments, earlier) : known.parts,
    cards: [...earlier, card],
  });
}
