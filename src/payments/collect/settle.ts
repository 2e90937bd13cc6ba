import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import type { Order } from "@/core/orders/order";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { tr } from "@/i18n";
import { type TpePaymentResult, transactionOf } from "../terminal/tpePayment";
import { bookPayments } from "./bookPayments";
import { type Collection, collectorOf, isSilent, type OrderPayment, type Outcome, paidBookings } from "./collection";
import { endMoneyInHand } from "./inHand/endMoneyInHand";
import { changeOpen, forgetBookingsOf, forgetOpen, rememberOpen } from "./openCollections";

/** What the terminal answered goes into the books and onto the receipt. */
function withTransaction(
  { payments, cardAmount }: Collection,
  { transactionId, providerPaymentId, cardBrand, cardLast4 }: TpePaymentResult,
): OrderPayment[] {
  const card = {
    tpeTransactionId: transactionId || providerPaymentId || "",
    ...(providerPaymentId ? { providerPaymentId } : {}),
    ...(cardBrand ? { cardBrand } : {}),
    ...(cardLast4 ? { cardLast4 } : {}),
  };

  return payments.map((payment) => ({ ...payment, details: { ...payment.details, cardAmount, ...card } }));
}

/** No card was charged: other tills may have the orders again. */
function withdrawCharge({ payments }: Collection): void {
  if (!knowsAdditions()) return;
  // What a lost call keeps for its payment is free again after some minutes.
  for (const { order } of payments) startCounterPayment(order.id, { charging: false }).catch(() => undefined);
}

/** Every collection ends here, whoever began it. */
export async function end(collection: Collection, outcome: Outcome): Promise<Outcome> {
  // Before the collector tells anything of the order: this takes away what was said of it until now.
  for (const booking of paidBookings(outcome)) endMoneyInHand(booking.paid, booking);

  await collectorOf(collection)?.end(collection, outcome);
  if (outcome.state === "refused") withdrawCharge(collection);
  return outcome;
}

/**
 * A card has paid, and only the server is silent: its guests get their food meanwhile. `cook` tells the kitchen of an
 * order; once, however often the booking is tried.
 */
export function cookWhileSilent(collection: Collection, outcome: Outcome, cook: (order: Order) => void): void {
  if (collection.isCooked || outcome.state !== "booked" || !outcome.transaction) return;

  const silent = outcome.bookings.filter(isSilent);
  if (silent.length === 0) return;

  for (const { order } of silent) cook(order);
  changeOpen(collection.id, { isCooked: true });
}

/**
 * What the terminal's answer means for what it was to pay. No answer: the customer is let go, and the till goes on
 * asking.
 */
export async function settle(collection: Collection, result: TpePaymentResult | null): Promise<Outcome> {
  const { id } = collection;

  if (!result) {
    changeOpen(id, { isSetAside: true });
    return end(collection, { state: "unknown" });
  }

  const transaction = transactionOf(result);

  if (!transaction) {
    forgetOpen(id);
    return end(collection, { state: "refused", reason: result.errorMessage || tr("Paiement refuse") });
  }

  const bookings = await bookPayments(withTransaction(collection, result));
  const failed = bookings.filter((booking) => booking.state === "unconfirmed");
  if (failed.length > 0)
    reportError(
      "ManualOrderPage:chargedButNotConfirmed",
      new Error(`orders ${failed.map(({ order }) => order.id).join(", ")}, transaction ${transaction}`),
    );
  // What was refused is kept as money in hand; after a silence the rest is booked as soon as the server can.
  if (bookings.some(isSilent)) changeOpen(id, { isSetAside: true });
  else forgetOpen(id);
  return end(collection, { state: "booked", bookings, transaction });
}

/** Books money that was handed over. Should the page be closed meanwhile, the next one asks what became of it. */
export async function bookNoted(collection: Collection, attempts?: number): Promise<Outcome> {
  const { id, payments } = collection;
  const book = async () => ({ state: "booked" as const, bookings: await bookPayments(payments, attempts) });
  // A change's balance is asked for by its own dialog, and a table keeps its own notes.
  if (!collectorOf(collection) || payments.some(({ balance }) => balance !== undefined)) return book();

  for (const { order } of payments) forgetBookingsOf(order.id);
  rememberOpen({ ...collection, step: "booking", since: Date.now() });
  const outcome = await book();
  if (!outcome.bookings.some(isSilent)) forgetOpen(id);
  return outcome;
}
