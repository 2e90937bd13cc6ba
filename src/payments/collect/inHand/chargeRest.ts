import { round2 } from "@/core/lib/money";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { sumOf } from "../../split/splitPayment";
import type { OrderPayment } from "../collection";
import { cardLegs, moneyInHandOf, paidByCard, partLegs } from "./moneyInHand";

/** What was paid on a terminal that the payment does not ask. */
export const counterOf = (lines: readonly PaymentLine[]): number =>
  sumOf(lines.filter(({ method }) => method === "COUNTER"));

/** How an order was paid. A plain server does not list the parts of a payment. */
export interface WayPaid {
  method: string | null | undefined;
  lines: readonly PaymentLine[] | undefined;
}

/**
 * Whether a payment contains what cards have paid for its order. Nothing when nobody can tell. `isKnown`: the server
 * knows of those charges, and a card in its books is one of them.
 */
export function containsCards(amount: number, { method, lines }: WayPaid, isKnown: boolean): boolean | undefined {
  if (method === "COUNTER") return true;
  if (method === "MIXED" && !lines) return undefined;
  if (isKnown && (method === "CARD" || lines?.some((line) => line.method === "CARD"))) return true;
  return counterOf(lines ?? []) >= amount;
}

/**
 * A payment by card of an order that a card has paid for already: only the rest is charged. A `cardAmount` below zero
 * is what was paid too much.
 */
export function withoutPaid(payment: OrderPayment, cardAmount: number): { payment: OrderPayment; cardAmount: number } {
  const money = moneyInHandOf(payment.order.id);
  const last = payment.balance === undefined && cardAmount > 0 ? money.cards.at(-1) : undefined;
  const chosen = payment.method === "MIXED" ? payment.details?.payments : undefined;
  // Whoever shares the payment out has counted it, as the till had said.
  if (!last || (chosen && counterOf(chosen) >= paidByCard(money))) return { payment, cardAmount };

  const others = chosen ? chosen.filter(({ method }) => method !== "CARD") : partLegs(money);
  const legs = [...others, ...cardLegs(money)];
  const rest = round2((chosen ? sumOf(chosen) : cardAmount) - sumOf(legs));
  const { amount, ...card } = last;
  const payments: PaymentLine[] =
    rest > 0 ? [...legs, { method: "CARD", amount: rest }] : [...legs.slice(0, -1), { method: "CARD", amount }];

  return {
    cardAmount: rest,
    payment: {
      ...payment,
      method: payments.length > 1 ? "MIXED" : "CARD",
      details: {
        ...payment.details,
        ...(rest > 0 ? {} : { ...card, cardAmount: amount }),
        ...(payments.length > 1 ? { payments } : {}),
      },
    },
  };
}
