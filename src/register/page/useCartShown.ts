import { useEffect, useState } from "react";
import { keepAim } from "@/ui/keyboard/aim";
import { pressedAt } from "@/ui/keyboard/strayPresses";
import { CartStore } from "../cart/CartStore";
import { servingStore } from "../cart/serving";

/**
 * A phone shows the catalogue or the cart. The next customer's order begins in the catalogue, as soon as the way to pay
 * is chosen: whoever goes on by heart would otherwise touch the dishes that are being paid.
 */
export function useCartShown() {
  const [isCartShown, setCartShown] = useState(false);
  // Its last dish was taken out: there is nothing more to see in it.
  useEffect(
    () =>
      CartStore.subscribe(({ items }, before) => {
        if (items.length === 0 && before.items.length > 0) setCartShown(false);
      }),
    [],
  );

  useEffect(() => {
    let turnedAt = 0;

    return servingStore.subscribe(({ customer, beingPaid }, before) => {
      if (customer !== before.customer) {
        turnedAt = pressedAt();
        setCartShown(false);
        return;
      }

      const hasFailed = !beingPaid && before.beingPaid?.sale.id === CartStore.getState().id;
      // Whoever has touched something since serves the next customer.
      if (!hasFailed || pressedAt() !== turnedAt) return;

      keepAim(document.body);
      setCartShown(true);
    });
  }, []);

  return { isCartShown, setCartShown };
}
