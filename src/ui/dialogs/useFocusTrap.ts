import { type RefCallback, useCallback } from "react";

const FOCUSABLE = [
  "button:not([disabled])",
  "a[href]",
  'input:not([disabled]):not([type="hidden"])',
  "select:not([disabled])",
  "textarea:not([disabled])",
  '[tabindex]:not([tabindex="-1"])',
].join(",");

// A hidden file input would otherwise be the last stop, and Tab would leave the dialog from the one before it.
const isShown = (element: HTMLElement) => element.checkVisibility?.() ?? true;

const focusableIn = (container: HTMLElement) => [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isShown);

function keepInside(container: HTMLElement, event: KeyboardEvent) {
  if (event.key !== "Tab") return;
  const elements = focusableIn(container);
  const first = elements[0];
  const last = elements.at(-1);
  const wrapped = event.shiftKey ? (document.activeElement === first ? last : undefined) : document.activeElement === last ? first : undefined;
  if (!wrapped) return;
  event.preventDefault();
  wrapped.focus();
}

/** Keeps Tab inside the container until the returned function is called, which also gives the focus back. */
function trapFocus(container: HTMLElement, alwaysFocusFirst: boolean): () => void {
  const before = document.activeElement;
  let giveBack: HTMLElement | undefined;
  if (alwaysFocusFirst || !container.contains(before)) {
    giveBack = before instanceof HTMLElement ? before : undefined;
    focusableIn(container)[0]?.focus({ preventScroll: true });
  }
  const onKeyDown = (event: KeyboardEvent) => keepInside(container, event);
  container.addEventListener("keydown", onKeyDown);
  return () => {
    container.removeEventListener("keydown", onKeyDown);
    giveBack?.focus({ preventScroll: true });
  };
}

/**
 * The `ref` of a dialog's container: while it is shown, keyboard focus starts inside it, stays inside it
 * and goes back where it was afterwards.
 */
export function useFocusTrap<T extends HTMLElement = HTMLDivElement>(options: { alwaysFocusFirst?: boolean } = {}): RefCallback<T> {
  const alwaysFocusFirst = options.alwaysFocusFirst ?? false;
  return useCallback(
    (container: T | null) => {
      if (container) return trapFocus(container, alwaysFocusFirst);
    },
    [alwaysFocusFirst],
  );
}
