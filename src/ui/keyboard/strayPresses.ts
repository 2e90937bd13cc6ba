/** After an end or a beginning: so long it takes to see what has come there since, and to aim at it. */
const SEEN_MS = 1200;
/** Two taps of one gesture, of which the second would turn back what the first has chosen. */
const TWICE_MS = 500;
/** As far as a finger strays that taps twice at one place. */
const NEAR_PX = 24;
/** So long a finger is on its way to what it has seen. */
const AIMED_MS = 400;
const CONTROL =
  "button, a[href], input, select, textarea, label, summary, [role=button], [role=tab], [role=option], [role=radio], [role=checkbox], [role=switch]";

type Listen = <K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) => void;

interface Press {
  control: Element;
  meaning: string | null;
  /** Where people choose or type. */
  place: HTMLElement | null;
  /** How often somebody had chosen what to look at. */
  looks: number;
  /** Its end: only then does a button do its work. */
  at: number;
}

export const controlOf = (target: EventTarget | null): Element | null =>
  target instanceof Element ? (target.closest(CONTROL) ?? target) : null;

const placeOf = (target: Element): HTMLElement | null => target.closest<HTMLElement>("[data-taps]");

/** What a second tap would turn back: a fold, a choice, a switch. */
const STATES = ["aria-expanded", "aria-pressed", "aria-checked"];

/** How often a press has set a button to work. By the second tap it may be ready again, and would do it twice. */
const runs = new WeakMap<EventTarget, number>();

/**
 * A button may stay the same element, with the focus on it, and come to mean something else: `data-meaning` says so
 * where its state does not, and stays the same where each tap counts one more. A category is shown by each tap on it,
 * also by one that began while it was still open.
 */
function meaningOf(control: Element): string | null {
  const said = control.getAttribute("data-meaning");
  if (said !== null || !(control instanceof HTMLButtonElement) || placeOf(control)?.dataset.taps === "look")
    return said;
  return [...STATES.map((state) => control.getAttribute(state)), runs.get(control)].join();
}

function countRuns(listen: Listen): void {
  listen("click", ({ target }) => {
    const control = controlOf(target);
    // Whoever works on it has said so by then. Where people choose, each tap is one more.
    if (control instanceof HTMLButtonElement && !placeOf(control))
      setTimeout(() => control.disabled && runs.set(control, (runs.get(control) ?? 0) + 1));
  });
}

let looks = 0;

export const pressOn = (control: Element, at: number): Press => ({
  control,
  meaning: meaningOf(control),
  place: placeOf(control),
  looks,
  at,
});

/** There is nothing to press, and no choice will come there. */
export const liesOnNothing = ({ control, place }: Press): boolean => !place && !control.matches(CONTROL);

export const isSame = ({ control, meaning }: Press, target: EventTarget | null): boolean =>
  controlOf(target) === control && meaningOf(control) === meaning;

/**
 * Who knows the way touches a dish of a category while the other thumb still leaves that category, or before the page
 * has drawn it: they mean what comes there.
 */
export const isMeant = (press: Press, target: EventTarget | null): boolean =>
  isSame(press, target) ||
  (press.looks !== looks &&
    press.place?.dataset.taps === "choose" &&
    target instanceof Element &&
    placeOf(target) === press.place);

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
  former = [];
}

/** The finger that asked for this element is still where it has come. */
export function isUnderFinger(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  if (!last) return false;
  const { x, y } = last;
  return x > left - NEAR_PX && x < right + NEAR_PX && y > top - NEAR_PX && y < bottom + NEAR_PX;
}

interface Place {
  control: Element;
  box: DOMRect;
}

/** Where the controls were that have moved or left since, and what lay over them, as the bar below over a list. */
let former: { at: number; places: (Place & { over: Element[] })[] }[] = [];

const controlsIn = (root: ParentNode): Place[] =>
  [...root.querySelectorAll(CONTROL)].map((control) => ({ control, box: control.getBoundingClientRect() }));

/** Whether the control is what one sees in the middle of where it lies, or of its part in the other box. */
function isSeen({ control, box }: Place, other = box): boolean {
  const [left, right] = [Math.max(box.left, other.left), Math.min(box.right, other.right)];
  const [top, bottom] = [Math.max(box.top, other.top), Math.min(box.bottom, other.bottom)];
  if (right <= left || bottom <= top) return false;
  return control.contains(document.elementFromPoint((left + right) / 2, (top + bottom) / 2));
}

/**
 * To be called before the controls in this element move or leave by themselves: who is aiming at one of them does not
 * press what comes in its place.
 */
export function keepAim(within: Element | null | undefined): void {
  if (!within) return;

  const at = performance.now();
  const others = controlsIn(document).filter(({ control }) => !within.contains(control));
  const places = controlsIn(within)
    // Nobody aims at what a dialog covers: its own controls lie there.
    .filter((place) => isSeen(place))
    .map((place) => ({
      ...place,
      over: others.filter((other) => isSeen(other, place.box)).map(({ control }) => control),
    }));

  former = [...former.filter((each) => at - each.at < AIMED_MS), { at, places }];
}

/** It has come under a finger that was on its way to another control. */
const isUnaimed = ({ target, clientX: x, clientY: y, timeStamp }: PointerEvent): boolean =>
  former.some(({ at, places }) => {
    if (timeStamp - at > AIMED_MS) return false;
    const there = places.filter(({ box }) => x > box.left && x < box.right && y > box.top && y < box.bottom);
    const pressed = controlOf(target);

    return (
      there.length > 0 &&
      !there.some(({ control, over }) => control === pressed || over.some((each) => each === pressed))
    );
  });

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
    former = [];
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
    else if (event.target instanceof Element && placeOf(event.target)?.dataset.taps === "look") looks += 1;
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
  countRuns(listen);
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
