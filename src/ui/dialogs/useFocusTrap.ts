import { type RefCallback, useCallback, useState } from "react";
import { typeNatively } from "../keyboard/fieldEdits";
import { isEditableField, isTouchEditingDevice } from "../keyboard/fields";
import { createHandTyping } from "../keyboard/scans";
import { virtualKeyboardStore } from "../keyboard/virtualKeyboardStore";

const FOCUSABLE = 'button, a[href], input:not([type="hidden"]), select, textarea, [tabindex]';

/** Of some radio buttons, Tab stops at the chosen one only. */
const isPassedBy = (element: HTMLElement) =>
  element instanceof HTMLInputElement &&
  element.type === "radio" &&
  element.name !== "" &&
  !element.checked &&
  document.querySelector(`input[type="radio"][name="${CSS.escape(element.name)}"]:checked`) !== null;

/** Whether Tab stops here. After a hidden file input as the last one, Tab would leave from the one before it. */
const isStop = (element: HTMLElement) =>
  element.tabIndex >= 0 && !element.matches(":disabled") && element.checkVisibility() && !isPassedBy(element);

const stopsIn = (container: HTMLElement) => [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isStop);

function keepInside(container: HTMLElement, event: KeyboardEvent) {
  const { activeElement } = document;
  if (event.key !== "Tab" || !activeElement) return;

  const stops = stopsIn(container);
  const ahead = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  if (stops.some((stop) => activeElement.compareDocumentPosition(stop) & ahead)) return;

  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

/**
 * "field": in the first text field, else on the dialog itself. "dialog": always there, for a dialog that hears the keys
 * or whose fields are seldom needed. "beside": the same for a panel beside a page in use, which takes the focus from
 * nobody who types.
 */
export type OpeningFocus = "field" | "dialog" | "beside";

const firstTextField = (container: HTMLElement) => stopsIn(container).find(isEditableField);

/**
 * On a touch screen the field waits for a tap, or a first key, unless the till's own keyboard is up: it would bring one
 * up over half of the dialog.
 */
function typeIntoFirstField(container: HTMLElement, signal: AbortSignal) {
  const typing = createHandTyping();
  typing.listen(({ key }) => {
    const field = key.length === 1 && firstTextField(container);
    if (!field) return;
    field.focus();
    typeNatively(key);
  });

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.target === container && !event.ctrlKey && !event.altKey && !event.metaKey) typing.feed(event);
  };

  container.addEventListener("keydown", onKeyDown, { signal });
  signal.addEventListener("abort", typing.stop);
}

/** A dialog that hears the keys goes on hearing them when the button that had the focus is gone, or out of use. */
function keepHearing(container: HTMLElement, signal: AbortSignal) {
  let last: Element | null = null;

  const onFocusIn = ({ target }: FocusEvent) => {
    last = target instanceof Element ? target : null;
  };

  const observer = new MutationObserver(() => {
    const { activeElement, body } = document;
    const isLost = last !== null && (!last.isConnected || last.matches(":disabled"));
    if (isLost && (activeElement === last || activeElement === body)) container.focus({ preventScroll: true });
  });

  container.addEventListener("focusin", onFocusIn, { signal });
  observer.observe(container, { subtree: true, childList: true, attributeFilter: ["disabled"] });
  signal.addEventListener("abort", () => observer.disconnect());
}

/** Keeps Tab inside the container until the returned function is called, which also gives the focus back. */
function trapFocus(container: HTMLElement, focus: OpeningFocus, opener: Element | null): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  const active = document.activeElement;
  const isPlaced = container.contains(active);
  if (!container.hasAttribute("tabindex")) container.tabIndex = -1;

  if (!isPlaced && (focus !== "beside" || !isEditableField(active))) {
    // Never on a button: whoever types at once would press it.
    const isField = focus === "field" && (!isTouchEditingDevice() || virtualKeyboardStore.getState().visible);
    ((isField && firstTextField(container)) || container).focus({ preventScroll: true });
    if (focus === "field" && !isField) typeIntoFirstField(container, signal);
  }

  if (focus === "dialog") keepHearing(container, signal);
  container.addEventListener("keydown", (event) => keepInside(container, event), { signal });

  return () => {
    ending.abort();
    const giveBack = isPlaced ? opener : active;
    // Whoever went on elsewhere meanwhile stays there.
    const isFree = document.activeElement === document.body || container.contains(document.activeElement);
    if (isFree && giveBack instanceof HTMLElement) giveBack.focus({ preventScroll: true });
  };
}

/**
 * The `ref` of a dialog's container: while it is shown, keyboard focus starts inside it, stays inside it
 * and goes back where it was afterwards.
 */
export function useFocusTrap<T extends HTMLElement = HTMLDivElement>({
  focus = "field",
}: { focus?: OpeningFocus | undefined } = {}): RefCallback<T> {
  // A field that takes the focus by itself has it before the container is there.
  const [opening] = useState(() => ({ focus, opener: document.activeElement }));

  return useCallback(
    (container: T | null) => {
      if (container) return trapFocus(container, opening.focus, opening.opener);
    },
    [opening],
  );
}
