import { type RefCallback, useCallback, useState } from "react";
import { flushSync } from "react-dom";

export interface AreaSize {
  width: number;
  height: number;
}

/**
 * The `ref` of an element and its size, which is null until the element is on the page. With another `content` it is
 * measured at once: the tap of a second thumb does not wait for the browser to tell of a new size.
 */
export function useAreaSize(content?: unknown): [ref: RefCallback<HTMLElement>, size: AreaSize | null] {
  const [size, setSize] = useState<AreaSize | null>(null);
  const ref = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return;

      const measure = () => {
        const { clientWidth: width, clientHeight: height } = element;
        setSize((known) => (known?.width === width && known.height === height ? known : { width, height }));
      };

      // The browser tells of a new size just before it paints: laid out at once, nothing is seen to jump.
      const sizes = new ResizeObserver(() => flushSync(measure));
      sizes.observe(element);
      measure();
      return () => sizes.disconnect();
    },
    // oxlint-disable-next-line react/exhaustive-deps -- another `ref` is called anew, and so measures
    [content],
  );

  return [ref, size];
}
