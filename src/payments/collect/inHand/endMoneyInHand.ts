import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { knowsAdditions } from "@/core/http/additions";
import { isLess, round2 } from "@/core/lib/money";
import { isTold, notifStore, toast } from "@/core/notify/notifStore";
import { isCancelledHere } from "@/core/orders/cancelledHere";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { owedFor } from "@/core/orders/owedFor";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { sumOf } from "../../split/splitPayment";
import { type OrderPayment, type PaidBooking, wasPaidBefore } from "../collection";
import { isBeingPaid, isTakenHere } from "../taking";
import { containsCards, type WayPaid } from "./chargeRest";
import {
  allMoneyInHand,
  forgetMoneyInHand,
  isAnyInHand,
  keepCard,
  keepMoneyInHand,
  type MoneyInHand,
  moneyInHandOf,
  paidByCard,
  transactionsOf,
} from "./moneyInHand";

export function endedText(order: Order): string {
  const p0 = getDisplayOrderNumber(order);

  return stageOf(order) === "cancelled"
    ? tr("Commande #{{p0}} annulée", { p0 })
    : tr("Commande #{{p0}} déjà encaissée", { p0 });
}

/**
 * The order ended while a customer's cash was being counted: they would pay twice. Nothing is said where this till has
 * ended it itself, by a quick button or in another window.
 */
export function tellCountedInVain(order: Order): void {
  if (isTakenHere(order.id) || isCancelledHere(order.id)) return;
  toast(`${endedText(order)} : ${tr("rien n’a été encaissé ici")}`, "error", {
    about: `counted:${order.id}`,
    concerns: order.id,
  });
}

const subjectOf = (orderId: string): string => `in hand:${orderId}`;

/** Until somebody has noted it, after a reload too: nothing else recalls that money. */
const tell = (orderId: string, message: string): void =>
  toast(message, "error", {
    about: subjectOf(orderId),
    concerns: orderId,
    untilPressed: true,
    onClosed: () => forgetMoneyInHand(orderId),
  });

interface Texts {
  cards: string | undefined;
  parts: string | undefined;
}

function tellAgain({ orderId, toGiveBack }: MoneyInHand): void {
  if (toGiveBack && !isTold(subjectOf(orderId))) tell(orderId, toGiveBack);
}

function partsText(parts: readonly PaymentLine[], mayBeCounted: boolean): string {
  const p0 = formatMoney(sumOf(parts));

  return mayBeCounted
    ? tr("{{p0}} reçus ici en paiement séparé : s'ils ne sont pas comptés dans ce paiement, rendez-les", { p0 })
    : tr("{{p0}} reçus ici en paiement séparé ne sont pas comptés : rendez-les, ou voyez avec votre collègue", { p0 });
}

const wayPaid = ({ paymentMethod, paymentLines }: Order, own?: OrderPayment): WayPaid =>
  own ? { method: own.method, lines: own.details?.payments ?? [] } : { method: paymentMethod, lines: paymentLines };

function hasCards({ cards }: MoneyInHand, order: Order, own?: OrderPayment): boolean | undefined {
  const others = cards.filter(({ tpeTransactionId }) => tpeTransactionId !== own?.details?.tpeTransactionId);
  const { total, tip } = owedFor(order);
  // Our back end gives the charge to any till that asks for the card again. What a card has paid beyond the order was
  // given back before.
  return containsCards(Math.min(sumOf(others), round2(total + tip)), wayPaid(order, own), knowsAdditions());
}

function cardsText(money: MoneyInHand, order: Order, own?: OrderPayment): string | undefined {
  const isCounted = money.cards.length === 0 || (stageOf(order) === "paid" && hasCards(money, order, own));
  if (isCounted) return undefined;
  const p = { p0: getDisplayOrderNumber(order), p1: formatMoney(paidByCard(money)), p2: transactionsOf(money) };

  return isCounted === undefined
    ? tr(
        "Commande #{{p0}} encaissée en plusieurs fois. La carte avait déjà payé {{p1}} (transaction {{p2}}) : si cette somme n'y est pas comptée en TPE externe, remboursez-la depuis le TPE.",
        p,
      )
    : tr(
        "Commande #{{p0}} annulée ou réglée autrement, alors que la carte a été débitée de {{p1}} (transaction {{p2}}) : remboursez {{p1}} depuis le TPE.",
        p,
      );
}

