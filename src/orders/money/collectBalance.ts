import { getDisplayOrderNumber, orderNumberText } from "@/core/business/displayOrderNumber";
import { onConnection } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { askAdditions } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { withWindowLock } from "@/core/lib/windowLock";
import { isTold, notifStore, toast } from "@/core/notify/notifStore";
import { forgetBalance } from "@/core/orders/keptBalances";
import type { Order } from "@/core/orders/order";
import { balanceOf } from "@/core/orders/owedFor";
import { fetchOrder, unansweredBalances } from "@/core/orders/service/orderService";
import type { CheckoutMethod } from "@/core/payments/paymentDetails";
import { signedInRestaurant } from "@/core/session/authStore";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { collect } from "@/payments/collect/collect";
import {
  type Booking,
  type Collection,
  defineCollector,
  type OrderPayment,
  type Outcome,
} from "@/payments/collect/collection";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { giveBackCard } from "@/payments/collect/inHand/endMoneyInHand";
import { tellTrouble } from "@/payments/collect/messages/tellTrouble";
import { openChargeOf } from "@/payments/collect/openCollections";
import { resumeSetAside } from "@/payments/collect/resumeCollections";
import { isBeingPaid } from "@/payments/collect/taking";

/** What a change of a paid order may be collected by. */
export type BalanceMethod = Extract<CheckoutMethod, "CASH" | "CARD" | "COUNTER">;

const COLLECTOR = "balance";

/** The money came into the drawer earlier: only its booking is made now. */
type BalanceWork = { isLate: true } | null;

const collectNow = (payment: OrderPayment, cardAmount: number, work: BalanceWork): Promise<Outcome> =>
  // After a lost answer the balance is shown as paid, and nobody presses again: the drawer would never open.
  collect<BalanceWork>({ collector: COLLECTOR, work, payments: [payment], cardAmount, attempts: 3 });

/**
 * The customer has paid it, and a plain server cannot be asked whether it has booked that. It is kept until somebody
 * has looked: nothing else recalls this money.
 */
interface DoubtedBalance {
  id: string;
  restaurantId: string | undefined;
  payment: OrderPayment;
}

const isDoubtedBalance = (value: unknown): value is DoubtedBalance =>
  isRecord(value) && typeof value.id === "string" && isRecord(value.payment);
const doubted = storedRecords("caisse_doubted_balances", isDoubtedBalance, ({ id }) => id, { most: 50 });

const subjectOf = ({ id }: DoubtedBalance): string => `balance:${id}`;

/** The person looks, and has it booked only if it is missing. */
function askWhetherBooked(doubt: DoubtedBalance): void {
  const { id, payment } = doubt;

  const bookAgain = () => {
    if (trainingGuard()) askWhetherBooked(doubt);
    // Somebody may have answered in another window.
    else if (doubted.read().some((left) => left.id === id)) void collectNow(payment, 0, { isLate: true });
  };

  const p = { p0: getDisplayOrderNumber(payment.order), p1: formatMoney(payment.balance ?? 0) };
  const message = tr(
    "Commande #{{p0}} : solde de {{p1}} reçu, sans réponse du serveur. Vérifiez qu'il est sur le ticket X : s'il manque, enregistrez-le.",
    p,
  );

  toast(message, "warning", {
    about: subjectOf(doubt),
    concerns: payment.order.id,
    action: { label: tr("Enregistrer"), run: bookAgain },
    onClosed: () => doubted.drop(id),
  });
}

function doubtBalance({ order, method, details, balance = 0 }: OrderPayment): void {
  const doubt = {
    id: uuid(),
    restaurantId: signedInRestaurant(),
    payment: { order, method, balance, ...(details ? { details } : {}) },
  };

  doubted.put(doubt);
  forgetBalance(order.id);
  for (const { orderId, forget } of unansweredBalances()) if (orderId === order.id) forget();
  askWhetherBooked(doubt);
}

/** The customer has paid it here, whatever the server knows of that by now. */
export const isBalanceOnItsWay = (orderId: string): boolean =>
  isBeingPaid(orderId) ||
  openChargeOf(orderId) !== undefined ||
  doubted.read().some(({ payment }) => payment.order.id === orderId) ||
  unansweredBalances().some((balance) => balance.orderId === orderId);

const isUnknown = (booking: Booking): boolean => booking.state === "unconfirmed" && booking.answer === "unknown";

/**
 * The card has paid, and the till will book that by itself. An order that does not say what is owed would not show it,
 * and be asked for again.
 */
const isBookedUnseen = (booking: Booking): boolean =>
  booking.state === "unconfirmed" &&
  booking.answer === "later" &&
  Boolean(booking.details?.tpeTransactionId) &&
  !booking.order.due;

/** Nothing more is asked of the customer. */
const isPaidUp = (booking: Booking): boolean =>
  booking.state === "paid" || isUnknown(booking) || isBookedUnseen(booking);
