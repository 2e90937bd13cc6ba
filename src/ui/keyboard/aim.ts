import { CONTROL, controlOf } from "./press";

/** So long a finger is on its way to what it has seen. */
const AIMED_MS = 400;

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

/** They have pressed something since, or scrolled. */
export const forgetAim = (): void => void (former = []);

/** It has come under a finger that was on its way to another control. */
export const isUnaimed = ({ target, clientX: x, clientY: y, timeStamp }: PointerEvent): boolean =>
  former.some(({ at, places }) => {
    if (timeStamp - at > AIMED_MS) return false;
    const there = places.filter(({ box }) => x > box.left && x < box.right && y > box.top && y < box.bottom);
    const pressed = controlOf(target);

    return (
      there.length > 0 &&
      !there.some(({ control, over }) => control === pressed || over.some((each) => each === pressed))
    );
  });
