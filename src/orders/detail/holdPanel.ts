import { useEffect } from "react";

/** Keeps the panel of an order on the screen until what it gives back is called. */
export type HoldPanel = () => () => void;

/** A colleague may end the order meanwhile: whoever is in the middle of paying or changing it must not lose that. */
export function useHold(hold: HoldPanel | undefined, isBusy: boolean): void {
  useEffect(() => (isBusy ? hold?.() : undefined), [hold, isBusy]);
}
