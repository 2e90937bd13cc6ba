import { useLayoutEffect } from "react";
import { topDialog } from "../dialogs/topDialog";
import { findEach } from "../page/findEach";
import { isTextField } from "./fields";
import { virtualKeyboardStore } from "./virtualKeyboardStore";

/** One look for all that a tap changes, when it has been drawn. */
const PAUSE_MS = 100;
/** Heard at the window: a field that opens its copy, and a dialog, keep them to themselves. */
const PRESSES = ["pointerdown", "pointerup", "pointercancel", "click", "keyup"] as const;

/** Among buttons that everybody needs, a field that few people use gets the keyboard when it is touched. */
const isWanted = (field: Element) => field === document.activeElement || !field.closest("[data-keyboard-when-touched]");

function look() {
  const top = topDialog() ?? document;
  const fields = [
    ...findEach(top, "input", "textarea"),
    // A touch opens a copy of the field at the top of the screen, outside the dialog.
    ...findEach(document, '[data-keyboard-editor="true"]'),
  ];
  const hasField = fields.some((field) => isTextField(field) && field.checkVisibility() && isWanted(field));

  if (hasField !== virtualKeyboardStore.getState().hasField) virtualKeyboardStore.setState({ hasField });
}

/** Keeps `hasField` in step with the screen. */
export function useFieldWatch(): void {
  useLayoutEffect(() => {
    let next: ReturnType<typeof setTimeout> | undefined;
    let isPressed = false;

    const lookSoon = () => {
      next ??= setTimeout(() => {
        next = undefined;
        // Under the finger nothing moves: as it leaves the screen, there is another look.
        if (!isPressed) look();
      }, PAUSE_MS);
    };

    const changes = new MutationObserver(lookSoon);

    changes.observe(document.body, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ["class", "hidden"],
    });

    const onPress = ({ type }: Event) => {
      isPressed = type === "pointerdown";
      if (!isPressed) lookSoon();
    };

    const onFocus = ({ target }: FocusEvent) => isTextField(target) && lookSoon();
    document.addEventListener("focusin", onFocus);
    for (const press of PRESSES) window.addEventListener(press, onPress, true);
    look();

    return () => {
      document.removeEventListener("focusin", onFocus);
      for (const press of PRESSES) window.removeEventListener(press, onPress, true);
      changes.disconnect();
      clearTimeout(next);
    };
  }, []);
}
