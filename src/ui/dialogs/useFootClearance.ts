import { type RefObject, useLayoutEffect, useState } from "react";
import type { FloatingPlace } from "../page/floatingPlace";

/** Up to here from the edges of the screen lie the till's floating buttons. */
const FLOATING_PX = 80;
/** From the bottom of their place to the middle of such a button. */
const TO_MIDDLE_PX = 40;
/** From here on a foot that says `data-has-room` has some between its text and its buttons. */
const TABLET_PX = 768;

interface Foot {
  /** The buttons at the foot of a tall dialog reach up to where the till's own buttons float. */
  isReached: boolean;
  /** Where those go instead. */
  place: Pick<FloatingPlace, "end" | "bottom">;
}

const px = (length: number) => `${Math.round(length)}px`;

function measureFoot(layer: HTMLElement | null): Foot {
  const { innerWidth, innerHeight } = window;
  const footer = layer?.querySelector("footer");
  const foot = footer?.getBoundingClientRect();
  const panel = layer?.firstElementChild?.getBoundingClientRect();
  const isReached = ((foot ?? panel)?.bottom ?? 0) > innerHeight - FLOATING_PX;
  if (!isReached || !foot) return { isReached, place: {} };

  const hasRoom = footer?.dataset.hasRoom !== undefined && innerWidth >= TABLET_PX;

  // Above the foot they would lie on what the dialog lists there.
  return hasRoom && foot.right > innerWidth - FLOATING_PX
    ? {
        isReached,
        place: {
          end: px(innerWidth / 2 - TO_MIDDLE_PX),
          bottom: px(innerHeight - (foot.top + foot.bottom) / 2 - TO_MIDDLE_PX),
        },
      }
    : { isReached, place: { bottom: px(innerHeight - foot.top) } };
}

/** Whether a dialog lies under the till's floating buttons, and where they leave its own free. */
export function useFootClearance(layer: RefObject<HTMLElement | null>): Foot {
  const [foot, setFoot] = useState<Foot>({ isReached: false, place: {} });
  useLayoutEffect(() => {
    const measure = () => setFoot(measureFoot(layer.current));
    const sizes = new ResizeObserver(measure);
    for (const part of [layer.current, layer.current?.firstElementChild]) if (part) sizes.observe(part);
    measure();
    return () => sizes.disconnect();
  }, [layer]);
  return foot;
}
