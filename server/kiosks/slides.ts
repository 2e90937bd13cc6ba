import { overOthers } from "@/core/lib/edits";
import { isSameJson } from "@/core/lib/json";

/**
 * What somebody made of the kiosks' slides since they read them, laid over what a colleague has made of them meanwhile.
 */
export function mergedSlides<Slide extends { id: string }>(
  before: readonly Slide[],
  edited: readonly Slide[],
  current: readonly Slide[],
): Slide[] {
  const isIn = (slides: readonly Slide[], { id }: Slide) => slides.some((slide) => slide.id === id);
  const kept = edited.flatMap((slide) => {
    const was = before.find(({ id }) => id === slide.id);
    const now = current.find(({ id }) => id === slide.id);
    if (was && now) return overOthers(was, slide, now) as Slide;
    return was && isSameJson(was, slide) ? [] : slide;
  });

  return [...kept, ...current.filter((slide) => !isIn(before, slide) && !isIn(edited, slide))];
}
