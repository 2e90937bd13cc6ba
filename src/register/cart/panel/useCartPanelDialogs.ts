import { useEffect, useState } from "react";
import { type CartPanelRequest, cartPanelRequestStore } from "../cartPanelRequestStore";
import { FREE_ITEM_EVENT } from "../cartPanelTexts";

export type CartPanelDialog = "free-item" | "discount" | "credit-note" | "customer" | "group" | "table";

/** Which dialog of the panel is open. The catalogue and the payment dialog may open one from outside. */
export function useCartPanelDialogs(mayOpen: (request: CartPanelRequest) => boolean) {
  const [dialog, setDialog] = useState<CartPanelDialog | null>(null);

  useEffect(() => {
    const openFreeItem = () => setDialog("free-item");
    window.addEventListener(FREE_ITEM_EVENT, openFreeItem);
    return () => window.removeEventListener(FREE_ITEM_EVENT, openFreeItem);
  }, []);

  useEffect(
    () =>
      cartPanelRequestStore.subscribe(({ pending, clear }) => {
        if (!pending) return;
        if (mayOpen(pending)) setDialog(pending);
        // A request that cannot be served now must not open anything later.
        clear();
      }),
    [mayOpen],
  );
  return { dialog, open: setDialog, close: () => setDialog(null) };
}
