import { isKeyboardTrackedField } from "./fields";

const SMALLEST_KEYBOARD = 80;
const MARGIN_BELOW_FIELD = 96;
const MARGIN_ABOVE_FIELD = 24;
const SCROLL_DELAYS = [60, 180, 360];

const roots = () => [document.documentElement, document.body];

/** Tells the stylesheet how much of the page the system's keyboard covers. */
export function setKeyboardInset(height: number): void {
  const inset = Math.max(0, Math.round(height));

  for (const element of roots()) {
    element.style.setProperty("--keyboard-inset", `${inset}px`);
    element.classList.toggle("keyboard-open", inset > 0);
  }
}

let virtualKeyboardHeight = 0;

/** The same for the keyboard that the till draws itself. */
export function setVirtualKeyboardHeight(height: number): void {
  virtualKeyboardHeight = Math.round(height);
  for (const element of roots()) element.style.setProperty("--virtual-keyboard-height", `${virtualKeyboardHeight}px`);
}

export function findScrollParent(element: Element): Element {
  for (let parent = element.parentElement; parent && parent !== document.body; parent = parent.parentElement) {
    if (/^(?:auto|scroll)$/.test(getComputedStyle(parent).overflowY) && parent.scrollHeight > parent.clientHeight)
      return parent;
  }

  return document.scrollingElement ?? document.documentElement;
}

export function scrollFocusedFieldIntoView(): void {
  const field = document.activeElement;
  if (!isKeyboardTrackedField(field)) return;

  const calm = window.matchMedia("(prefers-reduced-motion: reduce)").matches;
  field.scrollIntoView({ block: "center", behavior: calm ? "auto" : "smooth" });
  requestAnimationFrame(() => {
    const { top, bottom } = field.getBoundingClientRect();
    const visibleBottom =
      (window.visualViewport?.height ?? window.innerHeight) - virtualKeyboardHeight - MARGIN_BELOW_FIELD;
    const hidden = bottom > visibleBottom ? bottom - visibleBottom : Math.min(0, top - MARGIN_ABOVE_FIELD);
    if (hidden !== 0) findScrollParent(field).scrollTop += hidden;
  });
}

let plannedScrolls: Array<ReturnType<typeof setTimeout>> = [];

export function cancelPlannedScrolls(): void {
  for (const timer of plannedScrolls) clearTimeout(timer);
  plannedScrolls = [];
}

/** The keyboard slides up for a while: one scroll at its start would stop short. */
export function planScrollIntoView(): void {
  cancelPlannedScrolls();
  plannedScrolls = SCROLL_DELAYS.map((delay) => setTimeout(scrollFocusedFieldIntoView, delay));
}

/**
 * Measures the system's keyboard by what is missing from the tallest window seen since it was last turned or resized.
 */
export function createInsetMeter() {
  const heights = () => [window.innerHeight, window.visualViewport?.height ?? 0];
  // No keyboard changes the width. The two may be told of a turn one after the other.
  const widths = () => `${window.innerWidth} ${window.visualViewport?.width}`;
  let tallest = Math.max(...heights());
  let wide = widths();

  const grow = () => {
    tallest = Math.max(tallest, ...heights());
  };

  return {
    grow,
    /** The window has another size: with a field in use that may be the keyboard, else it is the window. */
    resized: (hasFocusedField: boolean) => {
      if (hasFocusedField && widths() === wide) return;
      wide = widths();
      tallest = Math.max(...heights());
    },
    update: (hasFocusedField: boolean) => {
      if (!hasFocusedField) {
        grow();
        setKeyboardInset(0);
        return;
      }

      const viewport = window.visualViewport;
      const covered = tallest - (viewport?.height ?? window.innerHeight) - (viewport?.offsetTop ?? 0);
      setKeyboardInset(covered > SMALLEST_KEYBOARD ? covered : 0);
      if (covered > SMALLEST_KEYBOARD) planScrollIntoView();
    },
  };
}
