import { useEffect, useMemo, useState } from "react";
import type { CartLine } from "@/pricing/cartLine";
import type { FormulaApplication } from "@/pricing/formulaEngine";

/** So long after the last unit nobody is counting any more, and no finger is on its way to the next line. */
const COUNTED_MS = 3000;

/** Nothing has come, and nothing has moved. The last line leaves no gap: the cart is the next customer's. */
function isCounted(items: readonly CartLine[], before: readonly CartLine[]): boolean {
  const ids = new Set(items.map(({ cartId }) => cartId));
  const left = before.filter(({ cartId }) => ids.has(cartId));

  return (
    items.length > 0 && items.length === left.length && items.every(({ cartId }, at) => cartId === left[at]?.cartId)
  );
}

/**
 * The cart by which its lines are arranged. While units are counted up or down it stays as it was: a deal that is
 * complete meanwhile would move the line into its frame, and the button away from the finger. Where a line was taken
 * out, the next one would come under the finger, and the one after it where the next one was.
 */
export function useSteadyLines(items: readonly CartLine[], applications: readonly FormulaApplication[]) {
  const cart = useMemo(() => ({ items, applications }), [items, applications]);
  const [steady, setSteady] = useState(cart);

  useEffect(() => {
    const timer = setTimeout(() => setSteady(cart), COUNTED_MS);
    return () => clearTimeout(timer);
  }, [cart]);

  if (isCounted(items, steady.items)) return steady;
  setSteady(cart);
  return cart;
}
