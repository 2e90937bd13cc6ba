import { isTypedOver } from "./fields";

/**
 * Selects the amount or the suggestion of the field that somebody enters. A second press into it puts the caret where
 * it is pressed, to correct a digit.
 */
export function replaceTypedOver(): () => void {
  let paused: EventTarget | null = null;

  const onFocusIn = ({ target }: FocusEvent) => {
    if (isTypedOver(target) && target !== paused) target.select();
    paused = null;
  };

  // Another window came before the till: whoever comes back types on where they were.
  const onFocusOut = ({ target }: FocusEvent) => {
    paused = target === document.activeElement ? target : null;
  };

  const ending = new AbortController();
  const first = { capture: true, signal: ending.signal };
  window.addEventListener("focusin", onFocusIn, first);
  window.addEventListener("focusout", onFocusOut, first);
  return () => ending.abort();
}
