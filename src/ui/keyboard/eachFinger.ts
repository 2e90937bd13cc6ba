import { controlOf, drop, finishPress, isSame, pressOn, type Touched } from "./strayPresses";

/** A finger that stays longer holds the device, or asks for the system's menu. */
const LONGEST_TAP_MS = 500;
/** So long a tap waits for the finger before it, which may be tapping too, or hold the device. */
const IN_ORDER_MS = 300;
/** As far as a finger strays in a tap. Beyond, it scrolls or drags. */
export const TAP_PX = 15;

interface Tap extends Touched {
  /** The browser tells this of the finger's end, also once it has left the page. */
  target: EventTarget;
  /** The page has heard of its pointer. */
  isTold: boolean;
}

/** The field that loses the focus may save what was typed, before the button does its work. */
function moveFocus(target: Element): void {
  const { activeElement } = document;

  for (let each: Element | null = target; each; each = each.parentElement) {
    if (each instanceof HTMLElement) each.focus({ preventScroll: true });
    if (each === document.activeElement) return;
  }

  if (activeElement instanceof HTMLElement) activeElement.blur();
}

/** What the browser does with the tap of a lone finger, once it has told of its pointer. */
function press(target: Element, clientX: number, clientY: number): void {
  const at = { bubbles: true, cancelable: true, composed: true, view: window, detail: 1, clientX, clientY };
  const send = (type: string): boolean => target.dispatchEvent(new MouseEvent(type, at));

  if (send("mousedown")) moveFocus(target);
  send("mouseup");
  send("click");

  try {
    // No list opens by a press that is not the browser's own.
    if (target instanceof HTMLSelectElement) target.showPicker();
  } catch {
    // Nor by the page in some browsers, nor long after a scroll. It has the focus.
  }
}

function tellOfPointer(type: string, { pointerId, x: clientX, y: clientY }: Touched, target: Element, at: number) {
  const place = { bubbles: true, cancelable: true, composed: true, view: window, clientX, clientY };
  const event = new PointerEvent(type, { ...place, pointerId, pointerType: "touch" });
  // When the finger did it, however busy the till was: it may have been the second tap of a double tap.
  Object.defineProperty(event, "timeStamp", { value: at });
  target.dispatchEvent(event);
}

/**
 * The browser makes a click of a lone finger only. Who types with both hands, or holds the device with a thumb on the
 * edge of its screen, means each tap: it does what it would do alone.
 *
 * To be called after `keepStrayPressesOut`, and before anybody else listens.
 */
export function countEachFinger(): () => void {
  /** By the finger that is still on the glass. */
  const presses = new Map<number, Tap>();
  /** Where a finger has come down whose press counts. */
  const begun = new Set<EventTarget | null>();
  /** Clicked here, since the browser had a click to make. Should it make one of that tap too, it does nothing. */
  const clicked = new Set<Element>();
  /** Taps that have ended before the finger that had come down first. */
  const waiting: { tap: Tap; press: () => void }[] = [];
  let areSeveral = false;
  let arePointersTold = true;

  const isShort = ({ at }: Touched, now: number): boolean => now - at < LONGEST_TAP_MS;

  /** Whether it was a tap that did its work. */
  const finish = (tap: Tap, x: number, y: number, now: number): boolean => {
    const target = document.elementFromPoint(x, y);
    const isTap = isShort(tap, now) && !tap.control.matches(":disabled");
    if (!isTap || !target || !isSame(tap, target)) return false;

    if (!tap.isTold) {
      for (const type of ["pointerdown", "pointerup"]) tellOfPointer(type, tap, target, now);
      if (!begun.delete(target)) return false;
    }

    finishPress(tap, now, () => press(target, x, y));
    clicked.add(tap.control);
    return true;
  };

  /** The page has drawn by now what the tap before has changed. */
  const goOn = (before?: Tap) => {
    // Who knows the way touches a dish of a category while the other thumb still leaves that category.
    if (before?.place?.dataset.taps === "look")
      for (const next of [...presses.values(), ...waiting.map(({ tap }) => tap)]) {
        const control = controlOf(document.elementFromPoint(next.x, next.y));
        if (next.at < before.at || !control || isSame(next, control)) continue;
        Object.assign(next, pressOn(control, next.at));
        next.target.addEventListener("touchend", end as EventListener, { once: true });
      }

    for (const { press } of waiting.splice(0)) press();
  };

  const end = (event: TouchEvent) => {
    const now = event.timeStamp;
    if (!areSeveral) clicked.clear();

    for (const { identifier, clientX, clientY } of event.changedTouches) {
      const tap = presses.get(identifier);
      presses.delete(identifier);
      if (!areSeveral || !tap) continue;

      const press = () => finish(tap, clientX, clientY, now);
      const first = [...presses.values()].find(({ at }) => at < tap.at && now - at < IN_ORDER_MS);

      if (first) {
        clicked.add(tap.control);
        waiting.push({ tap, press });
        setTimeout(goOn, first.at + IN_ORDER_MS - now);
      }

      if ((first || press()) && event.cancelable) event.preventDefault();
      if (!first) queueMicrotask(() => goOn(tap));
    }
  };

  const ending = new AbortController();
  const listen = <K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) =>
    window.addEventListener(type, listener, { capture: true, passive: type !== "touchend", signal: ending.signal });

  listen("pointerdown", ({ target, pointerType, isTrusted }) => {
    if (pointerType === "touch") begun.add(target);
    else clicked.clear();
    arePointersTold ||= isTrusted;
  });
  // Once a finger scrolls, the browser tells of no pointer any more until all have left the glass. It also takes two
  // quick thumbs for one that scrolls, so their taps go on.
  listen("pointercancel", () => (arePointersTold = false));
  listen("touchcancel", () => presses.clear());
  listen("touchstart", ({ touches, changedTouches, timeStamp: at }) => {
    areSeveral = touches.length > 1;

    // The first thumb may be the last to leave, and "50" would become "05".
    for (const [finger, tap] of presses) {
      if (tap.place?.dataset.taps !== "type") continue;
      presses.delete(finger);
      if (areSeveral) finish(tap, tap.x, tap.y, at);
    }

    for (const { identifier: pointerId, target, clientX: x, clientY: y } of changedTouches) {
      const control = controlOf(target);
      const isTold = begun.delete(target);
      if (control && (isTold || !arePointersTold))
        presses.set(pointerId, { ...pressOn(control, at), pointerId, x, y, target, isTold });
    }
  });
  listen("touchmove", ({ changedTouches, timeStamp: now }) => {
    for (const { identifier, clientX, clientY } of changedTouches) {
      const tap = presses.get(identifier);
      // The fingers of a pinch belong together, also where one of them stays. A thumb that shifts its hold makes none.
      if (tap && isShort(tap, now) && Math.hypot(clientX - tap.x, clientY - tap.y) > TAP_PX) presses.clear();
    }
  });
  listen("touchend", end);
  listen("click", (event) => {
    const control = controlOf(event.target);
    if (event.isTrusted && event.detail > 0 && control && clicked.has(control)) drop(event);
  });

  return () => ending.abort();
}
