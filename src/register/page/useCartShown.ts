import { useEffect, useState } from "react";
import { keepAim, pressedAt } from "@/ui/keyboard/strayPresses";
import { CartStore, cartTurnStore } from "../cart/CartStore";
import { checkoutStore } from "../checkout/checkoutStore";

const isPaying = ({ isProcessing, isSavingEdit }: { isProcessing: boolean; isSavingEdit: boolean }): boolean =>
  isProcessing && !isSavingEdit;

/**
 * A phone shows the catalogue or the cart. The next customer's order begins in the catalogue, as soon as the way to pay
 * is chosen: whoever goes on by heart would otherwise touch the dishes that are being paid.
 */
export function useCartShown() {
  const [isCartShown, setCartShown] = useState(false);

  useEffect(() => cartTurnStore.subscribe(() => CartStore.getState().items.length === 0 && setCartShown(false)), []);
  useEffect(() => {
    let chosenAt = 0;

    return checkoutStore.subscribe((now, before) => {
      if (isPaying(now) === isPaying(before)) return;

      if (isPaying(now)) {
        chosenAt = pressedAt();
        setCartShown(false);
        // What came to nothing is still in the cart. Whoever has touched something since serves the next customer.
      } else if (CartStore.getState().items.length > 0 && pressedAt() === chosenAt) {
        keepAim(document.body);
        setCartShown(true);
      }
    });
  }, []);

  return { isCartShown, setCartShown };
}
