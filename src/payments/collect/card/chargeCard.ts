import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { onLogout } from "@/core/session/restaurantSession";
import { tr } from "@/i18n";
import { sumOf } from "../../split/splitPayment";
import { refusedPayment, type TpePaymentResult } from "../../terminal/tpePayment";
import { type Collection, numbersOf } from "../collection";
import { besideCard } from "../inHand/besideCard";
import { isKnownToPeopleOnly, openChargeById } from "../openCollections";
import { isKnown, lookUpCharge, payWithTpe } from "./payWithTpe";

const LOOKUP_INTERVAL_MS = 3000;

/** A card payment of which nobody knows yet whether it went through. */
export interface UnknownCharge {
  /** The number that people know the order by. */
  orderNumber: string;
  amount: number;
  /** What other guests have paid of it. */
  received: number;
  isChecking: boolean;
  /** Nobody can be asked: the person looks at the terminal, and says what it shows. */
  isUpToPerson: boolean;
}

/** What `UnknownChargeDialog` shows, while somebody waits at the till for the answer. */
export const unknownChargeStore = createStore<{ charge: UnknownCharge | null }>()(() => ({ charge: null }));

let isSetAside = false;
let isDenied = false;
let wake: (() => void) | undefined;

/** Asks at once what became of the charge that nobody knows the end of. */
export const checkUnknownCharge = (): void => wake?.();

/** Leaves the order awaiting its payment. The charge stays on record, and is looked up before any new one. */
export function setAsideUnknownCharge(): void {
  isSetAside = true;
  wake?.();
}

/** The person has seen on the terminal that the card was not charged: it may be tried again. */
export function denyUnknownCharge(): void {
  isDenied = true;
  wake?.();
}

// Whoever signs in next has no customer who waits for this answer.
onLogout(setAsideUnknownCharge);

const pause = (): Promise<void> =>
  new Promise((resolve) => {
    const timer = setTimeout(resolve, LOOKUP_INTERVAL_MS);

    wake = () => {
      clearTimeout(timer);
      resolve();
    };
  });

/** Asks once. Nothing as long as nobody knows. */
export async function findCharge({ id }: Collection): Promise<TpePaymentResult | null> {
  const charge = openChargeById(id);
  return charge ? lookUpCharge(charge) : null;
}

/**
 * Says that the result is unknown and asks until it is known, or until the cashier says it or sets the order aside
 * (nothing).
 */
export async function awaitCharge(collection: Collection): Promise<TpePaymentResult | null> {
  const show = (isChecking: boolean) => {
    const open = openChargeById(collection.id);
    unknownChargeStore.setState({
      charge: {
        orderNumber: numbersOf(collection),
        amount: collection.cardAmount,
        received: sumOf(collection.payments.flatMap(({ details }) => besideCard(details?.payments))),
        isChecking,
        isUpToPerson: open !== undefined && isKnownToPeopleOnly(open),
      },
    });
  };

  isSetAside = false;
  isDenied = false;

  try {
    for (;;) {
      show(true);
      const result = await findCharge(collection);
      if (result || isSetAside) return result;

      show(false);
      await pause();
      if (isSetAside) return null;
      if (isDenied) return refusedPayment(tr("La carte n'a pas été débitée"));
    }
  } finally {
    wake = undefined;
    unknownChargeStore.setState({ charge: null });
  }
}

/** Charges the card part of a collection, once. Nothing when the cashier set it aside before the result was known. */
export async function chargeCard(collection: Collection): Promise<TpePaymentResult | null> {
  try {
    const result = await payWithTpe(collection);
    if (isKnown(result)) return result;
  } catch (error) {
    reportError("ManualOrderPage:cardPayment", error);
    if (!openChargeById(collection.id)) return refusedPayment(apiErrorMessage(error, tr("Paiement refuse")));
  }

  return awaitCharge(collection);
}
