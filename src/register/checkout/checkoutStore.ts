import { createStore } from "zustand/vanilla";
import { onLogout } from "@/core/session/restaurantSession";
import { onCartTaken } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { endPromisedPrices, promisedPricesStore, promisePrices } from "../cart/promisedPrices";
import { beginPayment, endPayment } from "../cart/serving";
import { wholeSale } from "../cart/wholeSale";
import { partCustomers } from "../editing/parkedSales";

/**
 * The dialogs of a payment. One is open at a time; the prompt for paying later stands over the first. In "next" a sale
 * waits for the payment of the one before.
 */
export type CheckoutDialog = "next" | "payment" | "cash-calculator" | "split-payment" | "meal-voucher";

interface CheckoutState {
  /** From the choice of a payment to the toast that ends it, on whatever page the cashier is meanwhile. */
  isProcessing: boolean;
  isSavingEdit: boolean;
  dialog: CheckoutDialog | null;
  isPayLaterOpen: boolean;
  /** The cart line that the split payment opens on. */
  splitFromId: string | null;
}

const CLOSED = { dialog: null, isPayLaterOpen: false, splitFromId: null } as const;

/**
 * The payment under way. It outlives the register page: who comes back to the register finds the cart still being
 * paid, and cannot pay it twice.
 */
export const checkoutStore = createStore<CheckoutState>()(() => ({
  isProcessing: false,
  isSavingEdit: false,
  ...CLOSED,
}));

checkoutStore.subscribe(({ isProcessing }, previous) => {
  if (isProcessing === previous.isProcessing) return;

  if (isProcessing) {
    // After a reload no dialog has told them.
    promisePrices();
    return beginPayment(wholeSale());
  }

  partCustomers();
  endPayment();
});

/** Closes whatever payment dialog is open. What is being charged goes on. */
export const closeCheckoutDialogs = (): void => checkoutStore.setState(CLOSED);

/**
 * A dialog closes a moment before the next one opens or the payment begins. Only when nothing has followed by then has
 * the cashier given up; but with a part of the guests paid, they only look at another page, and the others pay what
 * they were told.
 */
const releaseWhenIdle = () => {
  const { dialog, isPayLaterOpen, isProcessing } = checkoutStore.getState();
  if (
    !dialog &&
    !isPayLaterOpen &&
    !isProcessing &&
    !CartStore.getState().split &&
    promisedPricesStore.getState().promised
  )
    endPromisedPrices();
};

checkoutStore.subscribe(() => queueMicrotask(releaseWhenIdle));
CartStore.subscribe(({ split }, previous) => {
  if (previous.split && !split) queueMicrotask(releaseWhenIdle);
});

onLogout(closeCheckoutDialogs);
// Another window goes on with the cart, and with the payment: here nothing is left to pay.
onCartTaken(closeCheckoutDialogs);
