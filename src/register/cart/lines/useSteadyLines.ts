import { type RefObject, useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import type { CartLine } from "@/pricing/cartLine";
import type { FormulaApplication } from "@/pricing/formulaEngine";
import { closeUp, closeUpAtRest } from "@/ui/page/closeUp";
import { CartStore } from "../CartStore";

export interface SteadyLines {
  /** The lines by which the cart is arranged, each with the id of the one that stands in its place by now. */
  places: ReadonlyMap<CartLine, string>;
  applications: readonly FormulaApplication[];
  /** The name of the cart that was arranged so. */
  cartName: string;
}

/**
 * The same places for the cart as it is now: a new line comes where another one was taken out, and the next ones below
 * all others. Null when there is no place to keep. The last line leaves none: the cart is the next customer's.
 */
function keepPlaces(steady: SteadyLines, items: readonly CartLine[]): SteadyLines | null {
  const ids = new Set(items.map(({ cartId }) => cartId));
  const shown = [...steady.places.values()];
  const left = new Set(shown.filter((id) => ids.has(id)));
  if (left.size === 0) return null;

  const added = items.filter(({ cartId }) => !left.has(cartId));
  if (added.length === 0) return steady;
  if (shown.every((id, at) => id === items[at]?.cartId)) return null;

  const places = new Map(steady.places);
  for (const [line, id] of places) if (!left.has(id)) places.set(line, added.shift()?.cartId ?? id);
  for (const line of added) places.set(line, line.cartId);
  return { ...steady, places };
}

/**
 * The arrangement of the cart. While units are counted up or down it stays as it was: a deal that is complete meanwhile
 * would move the line into its frame, and the button away from the finger. Where a line was taken out, the next one
 * would come under the finger, and the one after it where the next one was.
 *
 * `useGaps` does that for other lists. It keeps the places alone: the frames of the deals would move all the same.
 */
export function useSteadyLines(
  items: readonly CartLine[],
  applications: readonly FormulaApplication[],
  lines: RefObject<HTMLElement | null>,
): SteadyLines {
  const cartName = useStore(CartStore, ({ id }) => id);
  const cart = useMemo(
    () => ({ places: new Map(items.map((item) => [item, item.cartId])), applications, cartName }),
    [items, applications, cartName],
  );
  const [steady, setSteady] = useState<SteadyLines>(cart);

  useEffect(() => {
    if (steady === cart) return undefined;

    const settle = () => setSteady(cart);
    // The sale before has ended while this one was rung up: its lines would leave gaps until nobody adds a dish.
    if (steady.cartName !== cartName) closeUp(lines.current, settle);
    return closeUpAtRest(lines.current, settle);
  }, [cart, cartName, steady, lines]);

  const now = keepPlaces(steady, items) ?? cart;
  if (now !== steady) setSteady(now);
  return now;
}
