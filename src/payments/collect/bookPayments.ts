import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { isServerSilent } from "@/core/connection/connectionStore";
import { whileServerAnswers } from "@/core/connection/serverSilence";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { retry } from "@/core/lib/retry";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { owedFor } from "@/core/orders/owedFor";
import { collectOrderAdjustment, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, unansweredConfirmations } from "@/core/payments/counterPayments";
import { isMeansRefused, isOrderAlreadyConfirmed, isOrderNotReady } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { type Booking, type OrderPayment, type Taken, termsOf } from "./collection";
import { containsCards } from "./inHand/chargeRest";
import { keepCard } from "./inHand/moneyInHand";
import { paymentLinesFor } from "./paymentDetails";

const CONFIRM_ATTEMPTS = 6;

/** Why an order that the server calls confirmed is not simply paid; nothing when it is. */
export function unpaidProblemText({
  status,
  paymentStatus,
  isFinalized,
}: Pick<Order, "status" | "isFinalized" | "paymentStatus">): string | undefined {
  if (status === "CANCELLED")
    return tr("annulee pendant l'encaissement. Si la carte a ete debitee, remboursez le client depuis le TPE.");
  if (paymentStatus && paymentStatus !== "SUCCEEDED")
    return tr("paiement non confirme par le serveur. Verifiez-la dans Attente paiement.");

  return isFinalized === false
    ? tr("encaissee mais finalisation fiscale en echec : contactez le support avant de reimprimer.")
    : undefined;
}

/** The card was charged for an order that was paid without it meanwhile: the customer paid twice. */
function otherPaymentProblem({ details, method }: OrderPayment, order: Order): string | undefined {
  const { paymentMethod, paymentLines: lines } = order;
  if (!details?.tpeTransactionId || !paymentMethod) return undefined;

  // A plain server may have booked this very payment, and only names its method.
  const isSameWay = paymentMethod === method;
  const way = { method: paymentMethod, lines };
  if (containsCards(details.cardAmount ?? 0, way, knowsAdditions() || isSameWay) ?? isSameWay) return undefined;

  return tr(
    "deja encaissee autrement, alors que la carte a ete debitee (transaction {{p0}}). Remboursez le client depuis le TPE.",
    { p0: details.tpeTransactionId },
  );
}

/**
 * Whether an order of a list is unpaid at this moment. A plain server also calls it paid when the browser has sent this
 * very payment twice. Only what was there just before tells that from a payment that a colleague took earlier.
 */
async function isSeenUnpaid({ order, isListed }: OrderPayment): Promise<boolean> {
  if (knowsAdditions() || !isListed) return false;
  const now = await fetchOrder(order.id).catch(() => undefined);
  return now !== undefined && stageOf(now) !== "paid";
}

interface Tries {
  wasUnpaid: boolean;
  /** One of them got no answer. */
  isJustLost: boolean;
}

/**
 * Our back end answers a repeat as it would have answered the first time. A plain server only says that the order is
 * paid: paid in this way, seconds after an answer was lost, it is this payment. Later, or without a lost answer, a
 * colleague may have taken it instead.
 */
function whoPaid(
  { order, method, details }: OrderPayment,
  { paymentMethod }: Order,
  { wasUnpaid, isJustLost }: Tries,
): Taken {
  const lost = knowsAdditions() ? [] : unansweredConfirmations(order.id);
  for (const { forget } of lost) forget();
  const isSameWay =
    !paymentMethod || paymentMethod === method || details?.payments?.every((leg) => leg.method === paymentMethod);

  if ((lost.length === 0 && !wasUnpaid) || !isSameWay) return "before";
  // The till goes on with a card that it has charged until that is booked: nobody has printed before.
  return isJustLost || (lost.length > 0 && details?.tpeTransactionId) ? "here" : "perhaps here";
}

/**
 * A plain server does not list what was taken in advance, and the receipt would show it as paid by the last means.
 */
function withAdvance({ order, method, details }: OrderPayment, paid: Order): Order {
  const { deposit, left, toReturn } = owedFor(order);
  const advance = round2(deposit - toReturn);
  const rest = paymentLinesFor(method, details, left).filter(({ amount }) => amount > 0);
  if (paid.paymentLines || advance <= 0 || rest.length === 0) return paid;
  return { ...paid, paymentLines: [{ method: "CASH", amount: advance }, ...rest] };
}

/** The order was paid before: by an attempt whose answer was lost, or by somebody else. */
async function readPaid(payment: OrderPayment, tries: Tries): Promise<Booking> {
  const { order } = payment;

  try {
    const paid = await fetchOrder(order.id);
    const otherwise = otherPaymentProblem(payment, paid);
    const problem = unpaidProblemText(paid) ?? otherwise;
    if (otherwise) keepCard(payment);

    return problem
      ? { ...payment, state: "unsettled", problem }
      : { ...payment, state: "paid", paid: withAdvance(payment, paid), taken: whoPaid(payment, paid, tries) };
  } catch (error) {
    reportError("ManualOrderPage:confirmedOrderReload", error);
    toast(
      tr("Commande #{{p0}} confirmee mais ticket non imprime automatiquement. Reimprimez depuis l'historique.", {
        p0: getDisplayOrderNumber(order),
      }),
      "error",
    );
    return { ...payment, state: "paid", paid: order, taken: "here, unread" };
  }
}

