import type { PointerEvent } from "react";

const SHOWN_MS = 250;

const clear = (touched: HTMLElement) => delete touched.dataset.pressed;

/**
 * Marks what a finger touches with `data-pressed` as soon as it lands. The browser's own `:active` waits to see whether
 * the page is scrolled: after a short tap it would have everything painted just before the sale is. For the same reason
 * nothing is done when the finger lifts.
 */
export function showPressed({ currentTarget: touched }: PointerEvent<HTMLElement>): void {
  touched.dataset.pressed = "";
  setTimeout(clear, SHOWN_MS, touched);
}

/** The page is scrolled: nothing was chosen. */
export const hidePressed = ({ currentTarget }: PointerEvent<HTMLElement>): void => void clear(currentTarget);
