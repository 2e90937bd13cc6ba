import { type RefCallback, useCallback, useState } from "react";

/** A rounded position may stop a hair before the end. */
const TOLERANCE_PX = 2;

export interface ScrollEdges {
  /** Something is hidden above, or on the left. */
  before: boolean;
  /** Something is hidden below, or on the right. */
  after: boolean;
}

function hiddenEdges(element: HTMLElement, axis: "x" | "y"): ScrollEdges {
  if (axis === "y") {
    return {
      before: element.scrollTop > TOLERANCE_PX,
      after: element.scrollHeight - element.clientHeight - element.scrollTop > TOLERANCE_PX,
    };
  }

  const hidden = element.scrollWidth - element.clientWidth;
  // Right to left, the position counts down from zero.
  const left = getComputedStyle(element).direction === "rtl" ? hidden + element.scrollLeft : element.scrollLeft;
  return { before: left > TOLERANCE_PX, after: hidden - left > TOLERANCE_PX };
}

/** The `ref` of a scrolling element, and on which sides it has more to show. */
export function useScrollEdges(axis: "x" | "y"): [ref: RefCallback<HTMLElement>, edges: ScrollEdges] {
  const [edges, setEdges] = useState<ScrollEdges>({ before: false, after: false });
  const ref = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return;

      const check = () => {
        const next = hiddenEdges(element, axis);
        setEdges((known) => (known.before === next.before && known.after === next.after ? known : next));
      };

      const sizes = new ResizeObserver(check);

      const watch = () => {
        sizes.disconnect();
        // Reports what it is given after the next layout: measuring here would cost one of its own.
        for (const watched of [element, ...element.children]) sizes.observe(watched);
      };

      const content = new MutationObserver(watch);
      content.observe(element, { childList: true });
      element.addEventListener("scroll", check, { passive: true });
      watch();

      return () => {
        sizes.disconnect();
        content.disconnect();
        element.removeEventListener("scroll", check);
      };
    },
    [axis],
  );

  return [ref, edges];
}
