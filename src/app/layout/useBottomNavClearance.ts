import { type RefObject, useEffect } from "react";

const MARK = "caisse-bottom-nav-overflow-clearance";
const SCROLLERS = ".overflow-y-auto, .overflow-auto";
const OVERLAYS = '[role="dialog"], .fixed.inset-0';
/** The room is missed by nobody that soon, a tap's new line is: the page is looked at once things are quiet. */
const PAUSE_MS = 150;
/** Pages settle their height a moment after they are drawn. */
const LATE_LOOK_MS = 800;

const overlaps = (box: DOMRect, bar: DOMRect) => box.bottom > bar.top && box.right > bar.left && box.left < bar.right;

/** Whether the end of what scrolls in the element would stay under the bar. */
function endsUnder(element: HTMLElement, bar: DOMRect): boolean {
  if (element.closest(OVERLAYS)) return false;
  return ["auto", "scroll"].includes(getComputedStyle(element).overflowY) && overlaps(element.getBoundingClientRect(), bar);
}

/** Gives every list that reaches under the floating navigation bar enough room at its end to scroll clear of it. */
export function useBottomNavClearance(area: RefObject<HTMLElement | null>, hasBottomNav: boolean, path: string): void {
  useEffect(() => {
    const container = area.current;
    if (!container) return;
    let marked = new Set<HTMLElement>();
    const watched = new Set<HTMLElement>();
    let look: ReturnType<typeof setTimeout> | undefined;

    const evaluate = () => {
      look = undefined;
      const bar = document.querySelector(".caisse-bottom-nav")?.getBoundingClientRect();
      const found = new Set<HTMLElement>();
      for (const element of hasBottomNav ? container.querySelectorAll<HTMLElement>(SCROLLERS) : []) {
        if (!watched.has(element)) {
          watched.add(element);
          sizes.observe(element);
        }
        // While the on-screen keyboard hides the bar, its room stays: nothing jumps when it comes back.
        if (bar ? endsUnder(element, bar) : marked.has(element)) found.add(element);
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
    changes.observe(container, { subtree: true, childList: true, attributes: true, attributeFilter: ["class", "style", "hidden", "aria-hidden"] });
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
