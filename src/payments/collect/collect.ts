import { onConnection } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { uuid } from "@/core/lib/ids";
import { round2 } from "@/core/lib/money";
import { withoutOtherWindows, withWindowLock } from "@/core/lib/windowLock";
import { knowsAdditions } from "@/core/http/additions";
import { readFailure } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { stageOf } from "@/core/orders/orderActs";
import { fetchOrder } from "@/core/orders/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { cardAmountToCharge } from "@/core/payments/paymentRules";
import { authStore } from "@/core/session/authStore";
import { formatMoney, tr } from "@/i18n";
import { type TpePaymentResult, transactionOf } from "../terminal/tpePayment";
import { withPartsBeside } from "./besideCard";
import { bookPayments } from "./bookPayments";
import { awaitCharge, chargeCard, findCharge, rememberCollection } from "./chargeCard";
import {
  type Collection,
  collectorOf,
  type OrderPayment,
  type Outcome,
  paidBookings,
  termsOf,
  wasPaidBefore,
} from "./collection";
import { bookNoted } from "./openBookings";
import { forgetCharge, isKnownToPeopleOnly, openCharges } from "./openCharges";
import { whilePaying } from "./openPayments";
import { endReceivedParts, partlyReceivedOrders } from "./receivedParts";
import { noteTaken } from "./takenHere";
import { tellUnbookedAgain } from "./tellTrouble";
import {
  endUnbooked,
  followUnbooked,
  unbookedCardOf,
  unbookedCards,
  whileOrdersArePaid,
  withoutPaid,
} from "./unbookedCards";

/** What the card pays of one of the orders. */
const cardPartOf = ({ payments, cardAmount }: Collection, { order, method, details }: OrderPayment): number =>
  payments.length === 1 ? cardAmount : cardAmountToCharge(method, details, order.totalAmount + (order.tip ?? 0));

/** What the terminal answered goes into the books and onto the receipt of every order that the card paid for. */
function withTransaction(
  collection: Collection,
  { transactionId, providerPaymentId, cardBrand, cardLast4 }: TpePaymentResult,
): OrderPayment[] {
  const card = {
    tpeTransactionId: transactionId || providerPaymentId || "",
    ...(providerPaymentId ? { providerPaymentId } : {}),
    ...(cardBrand ? { cardBrand } : {}),
    ...(cardLast4 ? { cardLast4 } : {}),
  };

  return collection.payments.map((payment) => {
    const part = cardPartOf(collection, payment);
    return part > 0 ? { ...payment, details: { ...payment.details, cardAmount: part, ...card } } : payment;
  });
}

async function end(collection: Collection, outcome: Outcome): Promise<Outcome> {
  await collectorOf(collection)?.end(collection, outcome);

  for (const booking of paidBookings(outcome)) {
    const own = wasPaidBefore(booking) ? undefined : booking;
    endUnbooked(booking.paid, own);
    endReceivedParts(booking.paid, own?.method);
  }

  return outcome;
}

/**
 * What the terminal's answer means for what it was to pay. No answer: the customer is let go, and the till goes on
 * asking.
 */
async function settle(collection: Collection, result: TpePaymentResult | null): Promise<Outcome> {
  const { id } = collection;

  if (!result) {
    rememberCollection({ ...collection, isSetAside: true });
    return end(collection, { state: "unknown" });
  }

  const transaction = transactionOf(result);

  if (!transaction) {
    forgetCharge(id);
    return end(collection, { state: "refused", reason: result.errorMessage || tr("Paiement refuse") });
  }

  const bookings = await bookPayments(withTransaction(collection, result));
  const failed = bookings.filter((booking) => booking.state === "unconfirmed");
  if (failed.length > 0)
    reportError(
      "ManualOrderPage:chargedButNotConfirmed",
      new Error(`orders ${failed.map(({ order }) => order.id).join(", ")}, transaction ${transaction}`),
    );
  // What was refused is kept among the unbooked cards; after a silence the rest is booked as soon as the server can.
  const open = new Set(failed.flatMap((booking) => (booking.answer === "later" ? booking.order.id : [])));
  if (open.size > 0)
    rememberCollection({
      ...collection,
      payments: collection.payments.filter(({ order }) => open.has(order.id)),
      isSetAside: true,
    });
  else forgetCharge(id);
  return end(collection, { state: "booked", bookings, transaction });
}

