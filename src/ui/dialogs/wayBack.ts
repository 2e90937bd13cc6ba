import { shownElements } from "./topDialog";

/**
 * For a device without that key. It reaches what lies over the page, which loses nothing by it, and none of the page's
 * own keys.
 */
export const pressEscape = (): void =>
  void document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", cancelable: true }));

/**
 * What "Back" of a phone does before it leaves the page; undefined when nothing is open. To a dialog it is Escape. Else
 * the last thing on the page counts that is marked with `data-back`: a button closes what is open, and anything else,
 * such as a payment under way, has to end first.
 */
export function wayBack(): (() => void) | undefined {
  const [first, second] = shownElements("[data-dialog-layer]");
  // What is asked before a page may be used, such as the owner's code, is left with it.
  if (document.documentElement.hasAttribute("data-has-gate") ? second : first) return pressEscape;
  const last = shownElements("[data-back]").at(-1);
  return last && (() => last instanceof HTMLButtonElement && last.click());
}
