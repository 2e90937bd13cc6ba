import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { fitToViewport, type Rect } from "../geometry";

const BAR_GAP_PX = 12;

/** How much of the element's foot lies under the floating navigation bar. What stands in a dialog is above it. */
export function coveredByNavigation(element: HTMLElement): number {
  const bar = element.closest('[role="dialog"]') ? null : document.querySelector(".caisse-bottom-nav");
  return bar ? Math.max(0, element.getBoundingClientRect().bottom - bar.getBoundingClientRect().top + BAR_GAP_PX) : 0;
}

/**
 * Keeps a rectangle of the plan whole and centred in the element, whatever size the element takes. What scrolls can be
 * scrolled clear of the navigation.
 */
export function useFittedView(
  { x, y, width, height }: Rect,
  scrolls: boolean,
): { ref: RefObject<HTMLDivElement | null>; view: { x: number; y: number; zoom: number } | null } {
  const ref = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<{ x: number; y: number; zoom: number } | null>(null);
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;

    // The observer calls back at once, and then whenever the size changes.
    const observer = new ResizeObserver(() => {
      // Not the bounding box: the dialog around it may still be growing into place.
      const fitted = fitToViewport(
        { width: element.clientWidth, height: element.clientHeight - (scrolls ? 0 : coveredByNavigation(element)) },
        { width, height },
      );

      setView({ zoom: fitted.zoom, x: fitted.x - x * fitted.zoom, y: fitted.y - y * fitted.zoom });
    });

    observer.observe(element);
    return () => observer.disconnect();
  }, [x, y, width, height, scrolls]);
  return { ref, view };
}