const isTaken = (outcome: Outcome): boolean => outcome.state === "booked" && outcome.bookings.every(isPaidUp);

/** Another till has collected it, or taken the dish off: this one would go on asking for it. */
const isNothingDue = (booking: Booking): boolean =>
  booking.state === "unconfirmed" && readFailure(booking.error).code === "NOTHING_DUE";

function tellUnbooked(booking: Booking): void {
  const { order, details, balance = 0 } = booking;
  const transaction = details?.tpeTransactionId;

  if (booking.state !== "unconfirmed" || !transaction) {
    // A colleague may have collected it meanwhile.
    toast(
      booking.state === "unconfirmed"
        ? apiErrorMessage(booking.error, tr("Erreur encaissement du solde"))
        : tr("Erreur encaissement du solde"),
      "error",
    );
    return;
  }

  reportError("AdjustOrderDialog:chargedButNotBooked", booking.error);
  const p = { p0: getDisplayOrderNumber(order), p1: formatMoney(balance), p2: transaction };

  if (booking.answer === "later") {
    const message = tr(
      "Commande #{{p0}} : carte débitée de {{p1}} (transaction {{p2}}). Le solde sera enregistré dès que le serveur répondra : ne l'encaissez pas une seconde fois.",
      p,
    );

    if (!isTold(order.id, message)) toast(message, "error", { about: order.id, concerns: order.id });
    return;
  }

  const message = tr(
    "Commande #{{p0}} : carte débitée de {{p1}} (transaction {{p2}}), mais ce solde a changé ou a été réglé entre-temps. Remboursez {{p1}} depuis le TPE, puis encaissez ce qui reste dû.",
    p,
  );

  giveBackCard(booking, message);
}

function endBalance(collection: Collection<BalanceWork>, outcome: Outcome): void {
  if (outcome.state === "refused") toast(outcome.reason, "error");
  else if (outcome.state === "unknown") tellTrouble(collection, outcome);
  else {
    for (const booking of outcome.bookings) {
      if (isPaidUp(booking) || isNothingDue(booking)) forgetBalance(booking.order.id);

      if (booking.state !== "paid" && !isUnknown(booking)) {
        tellUnbooked(booking);
        continue;
      }

      const { order, method, details } = booking;
      notifStore.getState().settleNotif(order.id);
      if (isUnknown(booking)) doubtBalance(booking);
      else toast(tr("Solde encaisse"), "success");
      if (!collection.work?.isLate)
        openDrawerForCash({
          method,
          details,
          orderId: order.id,
          reason: `Solde especes commande ${orderNumberText(order)}`,
          context: "AdjustOrderDialog:openCashDrawer",
        });
    }
  }
}

defineCollector<BalanceWork>(COLLECTOR, { end: endBalance });

async function collectWhatIsLeft(order: Order, method: BalanceMethod, balance: number): Promise<boolean> {
  // A card that was charged earlier may have paid it already: then only the booking is missing, and a second charge
  // would take the money twice.
  const earlier = await resumeSetAside(({ payments }) =>
    payments.some((payment) => payment.balance !== undefined && payment.order.id === order.id),
  );

  if (earlier.some(isTaken)) return true;

  if (balanceOf(order) <= 0) {
    // Another window was first.
    toast(tr("Commande modifiée. Son solde n'est plus dû."), "info");
    return false;
  }

  return isTaken(await collectNow({ order, method, balance }, method === "CARD" ? balance : 0, null));
}

/** Collects what the change of a paid order costs more. True once the customer has paid it. */
export async function collectBalance(order: Order, method: BalanceMethod, balance: number): Promise<boolean> {
  const run = isBeingPaid(order.id)
    ? undefined
    : await withWindowLock(`balance_${order.id}`, () => collectWhatIsLeft(order, method, balance));

  if (run?.done) return run.result;
  toast(tr("Ce solde est déjà en cours d'encaissement sur cette caisse."), "info");
  return false;
}

/**
 * The page was closed while a balance was on its way, and the order of a plain server shows nothing of it. What a card
 * paid comes back with its charge.
 */
async function askForUnheardBalances(): Promise<void> {
  for (const doubt of doubted.read())
    if (doubt.restaurantId === signedInRestaurant() && !isTold(subjectOf(doubt))) askWhetherBooked(doubt);
  const unheard = () =>
    unansweredBalances().filter(({ orderId, paymentDetails }) => !paymentDetails && !isBeingPaid(orderId));

  if (unheard().length === 0 || (await askAdditions())) return;

  for (const { orderId, method, amount } of unheard()) {
    const order = await fetchOrder(orderId);
    // Another window may have had its answer meanwhile.
    if (unheard().some((left) => left.orderId === orderId))
      doubtBalance({ order, method: method as BalanceMethod, balance: amount });
  }
}

onConnection(askForUnheardBalances);
