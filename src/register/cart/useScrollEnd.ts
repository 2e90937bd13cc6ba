import { useCallback, useRef, useState } from "react";

/** Less than this below the view is not worth a button. */
const NEAR_END_PX = 24;
/** Wait: measuring at once would delay the drawing of the new line. */
const PAUSE_MS = 100;

/** Watches whether the end of a scrolling element is out of sight. */
export function useScrollEnd() {
  const scroller = useRef<HTMLElement | null>(null);
  const [endHidden, setEndHidden] = useState(false);

  const ref = useCallback((element: HTMLElement | null) => {
    scroller.current = element;
    if (!element) return;

    let look: ReturnType<typeof setTimeout> | undefined;

    const check = () => {
      look = undefined;
      // The room that the frame leaves for its navigation bar hides nothing.
      const emptyEnd = Number.parseFloat(getComputedStyle(element).paddingBottom) || 0;
      setEndHidden(element.scrollHeight - emptyEnd - element.scrollTop - element.clientHeight > NEAR_END_PX);
    };

    const request = () => {
      look ??= setTimeout(check, PAUSE_MS);
    };

    const sizes = new ResizeObserver(request);

    // What is newly watched is measured after the next layout. Measured right here, every tap on a product would
    // have the page laid out once more before its line is painted.
    const watch = () => {
      sizes.disconnect();
      for (const watched of [element, ...element.children]) sizes.observe(watched);
    };

    watch();
    const content = new MutationObserver(watch);
    content.observe(element, { childList: true });
    element.addEventListener("scroll", request, { passive: true });
    check();

    return () => {
      clearTimeout(look);
      sizes.disconnect();
      content.disconnect();
      element.removeEventListener("scroll", request);
      setEndHidden(false);
    };
  }, []);

  const scrollToEnd = useCallback(
    () => scroller.current?.scrollTo({ top: scroller.current.scrollHeight, behavior: "smooth" }),
    [],
  );

  return { ref, endHidden, scrollToEnd };
}
