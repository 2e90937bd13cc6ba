import { forgetAim, isUnaimed } from "./aim";
import { CONTROL, controlOf, countClick, isMeant, isSame, placeOf, type Press, pressOn, STATES } from "./press";

/** After an end or a beginning: so long it takes to see what has come there since, and to aim at it. */
const SEEN_MS = 1200;
/** Two taps of one gesture, of which the second would turn back what the first has chosen. */
const TWICE_MS = 500;
/** As far as a finger strays that taps twice at one place. */
const NEAR_PX = 24;

type Listen = <K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) => void;

/**
 * How long a press keeps the next one out that meets something else in its place. What the press did decides, and not
 * the time alone: whoever chooses by heart goes on choosing, however fast, and nobody pays, cancels or sells by the
 * second tap on what has ended.
 */
function keepsOutFor(last: Press, target: EventTarget | null): number {
  if (!(target instanceof Element) || isSame(last, target)) return 0;

  const place = placeOf(target);
  // A wrong digit is seen and corrected; one that is missing is not expected.
  if (place?.dataset.taps === "type") return 0;

  const isTurnedBack = controlOf(target) === last.control;
  if (isTurnedBack && (place ?? STATES.some((state) => last.control.hasAttribute(state)))) return TWICE_MS;
  // The options of a menu's dish lead back to the menu, and the next choice there lies under the same finger.
  if (place && last.place && (last.place.isConnected || place.matches("[aria-modal=true]"))) return 0;
  // Who knows the way opens a table and touches a category at once. The dish that they touch next is in that one.
  if ([place, last.place].some((each) => each?.dataset.taps === "look")) return TWICE_MS;
  // The last choice takes its dialog with it: it was an end.
  return SEEN_MS;
}

export const drop = (event: Event): void => {
  event.preventDefault();
  event.stopImmediatePropagation();
};

export interface Touched extends Press {
  pointerId: number;
  x: number;
  y: number;
}

let last: Touched | undefined;
/** Those whose click is still to come: a slow browser makes it when the next fingers are down already. */
let unclicked: Touched[] = [];
/** The finger whose press is to do nothing, until another press begins. */
let stray: number | undefined;

/** Does the work of a press that has ended now, though another finger, maybe a stray one, has come down since. */
export function finishPress(press: Touched, work: () => void): void {
  const other = stray;
  last = press;
  stray = undefined;
  work();
  stray = other;
}

/** When somebody last touched or clicked something. */
export const pressedAt = (): number => last?.at ?? 0;

/** Whoever scrolls or types between two presses means both of them. */
export function forgetLastPress(): void {
  last = undefined;
  forgetAim();
}

/** The finger that asked for this element is still where it has come. */
export function isUnderFinger(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  if (!last) return false;
  const { x, y } = last;
  return x > left - NEAR_PX && x < right + NEAR_PX && y > top - NEAR_PX && y < bottom + NEAR_PX;
}

