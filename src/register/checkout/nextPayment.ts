import { wait } from "@/core/lib/wait";
import { pressedAt } from "@/ui/keyboard/strayPresses";
import { untilHandRests } from "@/ui/keyboard/untilHandRests";
import { CartStore, cartTurnStore } from "../cart/CartStore";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";

let begun = { items: CartStore.getState().items, kitchenNote: "", turn: 0 };
checkoutStore.subscribe(({ isProcessing }, previous) => {
  if (!isProcessing || previous.isProcessing) return;
  const { items, kitchenNote } = CartStore.getState();
  begun = { items, kitchenNote, turn: cartTurnStore.getState().turn };
});

/** More was rung up since the payment under way began: the next customer wants to pay. */
export const isNextRungUp = (): boolean => CartStore.getState().items !== begun.items;

/** The note of the sale under way, once the next customer orders: theirs is another. */
export const noteBefore = (): string =>
  checkoutStore.getState().isProcessing && isNextRungUp() && cartTurnStore.getState().turn === begun.turn
    ? begun.kitchenNote
    : "";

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
