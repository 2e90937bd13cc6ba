/*
 * Turns a downward drag on an element that stands at its top into a call of refresh, and hands
 * back the ref to attach, the distance to draw and a busy flag. The touch listeners are attached
 * once, after the first render, so the ref must hold its element by then. Between touchstart and
 * touchend the gesture lives in startY and isArmed; only what is drawn goes through state.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { hapticLight, hapticSuccess } from "@/core/platform/haptics";

export const PULL_THRESHOLD = 80;
const MAX_PULL = 120;
/** The list follows the finger at half its way. */
const PULL_RATIO = 0.5;

/** Refreshes a scrolled list that a finger pulls down from its top. */
export function usePullToRefresh(refresh: () => Promise<void>) {
  const list = useRef<HTMLDivElement>(null);
  const [distance, setDistance] = useState(0);
  const [isRefreshing, setRefreshing] = useState(false);
  const run = useEffectEvent(async () => {
    setRefreshing(true);
    setDistance(PULL_THRESHOLD);

    try {
      await refresh();
      void hapticSuccess();
    } finally {
      setRefreshing(false);
      setDistance(0);
    }
  });
  const mayStart = useEffectEvent(() => !isRefreshing);

  useEffect(() => {
    const element = list.current;
    if (!element) return undefined;

    let startY: number | undefined;
    let isArmed = false;

    const onStart = (event: TouchEvent) => {
      // An undefined startY marks a gesture to ignore: onMove and onEnd then return at once.
      startY = mayStart() && element.scrollTop <= 0 ? event.touches[0]?.clientY : undefined;
      isArmed = false;
    };

    const onMove = (event: TouchEvent) => {
      if (startY === undefined) return;

      // A finger 100 px down gives 50; 160 px gives 80 and arms the refresh; from 240 px on it
      // stays at 120.
      const pull = Math.min(MAX_PULL, Math.max(0, ((event.touches[0]?.clientY ?? startY) - startY) * PULL_RATIO));
      if (pull > 0 && event.cancelable) event.preventDefault();
      const wasArmed = isArmed;
      isArmed = pull >= PULL_THRESHOLD;
      // Felt on crossing the threshold, not on each move beyond it.
      if (isArmed && !wasArmed) void hapticLight();
      setDistance(pull);
    };

    const onEnd = () => {
      if (startY === undefined) return;
      startY = undefined;
      if (isArmed) void run();
      else setDistance(0);
    };

    element.addEventListener("touchstart", onStart, { passive: true });
    // React listens passively: it could not keep the list from scrolling.
    element.addEventListener("touchmove", onMove, { passive: false });
    element.addEventListener("touchend", onEnd);
    element.addEventListener("touchcancel", onEnd);

    return () => {
      element.removeEventListener("touchstart", onStart);
      element.removeEventListener("touchmove", onMove);
      element.removeEventListener("touchend", onEnd);
      element.removeEventListener("touchcancel", onEnd);
    };
  }, []);
  return { list, distance, isRefreshing };
}
