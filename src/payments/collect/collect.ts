import { onConnection } from "@/core/connection/openWork";
import { knowsAdditions } from "@/core/http/additions";
import { readFailure } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { uuid } from "@/core/lib/ids";
import { withWindowLock } from "@/core/lib/windowLock";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { balanceOf } from "@/core/orders/owedFor";
import { fetchOrder } from "@/core/orders/service/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { amountChangedText } from "@/core/payments/paymentRules";
import { signedInRestaurant } from "@/core/session/authStore";
import { formatMoney, tr } from "@/i18n";
import { transactionOf } from "../terminal/tpePayment";
import { awaitCharge, chargeCard } from "./card/chargeCard";
import { type Collection, isAbout, type OrderPayment, type Outcome, paidBookings, termsOf } from "./collection";
import { withPartsBeside } from "./inHand/besideCard";
import { withoutPaid } from "./inHand/chargeRest";
import { followMoneyInHand } from "./inHand/endMoneyInHand";
import { allMoneyInHand, keepReceived } from "./inHand/moneyInHand";
import { tellCardAgain } from "./messages/tellTrouble";
import { changeOpen, forgetOpen, isKnownToPeopleOnly, openChargeById, openCharges } from "./openCollections";
import { bookNoted, end, settle } from "./settle";
import { isUnderWay, lockOf, noteTaken, whileTaking } from "./taking";

export interface NewCollection<Work> extends Pick<Collection<Work>, "collector" | "work" | "payments"> {
  cardAmount?: number;
  /** How often a booking without an answer is tried while the person waits. */
  attempts?: number;
}

/**
 * An earlier card may have been charged for one of these orders: the terminal must say so before it is asked again. If
 * it was, that is the payment, and whoever asks now ends it. Nothing when no card was charged.
 */
async function takeOver({ payments, collector, work }: Collection): Promise<Outcome | null> {
  const earlier = openCharges().find((charge) => payments.some(({ order }) => isAbout(charge, order.id)));
  if (!earlier) return null;

  const { id } = earlier;
  if (isUnderWay(id)) return { state: "unknown" };

  const run = await whileTaking(earlier, () =>
    withWindowLock(lockOf(id), async () => {
      changeOpen(id, { collector, work, isSetAside: false });
      const taken = openChargeById(id);
      // Another window has just ended it.
      if (!taken) return null;

      const result = await awaitCharge(taken);
      if (!result || transactionOf(result)) return settle(taken, result);

      forgetOpen(id);
      return null;
    }),
  );

  return run.done ? run.result : { state: "unknown" };
}

/** Where the end of a charge is known to people only: once the order is paid otherwise, they have looked. */
function forgetSeenCharges(outcome: Outcome): void {
  const paid = new Set(paidBookings(outcome).map(({ order }) => order.id));
  for (const charge of openCharges())
    if (isKnownToPeopleOnly(charge) && charge.payments.every(({ order }) => paid.has(order.id))) forgetOpen(charge.id);
}

async function bookHandedOver(collection: Collection, attempts: number | undefined): Promise<Outcome> {
  const counted = { ...collection, payments: collection.payments.map(withPartsBeside) };
  const outcome = await bookNoted(counted, attempts);
  forgetSeenCharges(outcome);
  return end(counted, outcome);
}

/** The orders that somebody else may collect now. */
function refusedOf(outcome: Outcome, orderIds: readonly string[]): readonly string[] {
  if (outcome.state === "refused") return orderIds;
  if (outcome.state === "unknown") return [];

  return outcome.bookings.flatMap((booking) =>
    booking.state === "unconfirmed" && booking.answer === "refused" ? booking.order.id : [],
  );
}

const isSameSum = ({ order, balance }: OrderPayment, now: Order): boolean =>
  balance === undefined
    ? now.totalAmount === order.totalAmount && (now.tip ?? 0) === (order.tip ?? 0)
    : balanceOf(now) === balance;

/**
 * A plain server keeps no other till away, and opens no payment on a paid order: the till looks whether the order is
 * still what the person saw.
 */
async function changeOf(payment: OrderPayment): Promise<string | null> {
  const now = await fetchOrder(payment.order.id).catch(() => null);
  if (!now) return null;
  if (stageOf(now) === "cancelled") return tr("Cette commande est annulée.");
  if (stageOf(now) === "paid" && payment.balance === undefined) return tr("Cette commande est déjà encaissée.");

  return isSameSum(payment, now) ? null : amountChangedText();
}

