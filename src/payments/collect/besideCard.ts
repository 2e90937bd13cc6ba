import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { amountToPay } from "@/core/orders/owedFor";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { sumOf } from "../split/splitPayment";
import type { OrderPayment } from "./collection";
import { moneyInHandOf, paidByCard } from "./moneyInHand";
import { openChargeOf } from "./openCollections";

/** What was handed over beside the card. */
export const besideCard = (lines: readonly PaymentLine[] = []): PaymentLine[] =>
  lines.filter(({ method }) => method !== "CARD");

/** What this till knows of an order whose card may have been charged, and is in no book. */
function knownParts({ id }: Pick<OrderPayment["order"], "id">) {
  const asked = openChargeOf(id)?.payments.find(({ order }) => order.id === id);
  if (asked) return { ...asked.details, card: 0, parts: besideCard(asked.details?.payments) };
  const money = moneyInHandOf(id);

  return money.cards.length > 0
    ? { creditNoteCode: undefined, card: paidByCard(money), parts: money.parts }
    : undefined;
}

/** A card has paid for an order, or may have, and no book has it yet. */
export interface CardInNoBook {
  amount: number;
  /** Otherwise only who looks at the terminal can tell. */
  isCertain: boolean;
  /** The order costs no more than what was handed over for it. */
  isEnough: boolean;
}

export function cardInNoBook(order: OrderPayment["order"]): CardInNoBook | undefined {
  const known = knownParts(order);
  if (!known) return undefined;
  const charge = openChargeOf(order.id);
  const amount = charge ? charge.cardAmount : known.card;
  const others = sumOf(known.parts);

  return {
    amount,
    isCertain: charge?.step !== "charging",
    isEnough: round2(amount + others) >= amountToPay(order),
  };
}

/**
 * The person collects an order "at the counter", since the terminal shows that its card was charged. That card paid
 * only its part: the cash of the other guests is in the drawer, and must not be booked as a card's.
 */
export function withPartsBeside(payment: OrderPayment): OrderPayment {
  const { order, method, details, balance, tableId, expected = amountToPay(order) } = payment;
  const known = method === "COUNTER" && balance === undefined && !tableId ? knownParts(order) : undefined;
  const parts = known?.parts.filter((line) => line.method !== "COUNTER") ?? [];
  const rest = round2(expected - sumOf(parts));
  if (!known || parts.length === 0 || rest <= 0 || rest < known.card) return payment;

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
      ...(known.creditNoteCode ? { creditNoteCode: known.creditNoteCode } : {}),
      payments: [...parts, { method: "COUNTER", amount: rest }],
    },
  };
}
