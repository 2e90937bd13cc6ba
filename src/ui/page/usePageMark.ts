import { useLayoutEffect } from "react";

/**
 * Says on the page's root element what floats over it, as `data-has-…`, for style sheets above all. A style that looks
 * for the element itself (`:has`) would have the whole page looked through at every tap on a product.
 */
export function usePageMark(name: string, isShown: boolean): void {
  useLayoutEffect(() => {
    if (!isShown) return;
    const root = document.documentElement;
    root.toggleAttribute(`data-has-${name}`, true);
    return () => void root.toggleAttribute(`data-has-${name}`, false);
  }, [name, isShown]);
}