/**
 * Before a card is charged, the server says whether the orders still cost what the person saw, and keeps other tills
 * away from them. Only its refusal stops the payment: a terminal can be in reach where the server is not.
 */
async function announceCharge({ payments }: Collection): Promise<string | null> {
  if (!knowsAdditions()) return (await Promise.all(payments.map(changeOf))).find(Boolean) ?? null;

  for (const payment of payments) {
    const { order, balance } = payment;
    const terms = balance === undefined ? termsOf(payment) : { expected: balance };

    try {
      await startCounterPayment(order.id, { ...terms, charging: true });
    } catch (error) {
      if (readFailure(error).kind === "refused") return apiErrorMessage(error, tr("Paiement refuse"));
    }
  }

  return null;
}

/** What is left to charge where a card has paid a part already, and the server had refused to book that. */
function withoutUnbooked(collection: Collection): Collection {
  const [paid] = collection.payments;
  if (!paid) return collection;
  const { payment, cardAmount } = withoutPaid(paid, collection.cardAmount);
  return { ...collection, payments: [payment], cardAmount };
}

/** No card is charged any more: what it has paid already is booked, or was too much. */
async function bookUnbooked(collection: Collection): Promise<Outcome> {
  const [payment] = collection.payments;
  const transaction = payment?.details?.tpeTransactionId;
  const p0 = formatMoney(-collection.cardAmount);

  if (collection.cardAmount === 0) {
    const outcome = await bookNoted(collection);
    return end(collection, outcome.state === "booked" && transaction ? { ...outcome, transaction } : outcome);
  }

  const reason = tr(
    'La carte a déjà payé {{p0}} de trop pour cette commande : remboursez-les depuis le TPE, puis confirmez-la en "paiement comptoir".',
    { p0 },
  );

  return end(collection, { state: "refused", reason, isStale: true });
}

async function chargeAndSettle(wanted: Collection): Promise<Outcome> {
  const problem = await announceCharge(wanted);
  const collection = problem ? wanted : withoutUnbooked(wanted);
  // Whatever becomes of the card, the other guests have given their part: nothing else would recall it.
  if (!problem)
    for (const { order, details } of wanted.payments) if (details?.payments) keepReceived(order.id, details.payments);

  if (!problem && collection.cardAmount > 0 && collection.cardAmount < wanted.cardAmount)
    toast(
      tr("La carte a déjà payé {{p0}} de cette commande : seuls {{p1}} lui sont demandés.", {
        p0: formatMoney(wanted.cardAmount - collection.cardAmount),
        p1: formatMoney(collection.cardAmount),
      }),
      "info",
    );

  const charge = async () =>
    collection.cardAmount > 0 ? settle(collection, await chargeCard(collection)) : bookUnbooked(collection);

  return problem ? end(collection, { state: "refused", reason: problem, isStale: true }) : charge();
}

/**
 * Takes money: charges the card part on the terminal, books every order, and hands the outcome to the collector and to
 * the caller. Whatever is lost on the way, a card is charged once and an order is booked once.
 */
export async function collect<Work>({ cardAmount = 0, attempts, ...wanted }: NewCollection<Work>): Promise<Outcome> {
  const restaurantId = signedInRestaurant() ?? "";
  const collection: Collection = { ...wanted, cardAmount, id: uuid(), restaurantId };
  const orderIds = wanted.payments.map(({ order }) => order.id);
  // Their event comes before the answer.
  noteTaken(orderIds);
  const outcome = await whileTaking(collection, async () =>
    cardAmount > 0
      ? ((await takeOver(collection)) ?? chargeAndSettle(collection))
      : bookHandedOver(collection, attempts),
  );

  noteTaken(refusedOf(outcome, orderIds), false);
  return outcome;
}

/** What became of the orders while this till did not hear of them. */
async function lookAtMoneyInHand(): Promise<void> {
  for (const { orderId } of allMoneyInHand()) {
    const order = await fetchOrder(orderId).catch(() => null);
    if (!order) continue;
    followMoneyInHand(order);
    if (!["paid", "cancelled"].includes(stageOf(order))) tellCardAgain(order);
  }
}

onConnection(lookAtMoneyInHand);
