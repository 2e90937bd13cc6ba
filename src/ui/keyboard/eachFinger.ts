import { controlOf, doInsteadOfBrowser, isSame, isStray, pressOn, type Touched } from "./strayPresses";

/** A finger that stays longer holds the device, or asks for the system's menu. */
const LONGEST_TAP_MS = 400;
/** As far as a finger strays in a tap. Beyond, it scrolls or drags. */
const TAP_PX = 10;

interface Tap extends Touched {
  /** The page has heard of its pointer. */
  isTold: boolean;
}

/** What the browser does with the tap of a lone finger. */
function finish(tap: Tap, target: Element, { clientX, clientY }: Touch): void {
  const event = { bubbles: true, cancelable: true, composed: true, view: window, detail: 1, clientX, clientY };
  const press = (type: string): boolean => target.dispatchEvent(new MouseEvent(type, event));

  if (!tap.isTold) {
    for (const type of ["pointerdown", "pointerup"])
      target.dispatchEvent(new PointerEvent(type, { ...event, pointerId: tap.pointerId, pointerType: "touch" }));

    if (isStray()) return;
  }

  doInsteadOfBrowser(tap, () => {
    // The field that loses the focus may save what was typed, before the button does its work.
    if (press("mousedown") && tap.control instanceof HTMLElement) tap.control.focus({ preventScroll: true });
    press("mouseup");
    press("click");
  });
}

/**
 * The browser makes a click of a lone finger only. Who types with both hands, or holds the device with a thumb on the
 * edge of its screen, means each tap: it does what it would do alone.
 *
 * To be called after `keepStrayPressesOut`, and before anybody else listens.
 */
export function countEachFinger(): () => void {
  const taps = new Map<number, Tap>();
  let areSeveral = false;
  let arePointersTold = true;

  const isShort = ({ at }: Tap, now: number): boolean => now - at < LONGEST_TAP_MS;

  /** The fingers of a pinch belong together, also where one of them stays. A thumb that shifts its hold makes none. */
  const leaveOutMoves = ({ changedTouches, timeStamp }: TouchEvent): void => {
    for (const { identifier, clientX, clientY } of changedTouches) {
      const tap = taps.get(identifier);
      if (tap && isShort(tap, timeStamp) && Math.hypot(clientX - tap.x, clientY - tap.y) > TAP_PX) taps.clear();
    }
  };

  const ending = new AbortController();
  const listen = <K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) =>
    window.addEventListener(type, listener, { capture: true, passive: true, signal: ending.signal });

  // Once a finger scrolls, the browser tells of no pointer any more until all have left the glass.
  listen("pointercancel", () => (arePointersTold = false));
  listen("pointerdown", ({ isTrusted }) => (arePointersTold ||= isTrusted));
  listen("touchstart", ({ touches, changedTouches, timeStamp: at }) => {
    areSeveral = touches.length > 1;
    if (arePointersTold && isStray()) return;

    for (const { identifier: pointerId, target, clientX: x, clientY: y } of changedTouches) {
      const control = controlOf(target);
      if (control) taps.set(pointerId, { ...pressOn(control, at), pointerId, x, y, isTold: arePointersTold });
    }
  });
  listen("touchmove", leaveOutMoves);
  listen("touchcancel", () => taps.clear());
  listen("touchend", (event) => {
    leaveOutMoves(event);

    for (const touch of event.changedTouches) {
      const tap = taps.get(touch.identifier);
      taps.delete(touch.identifier);
      if (!areSeveral || !tap || !isShort(tap, event.timeStamp) || tap.control.matches(":disabled")) continue;

      const target = document.elementFromPoint(touch.clientX, touch.clientY);
      if (target && isSame(tap, target)) finish({ ...tap, at: event.timeStamp }, target, touch);
    }
  });

  return () => ending.abort();
}
