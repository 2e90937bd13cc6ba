import { useLayoutEffect } from "react";
import { topDialog } from "../dialogs/topDialog";
import { isTextField } from "./fields";
import { virtualKeyboardStore } from "./virtualKeyboardStore";

/** One look for all that a tap changes, when it has been drawn. */
const PAUSE_MS = 100;

function look() {
  const top = topDialog() ?? document;
  const hasField = [...top.querySelectorAll("input, textarea")].some(
    (field) => isTextField(field) && (field.checkVisibility?.() ?? true),
  );

  if (hasField !== virtualKeyboardStore.getState().hasField) virtualKeyboardStore.setState({ hasField });
}

/** Keeps `hasField` in step with the screen. */
export function useFieldWatch(): void {
  useLayoutEffect(() => {
    let next: ReturnType<typeof setTimeout> | undefined;
    const changes = new MutationObserver(() => {
      next ??= setTimeout(() => {
        next = undefined;
        look();
      }, PAUSE_MS);
    });

    changes.observe(document.body, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ["class", "hidden"],
    });
    look();

    return () => {
      changes.disconnect();
      clearTimeout(next);
    };
  }, []);
}
