import { wait } from "@/core/lib/wait";
import { pressedAt } from "@/ui/keyboard/strayPresses";
import { untilHandRests } from "@/ui/keyboard/untilHandRests";
import { CartStore } from "../cart/CartStore";
import { servingStore } from "../cart/serving";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";

/**
 * Waits for the sale before, and says whether the next one may be paid. The dialog stands there from the press on: who
 * knows the way by heart would otherwise choose among the dishes that lie under it.
 */
export async function awaitSaleBefore(): Promise<boolean> {
  const { beingPaid } = servingStore.getState();
  checkoutStore.setState({ dialog: "next" });
  const isAsked = () => checkoutStore.getState().dialog === "next";
  while (isAsked() && checkoutStore.getState().isProcessing) await wait(50);
  await untilHandRests(performance.now(), pressedAt, () => !isAsked());
  if (!isAsked()) return false;

  closeCheckoutDialogs();
  // One that failed is still in the cart, with what was rung up since.
  return beingPaid === null || CartStore.getState().id !== beingPaid.sale.id;
}
