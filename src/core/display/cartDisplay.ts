import { sendDisplayCart } from "./displayTransport";

const PUSH_DELAY_MS = 150;

/** What the customer sees beside the lines of the cart. */
export interface DisplayCartTotals {
  total: number;
  subtotal: number;
  /** What the restaurant's deals take off, by their names. */
  formulas: ReadonlyArray<{ name: string; saving: number }>;
  groupDiscount: number;
  discount: number;
  tip: number;
  loyaltyDiscount: number;
  loyaltyRewardName?: string;
}

let readTotals: (() => DisplayCartTotals & { items: readonly unknown[] }) | undefined;
let prompt: unknown = null;
let pending: ReturnType<typeof setTimeout> | undefined;

/** The cart hands over how its state is read: this module lies below it. */
export const setDisplayCartSource = (read: NonNullable<typeof readTotals>): void => {
  readTotals = read;
};

export const cancelCartPush = (): void => clearTimeout(pending);

/** Sends the cart once a series of quick changes is over, with the totals of that moment. */
export function pushCartToDisplay(items: readonly unknown[]): void {
  cancelCartPush();
  pending = setTimeout(() => {
    if (!readTotals) return;
    const { items: _current, ...totals } = readTotals();
    sendDisplayCart({ items, ...totals, prompt });
  }, PUSH_DELAY_MS);
}

/** The question that the customer's screen shows above the cart during a payment. */
export function setDisplayPrompt(next: unknown): void {
  prompt = next;
  const items = readTotals?.().items ?? [];
  if (items.length > 0) pushCartToDisplay(items);
}

/** Empties the customer's screen at once: the next customer must not see the last one's cart. */
export function clearDisplayCart(): void {
  cancelCartPush();
  prompt = null;
  sendDisplayCart({ items: [], total: 0 });
}
