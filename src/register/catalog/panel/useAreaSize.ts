import { type RefCallback, useCallback, useState } from "react";
import { flushSync } from "react-dom";

export interface AreaSize {
  width: number;
  height: number;
}

/** The `ref` of an element and its size, which is null until the element is on the page. */
export function useAreaSize(): [ref: RefCallback<HTMLElement>, size: AreaSize | null] {
  const [size, setSize] = useState<AreaSize | null>(null);
  const ref = useCallback((element: HTMLElement | null) => {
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
  }, []);

  return [ref, size];
}
