import { type RefObject, useEffect } from "react";
import { findEach } from "@/ui/page/findEach";

const MARK = "caisse-bottom-nav-overflow-clearance";
const SCROLLERS = [".overflow-y-auto", ".overflow-auto"];
const OVERLAYS = '[role="dialog"], .fixed.inset-0';
/**
 * Wait until nothing has changed for this long: measuring the page at once would delay the drawing of what a tap adds.
 */
const PAUSE_MS = 150;
/** Pages settle their height a moment after they are drawn. */
const LATE_LOOK_MS = 800;

const BAR = ".caisse-bottom-nav";
/** What floats over the end of a page. */
const FLOATING = [BAR, ".caisse-floating"];
const DIALOG = "[data-dialog-layer]";

const overlaps = (box: DOMRect, bar: DOMRect) => box.bottom > bar.top && box.right > bar.left && box.left < bar.right;

/** Whether the end of what scrolls in the element would stay under one of them. */
function endsUnder(element: HTMLElement, floating: readonly DOMRect[]): boolean {
  if (element.closest(OVERLAYS) || !["auto", "scroll"].includes(getComputedStyle(element).overflowY)) return false;
  const box = element.getBoundingClientRect();
  return floating.some((bar) => overlaps(box, bar));
}

/**
 * Gives every list that reaches under the floating navigation bar or the round buttons enough room at its end to scroll
 * clear of it.
 */
export function useBottomNavClearance(area: RefObject<HTMLElement | null>, hasBottomNav: boolean, path: string): void {
  useEffect(() => {
    const container = area.current;
    if (!container) return;

    let marked = new Set<HTMLElement>();
    // Weak: a page may stay open for days, and would keep every panel that was ever opened there.
    const watched = new WeakSet<HTMLElement>();
    let look: ReturnType<typeof setTimeout> | undefined;

    const evaluate = () => {
      look = undefined;
      // A dialog and the on-screen keyboard hide some of it: the room stays, so that nothing jumps when they close.
      if (document.querySelector(DIALOG) || (hasBottomNav && !document.querySelector(BAR))) return;

      const floating = findEach(document, ...FLOATING).map((element) => element.getBoundingClientRect());
      const found = new Set<HTMLElement>();

      for (const element of findEach(container, ...SCROLLERS)) {
        if (!watched.has(element)) {
          watched.add(element);
          sizes.observe(element);
        }

        if (endsUnder(element, floating)) found.add(element);
      }

      for (const element of marked) if (!found.has(element)) element.classList.remove(MARK);
      // Writing the class again, even unchanged, would count as a change and bring us back here at every frame.
      for (const element of found) if (!element.classList.contains(MARK)) element.classList.add(MARK);
      marked = found;
    };

    // Never straight from an observer: what the evaluation changes would call it again within the same frame.
    const request = () => {
      look ??= setTimeout(evaluate, PAUSE_MS);
    };

    const sizes = new ResizeObserver(request);
    sizes.observe(container);
    const changes = new MutationObserver(request);
    changes.observe(container, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ["class", "style", "hidden", "aria-hidden"],
    });
    window.addEventListener("resize", request);
    const lateLook = setTimeout(request, LATE_LOOK_MS);
    request();

    return () => {
      clearTimeout(look);
      clearTimeout(lateLook);
      sizes.disconnect();
      changes.disconnect();
      window.removeEventListener("resize", request);
      for (const element of marked) element.classList.remove(MARK);
    };
  }, [area, hasBottomNav, path]);
}
