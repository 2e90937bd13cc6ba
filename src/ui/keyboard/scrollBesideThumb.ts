import { TAP_PX } from "./eachFinger";
import { findScrollParent } from "./keyboardInset";
import { forgetLastPress } from "./strayPresses";

/**
 * To the browser, a finger that scrolls beside a thumb at rest is one of a pinch. No page of the till grows by one
 * (`touch-action` in theme.css), and so nothing would move: the list under that finger is scrolled here.
 */
export function scrollBesideThumb(): () => void {
  /** Where each finger came down, or has scrolled to since. */
  const places = new Map<number, { x: number; y: number }>();
  let scrolling: number | undefined;

  const ending = new AbortController();
  const listen = <K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) =>
    window.addEventListener(type, listener, { capture: true, passive: true, signal: ending.signal });

  listen("touchstart", ({ touches, changedTouches }) => {
    if (touches.length === changedTouches.length) scrolling = undefined;
    for (const { identifier, clientX: x, clientY: y } of changedTouches) places.set(identifier, { x, y });
  });
  listen("touchmove", ({ touches, changedTouches }) => {
    if (touches.length === 1) return;

    for (const { identifier, clientX: x, clientY: y, target } of changedTouches) {
      const last = places.get(identifier);
      // What can be dragged says that no finger scrolls there.
      if (!last || !(target instanceof Element) || target.closest(".touch-none")) continue;

      if (scrolling === undefined && Math.hypot(x - last.x, y - last.y) > TAP_PX) {
        scrolling = identifier;
        forgetLastPress();
      }

      if (scrolling !== identifier) continue;

      findScrollParent(target).scrollTop += last.y - y;
      places.set(identifier, { x, y });
    }
  });
  listen("touchend", ({ changedTouches }) => {
    if ([...changedTouches].some(({ identifier }) => identifier === scrolling)) scrolling = undefined;
  });
  // The browser scrolls after all.
  listen("pointercancel", () => places.clear());
  return () => ending.abort();
}
