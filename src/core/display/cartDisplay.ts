import { sendDisplayCart } from "./displayTransport";

const PUSH_DELAY_MS = 150;

/** The cart as the customer sees it. */
export interface ShownCart {
  items: readonly unknown[];
  /** What the cashier will ask for. */
  total: number;
  subtotal: number;
  /** What the restaurant's deals take off, by their names. */
  formulas: ReadonlyArray<{ name: string; saving: number }>;
  groupDiscount: number;
  discount: number;
  tip: number;
  deliveryFee: number;
  /** What a credit note already pays. */
  creditNote: number;
  loyaltyDiscount: number;
  loyaltyRewardName?: string;
}

let readCart: (() => ShownCart) | undefined;
let prompt: unknown = null;
let pending: ReturnType<typeof setTimeout> | undefined;

/** The register hands over how its cart is read: this module lies below it. */
export const setDisplayCartSource = (read: () => ShownCart): void => {
  readCart = read;
};

/** Sends the cart as it is now. */
export function showCartOnDisplay(): void {
  clearTimeout(pending);
  if (readCart) sendDisplayCart({ ...readCart(), prompt });
}

/** Sends the cart once a series of quick changes is over. */
export function pushCartToDisplay(): void {
  clearTimeout(pending);
  pending = setTimeout(showCartOnDisplay, PUSH_DELAY_MS);
}

/** The question that the customer's screen shows above the cart during a payment. */
export function setDisplayPrompt(next: unknown): void {
  prompt = next;
  if (readCart && readCart().items.length > 0) pushCartToDisplay();
}

/** Empties the customer's screen at once: the next customer must not see the last one's cart. */
export function clearDisplayCart(): void {
  clearTimeout(pending);
  prompt = null;
  sendDisplayCart({ items: [], total: 0 });
}

/** What the purchase did for the customer's card. An empty cart still on its way must not wipe it off. */
export function thankOnDisplay(loyaltyMessage: string): void {
  clearTimeout(pending);
  sendDisplayCart({ items: [], total: 0, loyaltyMessage });
}