/**
 * What a changed order costs more. Our back end knows a payment again that it has booked already; a plain server
 * neither does, nor shows it.
 */
async function bookBalance(payment: OrderPayment, amount: number, attempts: number): Promise<Booking> {
  const { order, method, details } = payment;
  const { tpeTransactionId, providerPaymentId } = details ?? {};
  const paymentDetails = {
    ...(tpeTransactionId ? { tpeTransactionId } : {}),
    ...(providerPaymentId ? { providerPaymentId } : {}),
  };

  try {
    await collectOrderAdjustment(
      order.id,
      { method, amount, ...(tpeTransactionId ? { paymentDetails } : {}) },
      attempts,
    );
  } catch (error) {
    const isSilent = mayHaveBeenDone(error);
    if (isSilent && !knowsAdditions()) return { ...payment, state: "unconfirmed", error, answer: "unknown" };
    const isLater = isSilent || readFailure(error).kind === "session";
    return { ...payment, state: "unconfirmed", error, answer: isLater ? "later" : "refused" };
  }

  const paid = await fetchOrder(order.id).catch(() => order);
  return { ...payment, state: "paid", paid, taken: "here" };
}

const costOf = ({ totalAmount, tip = 0 }: Pick<Order, "totalAmount" | "tip">): number => totalAmount + tip;

/**
 * A card has paid, and the server does not book it: a colleague may have changed the order while the customer typed the
 * code.
 */
async function afterRefusedCard(payment: OrderPayment, error: unknown): Promise<Booking> {
  const { order } = payment;
  // Before anything else: a page that is closed now must not forget it.
  keepCard(payment);
  const now = await fetchOrder(order.id).catch(() => order);
  const problem = now.status === "CANCELLED" ? unpaidProblemText(now) : undefined;

  return problem
    ? { ...payment, state: "unsettled", problem }
    : { ...payment, state: "unconfirmed", error, answer: "refused", dearerBy: round2(costOf(now) - costOf(order)) };
}

/** Who holds the cash must hear at once that there is no order any more. A plain server does not say why it refuses. */
const isRefusedAsCancelled = async ({ order }: OrderPayment, error: unknown): Promise<boolean> =>
  readFailure(error).kind === "refused" && (await fetchOrder(order.id).catch(() => order)).status === "CANCELLED";

async function bookPayment(payment: OrderPayment, attempts: number): Promise<Booking> {
  const { order, method, details, balance } = payment;
  if (balance !== undefined) return bookBalance(payment, balance, attempts);

  const tries: Tries = { wasUnpaid: await isSeenUnpaid(payment), isJustLost: false };
  const confirm = () =>
    whileServerAnswers((signal) => confirmCounterPayment(order.id, method, details, termsOf(payment), signal)).catch(
      (error: unknown) => {
        tries.isJustLost ||= mayHaveBeenDone(error);
        throw error;
      },
    );

  try {
    const { order: paid, loyalty } = await retry(confirm, {
      attempts,
      delayMs: (attempt, error) => (isOrderNotReady(error) ? 1500 : 1000) * attempt,
      // A sum that does not fit the order will not fit it a second later.
      isWorthIt: async (error) =>
        !isServerSilent() &&
        !isOrderAlreadyConfirmed(error) &&
        !isMeansRefused(error) &&
        !["PAYMENT_MISMATCH", "AMOUNT_CHANGED", "ORDER_AT_TABLE"].includes(readFailure(error).code ?? "") &&
        !(await isRefusedAsCancelled(payment, error)),
    });

    return { ...payment, state: "paid", paid: withAdvance(payment, paid), loyalty, taken: "here" };
  } catch (error) {
    if (isOrderAlreadyConfirmed(error)) return readPaid(payment, tries);
    const isLater = mayHaveBeenDone(error) || isOrderNotReady(error) || readFailure(error).kind === "session";

    return details?.tpeTransactionId && !isLater
      ? afterRefusedCard(payment, error)
      : { ...payment, state: "unconfirmed", error, answer: isLater ? "later" : "refused" };
  }
}

/**
 * Books the payments one after the other, each once however often it is asked for. One that fails holds back no other.
 */
export async function bookPayments(payments: readonly OrderPayment[], attempts = CONFIRM_ATTEMPTS): Promise<Booking[]> {
  const bookings: Booking[] = [];
  let attemptsLeft = attempts;

  for (const payment of payments) {
    const booking = await bookPayment(payment, attemptsLeft);
    // A server that stayed silent is not waited for again at each of ten orders.
    if (booking.state === "unconfirmed" && booking.answer === "later") attemptsLeft = 1;
    bookings.push(booking);
  }

  return bookings;
}
