/** A line that passes sideways where it is longer than its place; its end fades while more follows. */
export const sidewaysLine =
  "scrollbar-none flex min-w-0 items-center overflow-x-auto ltr:data-follows:mask-r-from-[calc(100%-24px)] ltr:data-follows:mask-r-to-100% rtl:data-follows:mask-l-from-[calc(100%-24px)] rtl:data-follows:mask-l-to-100%";

/** The `ref` of such a line. What stands in it may still grow: names are translated, and counts arrive. */
export function fadeEnd(line: HTMLElement | null) {
  if (!line) return undefined;

  // Read from right to left it scrolls below zero.
  const update = () =>
    void line.toggleAttribute("data-follows", line.scrollWidth - line.clientWidth - Math.abs(line.scrollLeft) > 1);
  const sizes = new ResizeObserver(update);
  for (const element of [line, ...line.children]) sizes.observe(element);
  line.addEventListener("scroll", update, { passive: true });

  return () => {
    sizes.disconnect();
    line.removeEventListener("scroll", update);
  };
}
