import { isAmountField } from "./fields";

/**
 * Whoever enters a field for an amount types a new one: hung onto the one that stood there, "9,20" on "8.50" would be
 * 8 509,20. A second press into the field puts the caret where it is pressed, to correct a digit.
 */
export function replaceAmounts(): () => void {
  let paused: EventTarget | null = null;

  const onFocusIn = ({ target }: FocusEvent) => {
    if (isAmountField(target) && target !== paused) target.select();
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
