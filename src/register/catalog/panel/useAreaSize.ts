import { type RefCallback, useCallback, useLayoutEffect, useRef, useState } from "react";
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
  const area = useRef<HTMLElement>(null);
  const measure = useCallback(() => {
    if (!area.current) return;
    const { clientWidth: width, clientHeight: height } = area.current;
    setSize((known) => (known?.width === width && known.height === height ? known : { width, height }));
  }, []);

  useLayoutEffect(measure, [measure, content]);

  const ref = useCallback(
    (element: HTMLElement | null) => {
      area.current = element;
      if (!element) return;

      // The browser tells of a new size just before it paints: laid out at once, nothing is seen to jump.
      const sizes = new ResizeObserver(() => flushSync(measure));
      sizes.observe(element);
      measure();
      return () => sizes.disconnect();
    },
    [measure],
  );

  return [ref, size];
}
