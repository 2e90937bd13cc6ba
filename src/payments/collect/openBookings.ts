import { whileOpen } from "@/core/connection/openWork";
import { readFailure } from "@/core/http/failures";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { withWindowLock } from "@/core/lib/windowLock";
import { fetchOrder } from "@/core/orders/orderService";
import { authStore } from "@/core/session/authStore";
import { trainingModeStore } from "@/core/training/trainingMode";
import { bookPayments } from "./bookPayments";
import {
  type Booking,
  type Collection,
  collectorOf,
  type LeftBehind,
  type OrderPayment,
  type Outcome,
} from "./collection";

/** Money taken without the till's terminal, of which this till does not know yet whether the server has booked it. */
interface OpenBooking extends Collection, LeftBehind {
  since: number;
}

const MAX_OPEN = 100;
/** The request of a page that was closed may still be on its way for as long. */
const ON_ITS_WAY_MS = 60_000;

const isOpenBooking = (value: unknown): value is OpenBooking =>
  isRecord(value) && typeof value.id === "string" && typeof value.since === "number" && Array.isArray(value.payments);

const open = storedRecords("caisse_open_bookings", isOpenBooking, ({ id }) => id, {
  most: MAX_OPEN,
  doubted: (booking) => ({ ...booking, isDoubted: true }),
});

const isAbout = (booking: Collection, orderIds: readonly string[]): boolean =>
  booking.payments.some(({ order }) => orderIds.includes(order.id));

/** The ids of those that this page is booking at this moment. */
const underWay = new Set<string>();

const lockOf = (id: string): string => `booking_${id}`;

/** What earlier pages left open of this restaurant, as far as the code that ends it is loaded. */
export const leftBookings = (): OpenBooking[] =>
  open
    .read()
    .filter(
      (booking) =>
        booking.restaurantId === authStore.getState().user?.restaurantId &&
        !underWay.has(booking.id) &&
        collectorOf(booking) !== undefined,
    );

export const hasOpenBookings = (): boolean => open.read().length > 0;

/**
 * The till has sold this order in another way, which books it once: what an earlier page began has nothing to end any
 * more.
 */
export const forgetBookingsOf = (orderId: string): void =>
  void open.write(open.read().filter((booking) => !isAbout(booking, [orderId])));

/** Its lines are being sold anew, as part of another order. */
export const notePaidAgain = (orderId: string): void =>
  void open.write(
    open.read().map((booking) => (isAbout(booking, [orderId]) ? { ...booking, isPaidAgain: true } : booking)),
  );

const isSilent = (booking: Booking): boolean => booking.state === "unconfirmed" && booking.answer === "later";

/**
 * Books payments, and writes them down for as long as that takes: should the page be closed before it has the answer,
 * the next one asks what became of them, and ends them.
 */
export async function bookNoted(collection: Collection, attempts?: number): Promise<Outcome> {
  const { id, payments } = collection;
  const book = async (): Promise<Outcome & { state: "booked" }> => ({
    state: "booked",
    bookings: await bookPayments(payments, attempts),
  });

  // A change's balance is asked for by its own dialog, and a table keeps its own notes.
  if (!collectorOf(collection) || payments.some(({ balance }) => balance !== undefined)) return book();
  const orderIds = payments.map(({ order }) => order.id);
  open.write([...open.read().filter((booking) => !isAbout(booking, orderIds)), { ...collection, since: Date.now() }]);
  underWay.add(id);
  let release = (): void => undefined;
  const isOver = new Promise<void>((resolve) => {
    release = resolve;
  });

  // Another window must not end it too. The customer does not wait for the lock.
  void withWindowLock(lockOf(id), () => isOver);

  try {
    const outcome = await book();
    if (!outcome.bookings.some(isSilent)) open.drop(id);
    return outcome;
  } finally {
    underWay.delete(id);
    release();
  }
}

/** "open": nobody can say yet. */
export type EarlierPayment = "ended" | "unpaid" | "open";

async function paidOf({ payments }: OpenBooking): Promise<OrderPayment[]> {
  const orders = await Promise.all(payments.map(({ order }) => fetchOrder(order.id)));
  return payments.filter((_payment, index) => orders[index]?.paymentStatus === "SUCCEEDED");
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
    if (Date.now() - booking.since > ON_ITS_WAY_MS) open.drop(id);
    return "unpaid";
  }

  // Asked for in the same words, the server answers as it would have answered the page that was closed.
  const bookings = await bookPayments(paid, 1);
  if (bookings.some(isSilent)) return "open";
  open.drop(id);
  const { isDoubted, isPaidAgain, ...collection } = booking;
  const earlier = { isDoubted, isPaidAgain };
  await collectorOf(booking)?.end({ ...collection, earlier }, { state: "booked", bookings });
  return "ended";
}

const asked = new Map<string, Promise<EarlierPayment>>();

async function askOnce(id: string): Promise<EarlierPayment> {
  const run = await withWindowLock(lockOf(id), () => endIfBooked(id));
  return run.done ? run.result : "open";
}

/**
 * Finds out whether money that an earlier page was taking was booked, and ends it if so. What was not booked stays as
 * it is: nobody knows whether the customer has paid, and the person at the till takes the payment again.
 */
export function resumeBooking(id: string): Promise<EarlierPayment> {
  const answer = asked.get(id) ?? askOnce(id).finally(() => asked.delete(id));
  asked.set(id, answer);
  return answer;
}

export async function resumeBookings(): Promise<void> {
  // In training it is only put off.
  if (!trainingModeStore.getState().isTraining) for (const { id } of leftBookings()) await resumeBooking(id);
}

whileOpen(() => leftBookings().length > 0, resumeBookings);
