/** So soon after a press nobody has seen what came there since, let alone aimed at it. */
const AGAIN_MS = 500;
/** As far as a finger strays that taps twice at one place. */
const NEAR_PX = 24;
const CONTROL =
  "button, a[href], input, select, textarea, label, summary, [role=button], [role=tab], [role=option], [role=radio], [role=checkbox], [role=switch]";

type Listen = <K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) => void;

interface Press {
  pointerId: number;
  control: Element;
  meaning: string | null;
  x: number;
  y: number;
  /** Its end: only then does a button do its work. */
  at: number;
}

const controlOf = (target: EventTarget | null): Element | null =>
  target instanceof Element ? (target.closest(CONTROL) ?? target) : null;

/** What a second tap would turn back: a fold, a choice, a switch. */
const STATES = ["aria-expanded", "aria-pressed", "aria-checked"];

/** How often a press has set a button to work. By the second tap it may be ready again, and would do it twice. */
const runs = new WeakMap<EventTarget, number>();

/**
 * A button may stay the same element, with the focus on it, and come to mean something else: `data-meaning` says so
 * where its state does not, and stays the same where each tap counts one more.
 */
function meaningOf(target: EventTarget | null): string | null {
  if (!(target instanceof Element)) return null;
  const said = target.getAttribute("data-meaning");
  if (said !== null || !(target instanceof HTMLButtonElement)) return said;
  return [...STATES.map((state) => target.getAttribute(state)), runs.get(target)].join();
}

function countRuns(listen: Listen): void {
  listen("click", ({ target }) => {
    const control = controlOf(target);
    // Whoever works on it has said so by then.
    if (control instanceof HTMLButtonElement)
      setTimeout(() => control.disabled && runs.set(control, (runs.get(control) ?? 0) + 1));
  });
}

/** Who has touched their name types their code by heart: its first digit may lie where the name was. */
const isTypedAtOnce = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest("[data-typed-at-once]") !== null;

/** Not so when what was pressed has gone, and something else lies there. */
function isFor(target: EventTarget | null, { control, meaning, x, y }: Press): boolean {
  if (controlOf(target) === control) return meaningOf(control) === meaning;
  return control.contains(document.elementFromPoint(x, y));
}

const isSecondTap = ({ x, y, at }: Press, { clientX, clientY, timeStamp }: PointerEvent): boolean =>
  timeStamp - at < AGAIN_MS && Math.hypot(clientX - x, clientY - y) < NEAR_PX;

const drop = (event: Event) => {
  event.preventDefault();
  event.stopImmediatePropagation();
};

/** By finger and mouse. */
function watchPointers(listen: Listen): void {
  let last: Press | undefined;
  let stray: number | undefined;
  listen("pointerdown", (event) => {
    const { pointerId, clientX: x, clientY: y, timeStamp: at, target } = event;

    if (last && isSecondTap(last, event) && !isFor(target, last) && !isTypedAtOnce(target)) {
      stray = pointerId;
      // Not prevented: the browser would leave out the mouse's press, which is where the focus can be held.
      event.stopImmediatePropagation();
      return;
    }

    stray = undefined;
    const control = controlOf(target);
    last = control ? { pointerId, control, meaning: meaningOf(control), x, y, at } : undefined;
  });
  listen("pointerup", (event) => {
    if (event.pointerId === stray) event.stopImmediatePropagation();
    else if (event.pointerId === last?.pointerId) last.at = event.timeStamp;
  });
  // Whoever scrolls or types between two presses means both of them. A touch that is cancelled has become a scroll.
  for (const type of ["pointercancel", "wheel"] as const) listen(type, () => void (last = undefined));
  // The drawn keyboard makes an Enter of its own.
  listen("keydown", ({ isTrusted }) => isTrusted && (last = undefined));
  for (const type of ["mousedown", "mouseup"] as const) listen(type, (event) => stray !== undefined && drop(event));
  listen("click", (event) => {
    // By a key, a screen reader or the till itself.
    if (event.detail === 0) return;
    // A touch ends on whatever lies there by then: a list may have moved under the finger.
    if (stray !== undefined || (last && !isFor(event.target, last))) drop(event);
  });
}

/**
 * By Enter, which the browser gives to whatever has the focus by the time that it acts, and by a space that is held
 * down.
 */
function watchKeys(listen: Listen): void {
  let last: { target: EventTarget | null; meaning: string | null; at: number } | undefined;
  for (const type of ["pointerdown", "input"] as const) listen(type, () => void (last = undefined));
  listen("keydown", (event) => {
    const { key, target, timeStamp: at, repeat } = event;
    const isElsewhere = target !== last?.target || meaningOf(target) !== last.meaning;
    const isUnaimed = repeat || (last !== undefined && at - last.at < AGAIN_MS);
    if (key !== "Enter" && key !== " ") last = undefined;
    else if (isElsewhere && isUnaimed) drop(event);
    else if (!repeat) last = { target, meaning: meaningOf(target), at };
  });
  listen("keypress", (event) => {
    if (event.key === "Enter" && last && event.target !== last.target) drop(event);
  });
}

/**
 * A press belongs to what it began on. The second one of a double tap does nothing where another control has come under
 * the finger, nor does Enter on what got the focus by that same key: it would pay, delete or order what is there now.
 * To be called before anybody else listens.
 */
export function keepStrayPressesOut(): () => void {
  const ending = new AbortController();
  const listen: Listen = (type, listener) =>
    window.addEventListener(type, listener, { capture: true, passive: type === "wheel", signal: ending.signal });

  watchPointers(listen);
  watchKeys(listen);
  countRuns(listen);
  // Whoever scrolls over an amount means the page: the browser would count the field up or down.
  listen("wheel", ({ target }) => {
    if (target instanceof HTMLInputElement && target.type === "number" && target === document.activeElement)
      target.blur();
  });
  return () => ending.abort();
}
