import { useMemo } from "react";
import { useStore } from "zustand";
import { catalogStore } from "../catalog/catalogStore";
import { type Shortages, shortagesOf } from "../catalog/shortages";
import { checkoutStore } from "../checkout/checkoutStore";
import { editingOrderStore } from "../editing/editingOrderStore";
import { CartStore } from "./CartStore";

const NONE: Shortages = new Map();

/** What has sold out at another till while it is in the cart. */
export function useShortages(): Shortages {
  const items = useStore(CartStore, (state) => state.items);
  const menu = useStore(catalogStore, (state) => state.menuItemById);
  const ordered = useStore(editingOrderStore, (state) => state.editingOrder?.items);
  // Its own order takes the last ones out of the stock before it leaves the cart.
  const isProcessing = useStore(checkoutStore, (state) => state.isProcessing);

  return useMemo(
    () => (isProcessing ? NONE : shortagesOf(items, ordered ?? [], menu)),
    [isProcessing, items, ordered, menu],
  );
}