/** By finger and mouse. */
function watchPointers(listen: Listen): void {
  /** A small control beside the one that was pressed, which is still there. */
  const isBeside = ({ control, x, y }: Touched, target: EventTarget | null): boolean =>
    controlOf(target) !== control && control.contains(document.elementFromPoint(x, y));

  /** A touch beside a dialog only closes it. What lies there had shone through, and may be aimed at already. */
  const waitAfter = (press: Press, target: EventTarget | null): number =>
    Math.min(keepsOutFor(press, target), press.control.matches(CONTROL) ? SEEN_MS : TWICE_MS);

  listen("pointerdown", (event) => {
    const { pointerId, clientX: x, clientY: y, timeStamp: at, target } = event;
    const isAtSamePlace = last !== undefined && Math.hypot(x - last.x, y - last.y) < NEAR_PX;
    const isSecond = last && isAtSamePlace && at - last.at < waitAfter(last, target) && !isBeside(last, target);
    unclicked = unclicked.filter((each) => each.pointerId !== pointerId);

    if (isSecond || isUnaimed(event)) {
      stray = pointerId;
      // Not prevented: the browser would leave out the mouse's press, which is where the focus can be held.
      event.stopImmediatePropagation();
      return;
    }

    stray = undefined;
    forgetAim();
    const control = controlOf(target);
    last = control ? { ...pressOn(control, at), pointerId, x, y } : undefined;
    if (last) unclicked.push(last);
  });
  listen("pointerup", (event) => {
    const press = unclicked.find(({ pointerId }) => pointerId === event.pointerId);
    if (event.pointerId === stray) event.stopImmediatePropagation();
    else if (press) press.at = event.timeStamp;
  });
  // A touch that is cancelled has become a scroll.
  for (const type of ["pointercancel", "wheel"] as const) listen(type, forgetLastPress);
  // The drawn keyboard makes an Enter of its own.
  listen("keydown", ({ isTrusted }) => isTrusted && (last = undefined));
  for (const type of ["mousedown", "mouseup"] as const) listen(type, (event) => stray !== undefined && drop(event));
  listen("click", (event) => {
    // By a key, a screen reader or the till itself.
    if (event.detail === 0) return;

    // That of a finger which the browser does not name is the last one's.
    const place = unclicked.findIndex(({ pointerId, at }) => pointerId === event.pointerId || at === event.timeStamp);
    const own = unclicked[place];
    const press = own ?? last;
    const isStray = stray !== undefined && !own;
    if (event.isTrusted) unclicked = own ? unclicked.slice(place + 1) : [];
    // A touch ends on whatever lies there by then: a list may have moved under the finger.
    if (isStray || (press && !isMeant(press, event.target) && !isBeside(press, event.target))) drop(event);
  });
}

/**
 * By Enter, which the browser gives to whatever has the focus by the time that it acts, and by a space that is held
 * down.
 */
function watchKeys(listen: Listen): void {
  let last: Press | undefined;
  for (const type of ["pointerdown", "input"] as const) listen(type, () => void (last = undefined));
  listen("keydown", (event) => {
    const { key, target, timeStamp: at, repeat } = event;
    const control = controlOf(target);
    if ((key !== "Enter" && key !== " ") || !control) last = undefined;
    else if (repeat ? !last || !isSame(last, target) : last && at - last.at < keepsOutFor(last, target)) drop(event);
    else if (!repeat) last = pressOn(control, at);
  });
  listen("keypress", (event) => {
    if (event.key === "Enter" && last && controlOf(event.target) !== last.control) drop(event);
  });
}

/**
 * A press belongs to what it began on. Where another control has come under the finger, the next press there does
 * nothing for a good second, nor does Enter on what got the focus by that same key: it would pay, delete or order what
 * is there now.
 *
 * Some places say on their container that their taps are meant, however fast they come: `data-taps="choose"` where one
 * choice leads to the next, `data-taps="look"` where a choice only shows something else, also just after an end, and
 * `data-taps="type"` on the keys of a pad, whatever was pressed before.
 *
 * To be called before anybody else listens.
 */
export function keepStrayPressesOut(): () => void {
  const ending = new AbortController();
  const listen: Listen = (type, listener) =>
    window.addEventListener(type, listener, { capture: true, passive: type === "wheel", signal: ending.signal });

  watchPointers(listen);
  watchKeys(listen);
  listen("click", countClick);
  // Whoever stays on a dish asks for no menu of its picture, which would lie over the till. A field has "Paste" there.
  listen("contextmenu", (event) => {
    const control = controlOf(event.target);
    if (event.pointerType === "touch" && control?.matches(CONTROL) && !control.matches("input, textarea"))
      event.preventDefault();
  });
  // Whoever scrolls over an amount means the page: the browser would count the field up or down.
  listen("wheel", ({ target }) => {
    if (target instanceof HTMLInputElement && target.type === "number" && target === document.activeElement)
      target.blur();
  });
  return () => ending.abort();
}
