import { round2 } from "@/core/lib/money";
import { wait } from "@/core/lib/wait";
import { pressedAt } from "@/ui/keyboard/strayPresses";
import { untilHandRests } from "@/ui/keyboard/untilHandRests";
import { CartStore, cartTurnStore } from "../cart/CartStore";
import { currentAmounts } from "./checkoutAmounts";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";

let begun = { items: CartStore.getState().items, kitchenNote: "", due: 0, turn: 0 };
checkoutStore.subscribe(({ isProcessing }, previous) => {
  if (!isProcessing || previous.isProcessing) return;
  const { items, kitchenNote } = CartStore.getState();
  begun = { items, kitchenNote, due: currentAmounts().restToPay, turn: cartTurnStore.getState().turn };
});

/** More was rung up since the payment under way began: the next customer wants to pay. */
export const isNextRungUp = (): boolean => CartStore.getState().items !== begun.items;

/** The sale under way, once the next customer orders: its dishes, its note and its sum are not theirs. */
export const saleBefore = (): Readonly<typeof begun> | undefined =>
  checkoutStore.getState().isProcessing && isNextRungUp() && cartTurnStore.getState().turn === begun.turn
    ? begun
    : undefined;

/** What is left to pay for the next customer's dishes alone. */
export const dueAfter = (before: { due: number } | undefined, restToPay: number): number =>
  before ? Math.max(0, round2(restToPay - before.due)) : restToPay;

/**
 * Waits for the sale before, and says whether the next one may be paid. The dialog stands there from the press on: who
 * knows the way by heart would otherwise choose among the dishes that lie under it.
 */
export async function awaitSaleBefore(): Promise<boolean> {
  checkoutStore.setState({ dialog: "next" });
  const isAsked = () => checkoutStore.getState().dialog === "next";
  while (isAsked() && checkoutStore.getState().isProcessing) await wait(50);
  await untilHandRests(performance.now(), pressedAt, () => !isAsked());
  if (!isAsked()) return false;

  closeCheckoutDialogs();
  // One that failed is still in the cart, with what was rung up since.
  return cartTurnStore.getState().turn !== begun.turn;
}
