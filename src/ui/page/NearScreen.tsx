import { type ReactNode, useCallback, useState } from "react";

/** How far outside the screen rows are made ready. */
const MARGIN_PX = 1200;

/** Also inside a column that scrolls by itself, in browsers that know of it. */
const NEAR = { rootMargin: `${MARGIN_PX}px`, scrollMargin: `${MARGIN_PX}px` };

/**
 * Rows that are only made when they come near the screen, and then stay. Until then they hold their place: a whole
 * menu can be unfolded at once.
 */
export function NearScreen({ height, children }: { height: number; children: ReactNode }) {
  const [isNear, setNear] = useState(false);
  const watch = useCallback((element: HTMLElement | null) => {
    if (!element) return undefined;

    const { top, bottom } = element.getBoundingClientRect();

    if (top < window.innerHeight + MARGIN_PX && bottom > -MARGIN_PX) {
      setNear(true);
      return undefined;
    }

    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && setNear(true),
      NEAR,
    );

    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  return isNear ? children : <div ref={watch} style={{ height, flexShrink: 0 }} />;
}
