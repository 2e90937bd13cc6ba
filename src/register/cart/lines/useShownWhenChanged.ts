import { type RefObject, useLayoutEffect } from "react";

/**
 * An element newly observed is reported after the frame's own layout: scrolled at once, it would cost each tap a second
 * one. On a phone the cart is hidden while dishes are chosen, and a hidden element has no height.
 */
function scrollAfterLayout(element: HTMLElement) {
  const laidOut = new ResizeObserver(([line]) => {
    if (!line?.contentRect.height) return;
    laidOut.disconnect();
    void element.scrollIntoView({ block: "nearest" });
  });

  laidOut.observe(element);
  return () => laidOut.disconnect();
}

/**
 * Brings a line into view when it is new or its quantity changes: people see what the last tap did, however long the
 * cart is. Whoever counts on the line itself sees it, and the next tap is meant for the same button.
 */
export function useShownWhenChanged(line: RefObject<HTMLElement | null>, quantity: number): void {
  useLayoutEffect(
    () => (line.current && !line.current.matches(":hover") ? scrollAfterLayout(line.current) : undefined),
    [line, quantity],
  );
}
