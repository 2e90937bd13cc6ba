import { useLayoutEffect } from "react";
import { topDialog } from "../dialogs/topDialog";
import { isTextField } from "./fields";
import { virtualKeyboardStore } from "./virtualKeyboardStore";

/** One look for all that a tap changes, when it has been drawn. */
const PAUSE_MS = 100;
/** What a person who leaves a field does last. Heard before a dialog keeps it to itself. */
const ENDS = ["click", "keyup"] as const;

/** Among buttons that everybody needs, a field that few people use gets the keyboard when it is touched. */
const isWanted = (field: Element) => field === document.activeElement || !field.closest("[data-keyboard-when-touched]");

function look() {
  const top = topDialog() ?? document;
  // A touch opens a copy of the field at the top of the screen, outside the dialog.
  const copies = document.querySelectorAll('[data-keyboard-editor="true"]');
  const hasField = [...top.querySelectorAll("input, textarea"), ...copies].some(
    (field) => isTextField(field) && (field.checkVisibility?.() ?? true) && isWanted(field),
  );

  if (hasField !== virtualKeyboardStore.getState().hasField) virtualKeyboardStore.setState({ hasField });
}

/** Keeps `hasField` in step with the screen. */
export function useFieldWatch(): void {
  useLayoutEffect(() => {
    let next: ReturnType<typeof setTimeout> | undefined;

    const lookSoon = () => {
      next ??= setTimeout(() => {
        next = undefined;
        look();
      }, PAUSE_MS);
    };

    const changes = new MutationObserver(lookSoon);

    changes.observe(document.body, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ["class", "hidden"],
    });
    const onFocus = ({ target }: FocusEvent) => isTextField(target) && lookSoon();
    document.addEventListener("focusin", onFocus);
    // Not as the field loses the focus: the finger is still on a button then, which would move away under it.
    for (const end of ENDS) document.addEventListener(end, lookSoon, true);
    look();

    return () => {
      document.removeEventListener("focusin", onFocus);
      for (const end of ENDS) document.removeEventListener(end, lookSoon, true);
      changes.disconnect();
      clearTimeout(next);
    };
  }, []);
}
