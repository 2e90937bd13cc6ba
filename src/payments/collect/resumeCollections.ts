import { whileOpen } from "@/core/connection/openWork";
import { readFailure } from "@/core/http/failures";
import { withoutOtherWindows, withWindowLock } from "@/core/lib/windowLock";
import { isPaid } from "@/core/orders/orderActs";
import { fetchOrder } from "@/core/orders/service/orderService";
import { trainingModeStore } from "@/core/training/trainingMode";
import { bookPayments } from "./bookPayments";
import { awaitCharge, findCharge } from "./card/chargeCard";
import { type Collection, collectorOf, isSilent, type OrderPayment, type Outcome } from "./collection";
import {
  changeOpen,
  countUnbookedCharges,
  forgetOpen,
  type OpenBooking,
  type OpenCharge,
  type OpenCollection,
  openBookings,
  openCharges,
} from "./openCollections";
import { end, settle } from "./settle";
import { isUnderWay, lockOf } from "./taking";

/**
 * Whether no code on this page is taking it. Without the code that asked for it nobody could print or tell: it waits
 * until that is loaded.
 */
const isLeft = (open: OpenCollection): boolean => !isUnderWay(open.id) && collectorOf(open) !== undefined;

const leftCharges = (): OpenCharge[] => openCharges().filter(isLeft);
const leftCharge = (id: string): OpenCharge | undefined => leftCharges().find((charge) => charge.id === id);

/**
 * Whoever asks about the same collection meanwhile gets the same answer: the lock keeps out other windows alone, and an
 * order that ends twice prints two receipts.
 */
function askedOnce<T>(ask: (id: string) => Promise<T>): (id: string) => Promise<T> {
  const asked = new Map<string, Promise<T>>();

  return (id) => {
    const answer = asked.get(id) ?? ask(id).finally(() => asked.delete(id));
    asked.set(id, answer);
    return answer;
  };
}

const endSetAside = askedOnce(async (id): Promise<Outcome | undefined> => {
  const run = await withWindowLock(lockOf(id), async () => {
    const charge = leftCharge(id);
    const result = charge && (await findCharge(charge));
    return result ? settle(charge, result) : undefined;
  });

  return run.done ? run.result : undefined;
});

/** Asks once what became of the cards for which nobody waits, and books what they paid. */
export async function resumeSetAside(wanted: (collection: Collection) => boolean = () => true): Promise<Outcome[]> {
  const outcomes: Outcome[] = [];
  const isSetAside = (charge: OpenCharge) => charge.isSetAside === true || !collectorOf(charge)?.isWaitedFor;

  for (const { id } of leftCharges().filter((charge) => isSetAside(charge) && wanted(charge))) {
    const outcome = await endSetAside(id);
    if (outcome) outcomes.push(outcome);
  }

  return outcomes;
}

/** Its customer stands at no till of this device any more: it is ended by the way, unless a window is still at it. */
export const setAsideLeft = ({ id }: Collection): Promise<unknown> =>
  withWindowLock(lockOf(id), async () => changeOpen(id, { isSetAside: true }));

/**
 * Goes on with a card of an earlier page for which somebody still waits at the till, unless another window has ended it
 * meanwhile.
 */
export const resumeWaiting = ({ id }: Collection, isWaitedFor: (collection: Collection) => boolean): Promise<void> =>
  withoutOtherWindows(lockOf(id), async () => {
    const left = leftCharge(id);
    if (!left || !isWaitedFor(left)) return;
    const { isSetAside: _isSetAside, ...charge } = left;
    await settle(charge, await awaitCharge(charge));
  });

/** The request of a page that was closed may still be on its way for as long. */
const ON_ITS_WAY_MS = 60_000;

/** Money handed over to earlier pages, of which the till does not know whether it is booked. */
export const leftBookings = (): OpenBooking[] => openBookings().filter(isLeft);

/** "open": nobody can say yet. */
export type EarlierPayment = "ended" | "unpaid" | "open";

async function paidOf({ payments }: OpenBooking): Promise<OrderPayment[]> {
  const arePaid = await Promise.all(payments.map(async ({ order }) => isPaid(await fetchOrder(order.id))));
  return payments.filter((_payment, index) => arePaid[index]);
}

async function endIfBooked(id: string): Promise<EarlierPayment> {
  const booking = leftBookings().find((left) => left.id === id);
  if (!booking) return "ended";

  let paid: OrderPayment[];

  try {
    paid = await paidOf(booking);
  } catch (error) {
    if (readFailure(error).status !== 404) return "open";
    paid = [];
  }

  if (paid.length === 0) {
    if (Date.now() - booking.since > ON_ITS_WAY_MS) forgetOpen(id);
    return "unpaid";
  }

  // Asked for in the same words, the server answers as it would have answered the page that was closed.
  const bookings = await bookPayments(paid, 1);
  if (bookings.some(isSilent)) return "open";

  forgetOpen(id);
  await end({ ...booking, earlier: { ...booking.earlier } }, { state: "booked", bookings });
  return "ended";
}

/**
 * Finds out whether money that an earlier page was taking was booked, and ends it if so. What was not booked stays as
 * it is: nobody knows whether the customer has paid, and the person at the till takes the payment again.
 */
export const resumeBooking = askedOnce(async (id): Promise<EarlierPayment> => {
  const run = await withWindowLock(lockOf(id), () => endIfBooked(id));
  return run.done ? run.result : "open";
});

export async function resumeBookings(): Promise<void> {
  // In training it is only put off.
  if (!trainingModeStore.getState().isTraining) for (const { id } of leftBookings()) await resumeBooking(id);
}

// The kitchen hears of such an order only once it is paid.
whileOpen(
  () => countUnbookedCharges() > 0,
  () => resumeSetAside(),
);
whileOpen(() => leftBookings().length > 0, resumeBookings);