const lockOf = (id: string): string => `card_sale_${id}`;

const ofThisRestaurant = ({ restaurantId }: Collection): boolean =>
  restaurantId === authStore.getState().user?.restaurantId;

/** The collections whose card may have been charged, and of which this till has not seen the end. */
export const openCollections = (): Collection[] =>
  openCharges().flatMap(({ collection }) => (collection && ofThisRestaurant(collection) ? collection : []));

/**
 * How many of them the server will still hear of. Not those whose end only people know: they collect the order as any
 * other.
 */
export const countUnbookedCharges = (): number =>
  openCharges().filter(
    (charge) => charge.collection && ofThisRestaurant(charge.collection) && !isKnownToPeopleOnly(charge),
  ).length;

const stillOpen = (id: string): Collection | undefined => openCollections().find((collection) => collection.id === id);

/** The ids of those that this page is taking at this moment. */
const underWay = new Set<string>();

/**
 * Whether no code on this page is working on the collection or waiting for its end, so that it may be taken up here.
 */
const isLeftAlone = (collection: Collection): boolean =>
  !underWay.has(collection.id) && (collection.isSetAside === true || !collectorOf(collection)?.isWaitedFor);

/** Asks once what became of each, and books what a card paid. Keeps nobody waiting who pays otherwise. */
export async function resumeSetAside(wanted: (collection: Collection) => boolean = () => true): Promise<Outcome[]> {
  const outcomes: Outcome[] = [];

  for (const { id } of openCollections().filter((collection) => isLeftAlone(collection) && wanted(collection))) {
    await withWindowLock(lockOf(id), async () => {
      const collection = stillOpen(id);
      // Without the code that asked for it nobody could print or tell: it waits until that is loaded.
      if (!collection || !collectorOf(collection)) return;
      const result = await findCharge(collection);
      if (result) outcomes.push(await settle(collection, result));
    });
  }

  return outcomes;
}

/** Its customer stands at no till of this device any more: it is ended by the way, unless a window is still at it. */
export const setAsideLeft = ({ id }: Collection): Promise<unknown> =>
  withWindowLock(lockOf(id), async () => {
    const collection = stillOpen(id);
    if (collection) rememberCollection({ ...collection, isSetAside: true });
  });

/**
 * Goes on with a collection of an earlier page for which somebody still waits at the till, unless another window has
 * ended it meanwhile.
 */
export async function resumeWaiting(
  { id }: Collection,
  isWaitedFor: (collection: Collection) => boolean,
): Promise<void> {
  await withoutOtherWindows(lockOf(id), async () => {
    const left = stillOpen(id);
    if (!left || !isWaitedFor(left)) return;
    const { isSetAside: _isSetAside, ...collection } = left;
    await settle(collection, await awaitCharge(collection));
  });
}

export interface NewCollection<Work> extends Pick<Collection<Work>, "collector" | "work" | "payments"> {
  cardAmount?: number;
  /** How often a booking without an answer is tried while the person waits. */
  attempts?: number;
}

/** Works on a collection with a card while no other window, and nothing else on this page, does. */
async function onlyHere<T>(id: string, work: () => Promise<T>): Promise<T | Outcome> {
  if (underWay.has(id)) return { state: "unknown" };
  underWay.add(id);

  try {
    const run = await withWindowLock(lockOf(id), work);
    return run.done ? run.result : { state: "unknown" };
  } finally {
    underWay.delete(id);
  }
}

/**
 * An earlier card may have been charged for one of these orders: the terminal must say so before it is asked again. If
 * it was, that is the payment, and whoever asks now ends it. Nothing when no card was charged.
 */
async function takeOver({ payments, collector, work }: Collection): Promise<Outcome | null> {
  const earlier = openCollections().find((open) =>
    open.payments.some(({ order }) => payments.some((payment) => payment.order.id === order.id)),
  );

  if (!earlier) return null;

  return onlyHere(earlier.id, async () => {
    const { isSetAside: _isSetAside, ...known } = stillOpen(earlier.id) ?? earlier;
    const taken = { ...known, collector, work };
    rememberCollection(taken);
    const result = await awaitCharge(taken);
    if (!result || transactionOf(result)) return settle(taken, result);
    forgetCharge(taken.id);
    return null;
  });
}

