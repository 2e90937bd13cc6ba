import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { amountToPay } from "@/core/orders/owedFor";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { sumOf } from "../../split/splitPayment";
import type { OrderPayment } from "../collection";
import { openChargeOf } from "../openCollections";
import { counterOf } from "./chargeRest";
import { moneyInHandOf, paidByCard, partLegs } from "./moneyInHand";

/** What was handed over beside the card. */
export const besideCard = (lines: readonly PaymentLine[] = []): PaymentLine[] =>
  lines.filter(({ method }) => method !== "CARD");

/** What guests have given beside a card. One that nobody has heard of also remembers the credit note of its payment. */
function partsBeside(order: OrderPayment["order"]) {
  const asked = openChargeOf(order.id)?.payments.find((payment) => payment.order.id === order.id)?.details;
  const credits = asked?.payments?.filter(({ method }) => method === "CREDIT_NOTE") ?? [];
  return { creditNoteCode: asked?.creditNoteCode, parts: [...credits, ...partLegs(moneyInHandOf(order.id))] };
}

/** Said wherever an order can be paid of which a part was received. */
export const receivedText = (amount: number): string =>
  tr('{{p0}} déjà reçus pour cette commande : "Paiement séparé" les compte et ne demande que le reste.', {
    p0: formatMoney(amount),
  });

/** A card has paid for an order, or may have, and no book has it yet. */
export interface CardInNoBook {
  amount: number;
  /** Otherwise only who looks at the terminal can tell. */
  isCertain: boolean;
  /** The order costs no more than what was handed over for it. */
  isEnough: boolean;
  /** It is money in hand: "Paiement séparé" counts it. */
  isInHand: boolean;
}

export function cardInNoBook(order: OrderPayment["order"]): CardInNoBook | undefined {
  const charge = openChargeOf(order.id);
  const inHand = paidByCard(moneyInHandOf(order.id));
  if (!charge && inHand === 0) return undefined;

  const { cardAmount = 0 } = charge ?? {};

  return {
    amount: charge ? cardAmount : inHand,
    isCertain: charge?.step !== "charging",
    isEnough: round2(cardAmount + inHand + sumOf(partsBeside(order).parts)) >= amountToPay(order),
    isInHand: !charge,
  };
}

/** Whether a card that may have paid is forgotten in this payment. The terminal's own card is asked about first. */
export function leavesCardOut({ id }: OrderPayment["order"], payments: readonly PaymentLine[]): boolean {
  const charge = openChargeOf(id);
  if (!charge || payments.some(({ method }) => method === "CARD")) return false;
  return counterOf(payments) < round2(charge.cardAmount + paidByCard(moneyInHandOf(id)));
}

/**
 * The person collects an order "at the counter", since the terminal shows that its card was charged. That card paid
 * only its part: the cash of the other guests is in the drawer, and must not be booked as a card's.
 */
export function withPartsBeside(payment: OrderPayment): OrderPayment {
  const { order, method, details, balance, tableId, expected = amountToPay(order) } = payment;
  if (method !== "COUNTER" || balance !== undefined || tableId || !cardInNoBook(order)) return payment;

  const { creditNoteCode, parts: received } = partsBeside(order);
  const parts = received.filter((line) => line.method !== "COUNTER");
  const rest = round2(expected - sumOf(parts));
  if (parts.length === 0 || rest <= 0) return payment;

  toast(
    tr("Commande #{{p0}} : {{p1}} étaient déjà reçus autrement, {{p2}} sont comptés en TPE externe.", {
      p0: getDisplayOrderNumber(order),
      p1: formatMoney(sumOf(parts)),
      p2: formatMoney(rest),
    }),
    "info",
  );

  return {
    ...payment,
    method: "MIXED",
    details: {
      ...details,
      ...(creditNoteCode ? { creditNoteCode } : {}),
      payments: [...parts, { method: "COUNTER", amount: rest }],
    },
  };
}
