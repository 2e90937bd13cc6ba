import { type RefObject, useLayoutEffect, useRef } from "react";

/** What gives up its words when the header runs out of room, one after the other. The icons and numbers stay. */
const STEPS = ["names", "modes", "notes", "words"] as const;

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
      if (shape === shapeOf(bar)) return;
      shape = shapeOf(bar);
      for (let gone = 0; gone <= STEPS.length; gone += 1) {
        bar.dataset.tight = STEPS.slice(0, gone).join(" ");
        if (!scrolls(content)) break;
      }
      content.toggleAttribute("data-scrolls", scrolls(content));
    };
    fit();
    // Answers before the next picture is painted, so that nothing is seen to overflow first.
    const changes = new MutationObserver(fit);
    changes.observe(bar, { subtree: true, childList: true, characterData: true });
    const size = new ResizeObserver(fit);
    size.observe(bar);
    return () => {
      changes.disconnect();
      size.disconnect();
    };
  }, []);
  return { header, strip };
}
