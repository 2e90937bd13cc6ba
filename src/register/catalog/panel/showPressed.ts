import type { PointerEvent } from "react";

/** A short tap is seen too. */
const SHOWN_MS = 150;

/**
 * Marks what a finger touches with `data-pressed`, from the moment it lands. The browser's own `:active` waits to see
 * whether the page is scrolled: after a short tap it would have everything painted just before the sale is.
 */
export function showPressed({ currentTarget: touched, timeStamp }: PointerEvent<HTMLElement>): void {
  const press = String(timeStamp);
  touched.dataset.pressed = press;
  const over = new AbortController();
  const end = ({ type }: Event) => {
    over.abort();
    const clear = () => {
      if (touched.dataset.pressed === press) delete touched.dataset.pressed;
    };
    setTimeout(clear, type === "pointercancel" ? 0 : SHOWN_MS);
  };
  window.addEventListener("pointerup", end, { signal: over.signal });
  window.addEventListener("pointercancel", end, { signal: over.signal });
}
