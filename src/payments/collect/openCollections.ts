/**
 * Money on its way to the books, from before the terminal or the server is asked until this till knows what came of it:
 * one list on the device, so that the next page, or another window, goes on with it. `docs/money.md` shows the way.
 */
import { knowsAdditions } from "@/core/http/additions";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { signedInRestaurant } from "@/core/session/authStore";
import { onLogout } from "@/core/session/restaurantSession";
import type { TpePaymentResult } from "../terminal/tpePayment";
import { type Collection, isAbout } from "./collection";

type Progress =
  /** The terminal was asked: the card may have paid. `isInApp`: the tablet's payment app, of which no server knows. */
  | { step: "charging"; isInApp?: boolean }
  /** The card has paid. The till books that by itself, however long the server is away. */
  | { step: "charged"; result: TpePaymentResult }
  /**
   * Money was handed over, and the server was asked to book it. Only the server can say whether the customer has paid:
   * what it does not have is taken anew.
   */
  | { step: "booking"; since: number };

export type OpenCollection = Collection & Progress;
export type OpenCharge = Extract<OpenCollection, { step: "charging" | "charged" }>;
export type OpenBooking = Extract<OpenCollection, { step: "booking" }>;

/** Far more than a till leaves open in a year; a list without end would fill the storage. */
const MAX_OPEN = 300;

const isOpenCollection = (value: unknown): value is OpenCollection =>
  isRecord(value) && typeof value.id === "string" && typeof value.step === "string" && Array.isArray(value.payments);

const isCharge = (open: OpenCollection): open is OpenCharge => open.step !== "booking";
const isBooking = (open: OpenCollection): open is OpenBooking => open.step === "booking";

/** Nobody waits at the till for its card any more: of what was booked already, nothing is printed. */
const setAside = (open: OpenCollection): OpenCollection => (isCharge(open) ? { ...open, isSetAside: true } : open);

const collections = storedRecords("caisse_open_collections", isOpenCollection, ({ id }) => id, {
  most: MAX_OPEN,
  doubted: (open) => (isBooking(open) ? { ...open, earlier: { ...open.earlier, isDoubted: true } } : setAside(open)),
});

/** Those of another restaurant wait until its staff is back on this device. */
const isOfThisRestaurant = ({ restaurantId }: Collection): boolean => restaurantId === signedInRestaurant();

export const hasOpenCollections = (): boolean => collections.read().length > 0;

/** The cards that were charged, or may have been, for something that is not booked yet. */
export const openCharges = (): OpenCharge[] => collections.read().filter(isCharge).filter(isOfThisRestaurant);
export const openBookings = (): OpenBooking[] => collections.read().filter(isBooking).filter(isOfThisRestaurant);

export const openChargeOf = (orderId: string): OpenCharge | undefined =>
  openCharges().find((charge) => isAbout(charge, orderId));

export const openChargeById = (id: string): OpenCharge | undefined =>
  collections
    .read()
    .filter(isCharge)
    .find((charge) => charge.id === id);

export const rememberOpen = (open: OpenCollection): void => void collections.put(open);
export const forgetOpen = collections.drop;

/** How far it is stays. */
export function changeOpen(id: string, changes: Partial<Collection>): void {
  const open = collections.read().find((known) => known.id === id);
  if (open) collections.put({ ...open, ...changes });
}

/** Each booking of the order becomes what this gives for it; one for which it gives nothing is forgotten. */
const changeBookingsOf = (orderId: string, update: (booking: OpenBooking) => OpenBooking | undefined): void =>
  void collections.write(
    collections.read().flatMap((open) => (isBooking(open) && isAbout(open, orderId) ? (update(open) ?? []) : open)),
  );

/** The till takes the money of this order anew, or has sold it in another way, which books it once. */
export const forgetBookingsOf = (orderId: string): void => changeBookingsOf(orderId, () => undefined);

/** Its lines are being sold anew, as part of another order. */
export const notePaidAgain = (orderId: string): void =>
  changeBookingsOf(orderId, (booking) => ({ ...booking, earlier: { ...booking.earlier, isPaidAgain: true } }));

/**
 * Its end is known only to who looks at the terminal: neither the tablet's payment app nor a plain server can be asked
 * afterwards.
 */
export const isKnownToPeopleOnly = (charge: OpenCharge): boolean =>
  charge.step === "charging" && (charge.isInApp === true || !knowsAdditions());

/** How many cards the server will still hear of. What only people know is collected as any other order. */
export const countUnbookedCharges = (): number => openCharges().filter((charge) => !isKnownToPeopleOnly(charge)).length;

// Whoever signs in next has another cart and another customer: nobody waits for these any more.
onLogout(() => {
  if (hasOpenCollections()) collections.write(collections.read().map(setAside));
});
