import { useEffect } from "react";

/** Keeps the panel of an order on the screen until what it gives back is called. */
export type KeepPanel = () => () => void;

/** A colleague may end the order meanwhile: whoever is in the middle of paying or changing it must not lose that. */
export function useKeptPanel(keepPanel: KeepPanel | undefined, isBusy: boolean): void {
  useEffect(() => (isBusy ? keepPanel?.() : undefined), [keepPanel, isBusy]);
}