/** Whether as much was taken in each of the ways in which guests had given these parts. */
const areIn = (parts: readonly PaymentLine[], lines: readonly PaymentLine[]): boolean =>
  parts.every(({ method }) => {
    const sumIn = (some: readonly PaymentLine[]) => sumOf(some.filter((line) => line.method === method));
    return sumIn(parts) <= sumIn(lines);
  });

/**
 * What was not paid, or in other ways, does not contain what some of the guests had given. Of several ways that nobody
 * knows, their money may be one.
 */
function uncountedText(
  { parts }: MoneyInHand,
  order: Order,
  isTakenByOthers: boolean,
  own?: OrderPayment,
): string | undefined {
  if (parts.length === 0) return undefined;
  if (stageOf(order) === "cancelled") return partsText(parts, false);

  const { method, lines = parts } = wayPaid(order, own);
  // A plain server says nothing more of the deposit of a paid order.
  const { total, tip, deposit } = owedFor(own?.order ?? order);
  if (!method) return undefined;
  // The parts have paid all of it, also where this till has heard no answer.
  if (!isTakenByOthers && !isLess(sumOf(parts), total + tip - deposit)) return undefined;
  if (method === "MIXED" && areIn(parts, lines)) return undefined;

  const methods = method === "MIXED" ? lines.map((line) => line.method) : [method];

  // Whoever took the rest in the same way may have counted them in.
  return partsText(
    parts,
    parts.some((part) => methods.includes(part.method)),
  );
}

/** A card has paid what is asked for no more, or not in this sum. */
export function giveBackCard(payment: OrderPayment, toGiveBack: string): void {
  keepCard(payment);
  keepMoneyInHand({ ...moneyInHandOf(payment.order.id), toGiveBack });
  tell(payment.order.id, toGiveBack);
}

/** `more` holds for this moment only. */
function tellToGiveBack(money: MoneyInHand, order: Order, texts: Texts, more: readonly string[] = []): void {
  const toGiveBack = [texts.cards ?? `${endedText(order)}.`, ...(texts.parts ? [texts.parts] : [])].join(" ");
  keepMoneyInHand({ ...money, toGiveBack });
  tell(order.id, [toGiveBack, ...more].join(". "));
}

/** Guests had paid these parts of an order in the register, and a colleague has ended it. */
export function giveBackParts(order: Order, parts: PaymentLine[], more: readonly string[]): void {
  const money = { ...moneyInHandOf(order.id), parts };
  tellToGiveBack(money, order, { cards: cardsText(money, order), parts: partsText(parts, false) }, more);
}

/** A colleague has cancelled the order while its money was being taken here. */
export function giveBackReceived(order: Order, parts: PaymentLine[]): void {
  if (parts.length === 0) return tellCountedInVain(order);
  const money = { ...moneyInHandOf(order.id), parts };
  const received = tr("{{p0}} reçus ici ne sont pas comptés : rendez-les au client", { p0: formatMoney(sumOf(parts)) });
  tellToGiveBack(money, order, { cards: cardsText(money, order), parts: received });
}

/**
 * The order is paid or cancelled: what its payment does not contain goes back to the customers. `booking`: what this
 * till has just heard of its own payment.
 */
export function endMoneyInHand(order: Order, booking?: PaidBooking): void {
  const own = booking && !wasPaidBefore(booking) ? booking : undefined;
  const isTakenByOthers = booking ? booking.taken === "before" : !isTakenHere(order.id);
  const money = moneyInHandOf(order.id);
  const stage = stageOf(order);
  if (!isAnyInHand(money) || (stage !== "paid" && stage !== "cancelled")) return;
  if (money.toGiveBack && !own) return tellAgain(money);

  const { settleNotif } = notifStore.getState();
  // What was still to be done for its payment.
  settleNotif(order.id);
  const texts = { cards: cardsText(money, order, own), parts: uncountedText(money, order, isTakenByOthers, own) };
  if (texts.cards || texts.parts) return tellToGiveBack(money, order, texts);

  forgetMoneyInHand(order.id);
  settleNotif(subjectOf(order.id));
}

/** The event channel or a list tells of an order that may be over. */
export function followMoneyInHand(order: Order): void {
  if (!isBeingPaid(order.id)) endMoneyInHand(order);
}

allMoneyInHand().forEach(tellAgain);