/** Where the end of a charge is known to people only: once the order is paid otherwise, they have looked. */
function forgetSeenCharges(outcome: Outcome): void {
  const paid = new Set(paidBookings(outcome).map(({ order }) => order.id));
  for (const charge of openCharges())
    if (isKnownToPeopleOnly(charge) && charge.orderIds.every((id) => paid.has(id))) forgetCharge(charge.requestId);
}

/** The orders that somebody else may collect now. */
function refusedOf(outcome: Outcome, orderIds: readonly string[]): readonly string[] {
  if (outcome.state === "refused") return orderIds;
  if (outcome.state === "unknown") return [];

  return outcome.bookings.flatMap((booking) =>
    booking.state === "unconfirmed" && booking.answer === "refused" ? booking.order.id : [],
  );
}

/**
 * Takes money: charges the card part on the terminal, books every order, and hands the outcome to the collector and to
 * the caller. Whatever is lost on the way, a card is charged once and an order is booked once.
 */
export async function collect<Work>(wanted: NewCollection<Work>): Promise<Outcome> {
  const orderIds = wanted.payments.map(({ order }) => order.id);
  // Their event comes before the answer.
  noteTaken(orderIds);
  const outcome = await whilePaying(() => whileOrdersArePaid(wanted.payments, () => take(wanted)));
  noteTaken(refusedOf(outcome, orderIds), false);
  return outcome;
}

/**
 * A plain server keeps no other till away, and opens no payment on a paid order: the till looks whether the order is
 * still what the person saw.
 */
async function changeOf({ order, balance }: OrderPayment): Promise<string | null> {
  const now = balance === undefined ? await fetchOrder(order.id).catch(() => null) : null;
  if (!now) return null;
  if (stageOf(now) === "paid") return tr("Cette commande est déjà encaissée.");
  if (stageOf(now) === "cancelled") return tr("Cette commande est annulée.");

  return now.totalAmount === order.totalAmount && (now.tip ?? 0) === (order.tip ?? 0)
    ? null
    : tr("Le montant de cette commande a changé entre-temps : rien n'a été encaissé.");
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

function withdrawCharge({ payments }: Collection): void {
  // What a lost call keeps for its payment is free again after some minutes.
  for (const { order } of payments) startCounterPayment(order.id, { charging: false }).catch(() => undefined);
}

/** What is left to charge where a card has paid a part already, and the server had refused to book that. */
function withoutUnbooked(collection: Collection): Collection {
  const parts = collection.payments.map((payment) => withoutPaid(payment, cardPartOf(collection, payment)));

  return {
    ...collection,
    payments: parts.map(({ payment }) => payment),
    cardAmount: round2(parts.reduce((sum, { cardAmount }) => sum + cardAmount, 0)),
  };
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
  const outcome: Outcome = problem
    ? await end(collection, { state: "refused", reason: problem, isStale: true })
    : await charge();

  if (outcome.state === "refused" && knowsAdditions()) withdrawCharge(collection);
  return outcome;
}

async function take<Work>({ cardAmount = 0, attempts, ...wanted }: NewCollection<Work>): Promise<Outcome> {
  const collection: Collection = {
    ...wanted,
    cardAmount,
    id: uuid(),
    restaurantId: authStore.getState().user?.restaurantId ?? "",
  };

  if (cardAmount <= 0) {
    const counted = { ...collection, payments: collection.payments.map(withPartsBeside) };
    const outcome = await bookNoted(counted, attempts);
    forgetSeenCharges(outcome);
    return end(counted, outcome);
  }

  return (await takeOver(collection)) ?? onlyHere(collection.id, () => chargeAndSettle(collection));
}

/** What became of the orders while this till did not hear of them. */
async function lookAtUnbooked(): Promise<void> {
  const orderIds = new Set([...unbookedCards().map(({ orderId }) => orderId), ...partlyReceivedOrders()]);

  for (const orderId of orderIds) {
    const order = await fetchOrder(orderId).catch(() => null);
    if (order) followUnbooked(order);
    const known = unbookedCardOf(orderId);
    if (order && known && !["paid", "cancelled"].includes(stageOf(order))) tellUnbookedAgain(known, order);
  }
}

onConnection(() => resumeSetAside());
onConnection(lookAtUnbooked);
