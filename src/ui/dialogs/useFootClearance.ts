import { type RefObject, useLayoutEffect, useState } from "react";

/** Up to here from the bottom of the screen lie the till's floating buttons. */
const FLOATING_PX = 80;

/** How far the buttons at the foot of a tall dialog reach up from the screen's edge; 0 when they stand higher. */
export function useFootClearance(layer: RefObject<HTMLElement | null>): number {
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    const measure = () => {
      const foot = layer.current?.querySelector("footer")?.getBoundingClientRect();
      setHeight(foot && foot.bottom > window.innerHeight - FLOATING_PX ? Math.round(window.innerHeight - foot.top) : 0);
    };
    const sizes = new ResizeObserver(measure);
    for (const part of [layer.current, layer.current?.firstElementChild]) if (part) sizes.observe(part);
    measure();
    return () => sizes.disconnect();
  }, [layer]);
  return height;
}
