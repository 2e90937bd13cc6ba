import { controlOf, isMeant, liesOnNothing, pressOn } from "./press";
import { drop, finishPress, type Touched } from "./strayPresses";

/** A finger that stays longer holds the device, or asks for the system's menu. Until then the taps after it wait. */
const LONGEST_TAP_MS = 500;
/** As far as a finger strays in a tap. Beyond, it scrolls or drags. */
export const TAP_PX = 15;

interface Tap extends Touched {
  /** The page has heard of its pointer. */
  isTold: boolean;
  /** When the page heard that it left. The click of a lone finger comes after that, however long the page was busy. */
  leftAt?: number;
  /** When it left, if the click is ours to make. */
  endedAt?: number;
}

/**
 * To the browser, the first touch after a flick only stops what rolls, wherever it lies. People mean that on what moves
 * alone, and not on the button that stands still at the foot of a long cart. What sticks to the top rolls until it is
 * there. A field is left to the browser all the same: nobody else opens what belongs to it.
 */
function onlyStops({ control }: Tap, flick: Tap): boolean {
  if (control.matches("input, select, textarea")) return true;
  const flicked = document.elementFromPoint(flick.x, flick.y);

  for (let each: Element | null = control; each; each = each.parentElement) {
    const { overflow, position, bottom } = getComputedStyle(each);
    if (position === "sticky" && bottom !== "auto") return false;

    const canScroll = each === document.scrollingElement || /auto|scroll/.test(overflow);
    const isLonger = each.scrollHeight > each.clientHeight || each.scrollWidth > each.clientWidth;
    if (canScroll && isLonger && each.contains(flicked)) return true;
  }

  return false;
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
 * edge of its screen, means each tap: it does what it would do alone, in the order in which the fingers came down.
 *
 * A lone finger is left to the browser, but for its first tap after a flick. As soon as there are several, each tap is
 * noted as it begins (`touchstart`) and taken from the browser as it ends (`touchend`): its click is made here, once
 * those of the fingers before it are.
 *
 * To be called after `keepStrayPressesOut`, and before anybody else listens.
 */
export function countEachFinger(): () => void {
  /** Each until its click, in their order. Those that have ended wait for one before them. */
  let taps: Tap[] = [];
  /** Where a finger has come down whose press counts. */
  const begun = new Set<EventTarget | null>();
  /** What was tapped here. Should the browser make a click of that too, it does nothing. */
  let tapped = new WeakSet<Element>();
  let areSeveral = false;
  let arePointersTold = true;
  /** The touch before, if it has scrolled. */
  let flick: Tap | undefined;

  const onGlass = (identifier: number) => taps.find((tap) => tap.pointerId === identifier && tap.leftAt === undefined);
  /** How long others still wait for it, and for its click. */
  const timeLeft = ({ at, leftAt }: Tap, now: number) =>
    LONGEST_TAP_MS - (leftAt === undefined ? now - at : performance.now() - leftAt);

  const work = (tap: Tap, endedAt: number) => {
    const { x, y } = tap;
    const target = document.elementFromPoint(x, y);
    const control = controlOf(target);
    if (!target || !control || !isMeant(tap, target) || control.matches(":disabled")) return;

    if (!tap.isTold) {
      for (const type of ["pointerdown", "pointerup"]) tellOfPointer(type, tap, target, endedAt);
      if (!begun.delete(target)) return;
    }

    finishPress({ ...tap, ...pressOn(control, endedAt) }, () => press(target, x, y));
  };

  /** Does what has ended, up to the first finger that may still be tapping. One that lies on nothing only holds. */
  const goOn = (now: number) => {
    const mayTap = (tap: Tap) => timeLeft(tap, now) > 0 && !liesOnNothing(tap);
    const next = taps.find((tap) => tap.endedAt !== undefined || mayTap(tap));
    if (!next) return;

    if (next.endedAt === undefined) {
      const left = timeLeft(next, now);
      setTimeout(goOn, left, now + left);
      return;
    }

    taps = taps.filter((tap) => tap !== next);
    work(next, next.endedAt);
    // By then the page has drawn what that has changed.
    queueMicrotask(() => goOn(now));
  };

  /** The fingers on the glass tap nothing, as if they had long been there. What waits for one of them is done. */
  const forget = (now: number) => {
    for (const tap of taps) if (tap.endedAt === undefined) tap.at = -Infinity;
    goOn(now);
  };

  const end = (event: TouchEvent) => {
    const { timeStamp: now } = event;

    for (const { identifier, clientX: x, clientY: y } of event.changedTouches) {
      const tap = onGlass(identifier);
      if (!tap) continue;

      const hasScrolled = Math.hypot(x - tap.x, y - tap.y) > TAP_PX;
      const before = flick;
      flick = hasScrolled ? tap : undefined;

      if (hasScrolled || now - tap.at >= LONGEST_TAP_MS || (!areSeveral && before && onlyStops(tap, before))) {
        // Nobody waits for its click. Some browsers make one after a long press too.
        taps = taps.filter((other) => other !== tap);
        tapped.delete(tap.control);
        continue;
      }

      tap.leftAt = performance.now();
      if (!areSeveral && !before) continue;

      tap.endedAt = now;
      // Where the finger has strayed over a border, the browser may click what lies beyond it.
      for (const at of [tap, { x, y }]) tapped.add(controlOf(document.elementFromPoint(at.x, at.y)) ?? tap.control);
      if (event.cancelable) event.preventDefault();
      goOn(now);
    }
  };

  const ending = new AbortController();
  const listen = <K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) =>
    window.addEventListener(type, listener, { capture: true, passive: type !== "touchend", signal: ending.signal });

  listen("pointerdown", ({ target, pointerType, isTrusted }) => {
    if (pointerType === "touch") begun.add(target);
    else tapped = new WeakSet();
    arePointersTold ||= isTrusted;
  });
  // Once a finger scrolls, the browser tells of no pointer any more until all have left the glass. It also takes two
  // quick thumbs for one that scrolls, so their taps go on.
  listen("pointercancel", () => (arePointersTold = false));
  listen("touchcancel", ({ timeStamp: now }) => forget(now));
  listen("touchstart", ({ touches, changedTouches, target, timeStamp: at }) => {
    areSeveral = touches.length > 1;
    // The others hold the device, or the browser has made no click of them.
    taps = taps.filter((tap) => tap.endedAt !== undefined || timeLeft(tap, at) > 0);

    for (const { identifier: pointerId, target: touched, clientX: x, clientY: y } of changedTouches) {
      // Firefox tells each control of all the fingers that have come down at once.
      if (touched !== target) continue;

      const control = controlOf(target);
      const isTold = begun.delete(target);
      if (!control || (!isTold && arePointersTold)) continue;

      taps.push({ ...pressOn(control, at), pointerId, x, y, isTold });
      // Once it has left the page, the browser tells nobody else of the finger's end.
      target.addEventListener("touchend", end as EventListener, { signal: ending.signal });
    }
  });
  listen("touchmove", ({ changedTouches, timeStamp: now }) => {
    for (const { identifier, clientX, clientY } of changedTouches) {
      const tap = onGlass(identifier);
      // The fingers of a pinch belong together, also where one of them stays. A thumb that shifts its hold makes none.
      if (tap && now - tap.at < LONGEST_TAP_MS && Math.hypot(clientX - tap.x, clientY - tap.y) > TAP_PX) forget(now);
    }
  });
  listen("touchend", end);
  listen("click", (event) => {
    const control = controlOf(event.target);
    if (!event.isTrusted || event.detail === 0 || !control) return;

    // Whose it is. On a busy till, others may have tapped since.
    const clicked = taps.find(({ leftAt, endedAt }) => leftAt !== undefined && endedAt === undefined);
    if (tapped.has(control) && !(clicked && isMeant(clicked, control))) return drop(event);
    if (!clicked) return;

    if (taps[0] === clicked) taps.shift();
    else {
      // What was tapped before it is still to be done, and may bring something else under it.
      clicked.endedAt = event.timeStamp;
      drop(event);
    }

    setTimeout(goOn, 0, event.timeStamp);
  });

  return () => ending.abort();
}
