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
  const wrapped = event.shiftKey ? (document.activeElement === first || document.activeElement === container ? last : undefined) : document.activeElement === last ? first : undefined;
  if (!wrapped) return;
  event.preventDefault();
  wrapped.focus();
}

/** "free": on the first control, unless the dialog has put it elsewhere. "first": always there. "dialog": on the dialog itself, which hears the keys. */
export type OpeningFocus = "free" | "first" | "dialog";

/** Keeps Tab inside the container until the returned function is called, which also gives the focus back. */
function trapFocus(container: HTMLElement, focus: OpeningFocus): () => void {
  const before = document.activeElement;
  let giveBack: HTMLElement | undefined;
  if (focus !== "free" || !container.contains(before)) {
    giveBack = before instanceof HTMLElement ? before : undefined;
    const start = focus === "dialog" ? container : focusableIn(container)[0];
    start?.focus({ preventScroll: true });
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
export function useFocusTrap<T extends HTMLElement = HTMLDivElement>({ focus = "free" }: { focus?: OpeningFocus | undefined } = {}): RefCallback<T> {
  return useCallback(
    (container: T | null) => {
      if (container) return trapFocus(container, focus);
    },
    [focus],
  );
}
