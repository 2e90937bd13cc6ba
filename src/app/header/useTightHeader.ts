import { type RefObject, useLayoutEffect, useRef } from "react";

/** What gives up its words when the header runs out of room, one after the other. The icons and numbers stay. */
const STEPS = ["names", "notes", "modes", "words"] as const;

/** Seconds tick and clocks run without anything growing. */
const shapeOf = (header: HTMLElement) => `${header.clientWidth} ${header.textContent.replace(/\d/g, "0")}`;

const scrolls = ({ scrollWidth, clientWidth }: HTMLElement) => scrollWidth > clientWidth;

/**
 * Writes into the header's `data-tight` which words have to go for its strip to fit. How much there is to say depends
 * on the language, on the rights of the person and on what goes wrong: no width of the window tells it.
 */
export function useTightHeader(): { header: RefObject<HTMLElement | null>; strip: RefObject<HTMLDivElement | null> } {
  const header = useRef<HTMLElement>(null);
  const strip = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const bar = header.current;
    const content = strip.current;
    if (!bar || !content) return;

    let shape = "";

    const fit = () => {
      const next = shapeOf(bar);
      if (shape === next) return;

      shape = next;

      for (let gone = 0; gone <= STEPS.length; gone += 1) {
        const tight = STEPS.slice(0, gone).join(" ");
        // The same again would have the browser work out all styles below anew.
        if ((bar.dataset.tight ?? "") !== tight) bar.dataset.tight = tight;
        if (!scrolls(content)) break;
      }

      content.toggleAttribute("data-scrolls", scrolls(content));
    };

    // Both answer before the next picture is painted, so that nothing is seen to overflow first, and neither has the
    // page laid out while it is still being built: what is newly observed is reported once the layout is there.
    const size = new ResizeObserver(fit);
    size.observe(bar);
    let frame = 0;
    const changes = new MutationObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(fit);
    });

    changes.observe(bar, { subtree: true, childList: true, characterData: true });

    return () => {
      changes.disconnect();
      size.disconnect();
      cancelAnimationFrame(frame);
    };
  }, []);
  return { header, strip };
}
