import { useEffect, useMemo, useState } from "react";
import type { CartLine } from "@/pricing/cartLine";
import type { FormulaApplication } from "@/pricing/formulaEngine";

/** So long after the last unit nobody is counting any more. */
const COUNTED_MS = 1200;

/**
 * The cart by which its lines are arranged. While units are counted up or down it stays as it was: a deal that is
 * complete meanwhile would move the line into its frame, and the button away from the finger.
 */
export function useSteadyLines(items: readonly CartLine[], applications: readonly FormulaApplication[]) {
  const cart = useMemo(() => ({ items, applications }), [items, applications]);
  const [steady, setSteady] = useState(cart);
  const isCounting =
    items.length === steady.items.length && items.every(({ cartId }, index) => cartId === steady.items[index]?.cartId);

  useEffect(() => {
    const timer = setTimeout(() => setSteady(cart), COUNTED_MS);
    return () => clearTimeout(timer);
  }, [cart]);

  if (isCounting) return steady;
  setSteady(cart);
  return cart;
}
