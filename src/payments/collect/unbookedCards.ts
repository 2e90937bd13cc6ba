import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { knowsAdditions } from "@/core/http/additions";
import { isRecord } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { storedRecords } from "@/core/lib/storedRecords";
import { notifStore, toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import type { PaymentDetails, PaymentLine } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { sumOf } from "../split/splitPayment";
import type { OrderPayment } from "./collection";
import { isBeingPaid } from "./openCollections";
import { endReceivedParts } from "./receivedParts";

type CardDetails = Pick<PaymentDetails, "tpeTransactionId" | "providerPaymentId" | "cardBrand" | "cardLast4">;

/**
 * A card has paid for an order, and the server has refused to book it: somebody had changed the order meanwhile. Only
 * this till knows of that money, until the order is paid in another way.
 */
export interface UnbookedCard {
  orderId: string;
  /** All that the customer has handed over, the last card as "CARD", those before as "COUNTER". */
  received: PaymentLine[];
  charges: Array<{ transaction: string; amount: number }>;
  /** Of the last charge. */
  card: CardDetails;
}

const isUnbookedCard = (value: unknown): value is UnbookedCard =>
  isRecord(value) &&
  typeof value.orderId === "string" &&
  Array.isArray(value.received) &&
  Array.isArray(value.charges) &&
  isRecord(value.card);

const MAX_KEPT = 100;

const cards = storedRecords("caisse_unbooked_cards", isUnbookedCard, ({ orderId }) => orderId, { most: MAX_KEPT });

export const unbookedCards = cards.read;

export const unbookedCardOf = (orderId: string): UnbookedCard | undefined =>
  cards.read().find((card) => card.orderId === orderId);

export const forgetUnbooked = cards.drop;

const counterOf = (lines: readonly PaymentLine[]): number => sumOf(lines.filter(({ method }) => method === "COUNTER"));

export const paidByCard = ({ charges }: UnbookedCard): number => sumOf(charges);

export const transactionsOf = ({ charges }: UnbookedCard): string =>
  charges.map(({ transaction }) => transaction).join(" + ");

/** A credit note is not used up by a payment that was refused. */
const isHandedOver = ({ method }: PaymentLine): boolean => method !== "CREDIT_NOTE";

export function noteUnbooked({ order, details = {} }: OrderPayment): void {
  const { tpeTransactionId = "", providerPaymentId, cardBrand, cardLast4, cardAmount: amount = 0, payments } = details;
  const earlier = unbookedCardOf(order.id)?.charges.filter(({ transaction }) => transaction !== tpeTransactionId) ?? [];
  cards.put({
    orderId: order.id,
    received: payments?.filter(isHandedOver) ?? [{ method: "CARD", amount }],
    charges: [...earlier, { transaction: tpeTransactionId, amount }],
    card: {
      tpeTransactionId,
      ...(providerPaymentId ? { providerPaymentId } : {}),
      ...(cardBrand ? { cardBrand } : {}),
      ...(cardLast4 ? { cardLast4 } : {}),
    },
  });
}

/** What the customer has handed over already, beside the other means that were chosen now. */
function handedOver(known: UnbookedCard, chosen: readonly PaymentLine[] | undefined): PaymentLine[] {
  if (!chosen) return known.received;
  const last = known.charges.at(-1)?.amount ?? 0;
  const before = round2(paidByCard(known) - last);

  return [
    ...chosen.filter(({ method }) => method !== "CARD"),
    ...(before > 0 ? [{ method: "COUNTER", amount: before } as const] : []),
    { method: "CARD", amount: last },
  ];
}

/**
 * A payment by card of an order that a card has paid for already: only the rest is charged. Earlier cards are booked
 * like those of another terminal, since a payment has one card of its own. A `cardAmount` below zero is what was paid
 * too much.
 */
export function withoutPaid(payment: OrderPayment, cardAmount: number): { payment: OrderPayment; cardAmount: number } {
  const known = payment.balance === undefined && cardAmount > 0 ? unbookedCardOf(payment.order.id) : undefined;
  const chosen = payment.method === "MIXED" ? payment.details?.payments : undefined;
  // Whoever shares the payment out has counted it, as the till had said.
  if (!known || (chosen && counterOf(chosen) >= paidByCard(known))) return { payment, cardAmount };
  const had = handedOver(known, chosen);
  const rest = round2((chosen ? sumOf(chosen) : cardAmount) - sumOf(had));
  const lines: PaymentLine[] =
    rest > 0
      ? [
          ...had.map((line) => (line.method === "CARD" ? { ...line, method: "COUNTER" as const } : line)),
          { method: "CARD", amount: rest },
        ]
      : had;
  const lastCharge = known.charges.at(-1)?.amount ?? 0;
  const card = rest > 0 ? {} : { ...known.card, cardAmount: lastCharge };

  return {
    cardAmount: rest,
    payment: {
      ...payment,
      method: lines.length > 1 ? "MIXED" : "CARD",
      details: { ...payment.details, ...card, ...(lines.length > 1 ? { payments: lines } : {}) },
    },
  };
}

/** Whether the payment of the order contains what the cards have paid. Nothing when nobody can tell. */
function isCounted(known: UnbookedCard, { paymentMethod, paymentLines }: Order, own?: OrderPayment) {
  const method = own?.method ?? paymentMethod;
  if (method === "COUNTER") return true;
  const { tpeTransactionId, payments = [] } = own?.details ?? {};
  const lines = own ? payments : paymentLines;
  if (method === "MIXED" && !lines) return undefined;
  // Our back end knows the charge, and gives it to any till that asks for the card again.
  if (knowsAdditions() && (method === "CARD" || lines?.some((line) => line.method === "CARD"))) return true;
  const apart = known.charges.filter(({ transaction }) => transaction !== tpeTransactionId);
  return counterOf(lines ?? []) >= sumOf(apart);
}

/**
 * The order is paid or cancelled. Was that without the card's money, the customer gets it back: that is told until
 * somebody has closed the message. `own`: how this till has just booked it.
 */
export function endUnbooked(order: Order, own?: OrderPayment): void {
  const known = unbookedCardOf(order.id);
  const stage = stageOf(order);
  if (!known || (stage !== "paid" && stage !== "cancelled")) return;
  const isIn = stage === "paid" && isCounted(known, order, own);

  if (isIn) {
    forgetUnbooked(order.id);
    notifStore.getState().settleNotif(order.id);
    return;
  }

  const p = {
    p0: getDisplayOrderNumber(order),
    p1: formatMoney(paidByCard(known)),
    p2: transactionsOf(known),
  };
  const message =
    isIn === undefined
      ? tr(
          "Commande #{{p0}} encaissée en plusieurs fois. La carte avait déjà payé {{p1}} (transaction {{p2}}) : si cette somme n'y est pas comptée en TPE externe, remboursez-la depuis le TPE.",
          p,
        )
      : tr(
          "Commande #{{p0}} annulée ou réglée autrement, alors que la carte a été débitée de {{p1}} (transaction {{p2}}) : remboursez {{p1}} depuis le TPE.",
          p,
        );

  if (notifStore.getState().notifs.some((notif) => notif.about === order.id && notif.message === message)) return;
  toast(message, "error", { about: order.id, onClosed: () => forgetUnbooked(order.id) });
}

/** The event channel or a list tells of an order that may be over. */
export function followUnbooked(order: Order): void {
  if (isBeingPaid(order.id)) return;
  endUnbooked(order);
  endReceivedParts(order);
}
