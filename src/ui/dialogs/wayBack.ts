import { shownElements } from "./topDialog";

/** What floats over the page and hears Escape: dialogs, menus and lists, the copy of a field. */
const FLOATING = '[data-dialog-layer], [data-keyboard-editor], [aria-haspopup][aria-expanded="true"]';

/** For a device without that key. It reaches what floats over the page, and none of the page's own keys. */
export const pressEscape = (): void =>
  void document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", cancelable: true }));

/**
 * What "Back" of a phone does before it leaves the page; undefined when nothing is open. To all that floats over the
 * page it is Escape. Else it presses the last button there that leads one step back, marked with `data-back`.
 */
export function wayBack(): (() => void) | undefined {
  // What is asked before a page may be used, such as the owner's code, is left with it.
  const gates = document.documentElement.hasAttribute("data-has-gate") ? 1 : 0;
  if (shownElements(FLOATING).length > gates) return pressEscape;
  const button = shownElements("[data-back]").at(-1);
  return button && (() => button.click());
}
