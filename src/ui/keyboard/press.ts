export const CONTROL =
  "button, a[href], input, select, textarea, label, summary, [role=button], [role=tab], [role=option], [role=radio], [role=checkbox], [role=switch]";

/** What somebody has pressed, and what that meant. */
export interface Press {
  control: Element;
  meaning: string | null;
  /** Where people choose or type. */
  place: HTMLElement | null;
  looks: number;
  /** Its end: only then does a button do its work. */
  at: number;
}

export const controlOf = (target: EventTarget | null): Element | null =>
  target instanceof Element ? (target.closest(CONTROL) ?? target) : null;

export const placeOf = (target: Element): HTMLElement | null => target.closest<HTMLElement>("[data-taps]");

/** What a second tap would turn back: a fold, a choice, a switch. */
export const STATES = ["aria-expanded", "aria-pressed", "aria-checked"];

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

/** How often somebody has chosen what to look at. */
let looks = 0;

/** To be told of each click that does its work. */
export function countClick({ target }: Event): void {
  const control = controlOf(target);
  const place = control && placeOf(control);
  if (place?.dataset.taps === "look") looks += 1;
  // Whoever works on it has said so by then. Where people choose, each tap is one more.
  else if (control instanceof HTMLButtonElement && !place)
    setTimeout(() => control.disabled && runs.set(control, (runs.get(control) ?? 0) + 1));
}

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
 * has drawn it: they mean what comes there, also in the room that the parts of the category before have left.
 */
export function isMeant(press: Press, target: EventTarget | null): boolean {
  if (isSame(press, target)) return true;

  const place = target instanceof Element ? placeOf(target) : null;
  if (press.looks === looks || place?.dataset.taps !== "choose") return false;
  return press.place === place || (place.contains(press.place) && !press.control.isConnected);
}
