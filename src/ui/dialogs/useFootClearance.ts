import { type RefObject, useLayoutEffect, useState } from "react";

/** Up to here from the bottom of the screen lie the till's floating buttons. */
const FLOATING_PX = 80;

/**
 * How far the buttons at the foot of a tall dialog reach up from the screen's edge; null when the dialog ends higher.
 */
export function useFootClearance(layer: RefObject<HTMLElement | null>): number | null {
  const [height, setHeight] = useState<number | null>(null);
  useLayoutEffect(() => {
    const measure = () => {
      const foot = layer.current?.querySelector("footer")?.getBoundingClientRect();
      const bottom = (foot ?? layer.current?.firstElementChild?.getBoundingClientRect())?.bottom ?? 0;
      const reachesButtons = bottom > window.innerHeight - FLOATING_PX;
      const footHeight = foot ? window.innerHeight - foot.top : 0;
      setHeight(reachesButtons ? Math.round(footHeight) : null);
    };

    const sizes = new ResizeObserver(measure);
    for (const part of [layer.current, layer.current?.firstElementChild]) if (part) sizes.observe(part);
    measure();
    return () => sizes.disconnect();
  }, [layer]);
  return height;
}
