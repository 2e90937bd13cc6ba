import { isKeyboardTrackedField, isPopupEligibleField, isTouchEditingDevice, type TextField } from "./fields";
import {
  cancelPlannedScrolls,
  createInsetMeter,
  findScrollParent,
  planScrollIntoView,
  setKeyboardInset,
} from "./keyboardInset";

const TAP_TRAVEL = 12;
const TAP_SCROLL = 2;
const LONGEST_TAP_MS = 800;
const FOCUS_OF_TAP_MS = 900;
const CLICK_OF_TAP_MS = 500;
const FOCUS_SETTLES_MS = 80;

interface PendingTap {
  field: TextField;
  pointerId: number;
  x: number;
  y: number;
  startedAt: number;
  scroller: Element;
  scrollLeft: number;
  scrollTop: number;
  moved: boolean;
}

function fieldOf(event: Event): TextField | undefined {
  const field = event.target instanceof Element ? event.target.closest("input, textarea") : null;
  return isPopupEligibleField(field) ? field : undefined;
}

const hasMoved = (tap: PendingTap, event: PointerEvent) =>
  Math.abs(event.clientX - tap.x) > TAP_TRAVEL ||
  Math.abs(event.clientY - tap.y) > TAP_TRAVEL ||
  Math.abs(tap.scroller.scrollLeft - tap.scrollLeft) > TAP_SCROLL ||
  Math.abs(tap.scroller.scrollTop - tap.scrollTop) > TAP_SCROLL;

const take = (event: Event) => {
  event.preventDefault();
  event.stopPropagation();
};

/** Opens the field editor for a tap on a text field, but not for a scroll, a long press or a mouse. */
export function watchFieldTaps(open: (field: TextField) => void): () => void {
  const meter = createInsetMeter();
  let tap: PendingTap | undefined;
  let lastTapped: { field: TextField; at: number; opened: boolean } | undefined;
  let focused: HTMLElement | undefined;
  let settling: ReturnType<typeof setTimeout> | undefined;

  const updateInset = () => meter.update(focused !== undefined);

  const onResize = () => {
    meter.resized(focused !== undefined);
    updateInset();
  };

  const openFor = (field: TextField) => {
    lastTapped = { field, at: Date.now(), opened: true };
    open(field);
  };

  const onPointerDown = (event: PointerEvent) => {
    tap = undefined;
    const field = fieldOf(event);
    lastTapped = field && { field, at: Date.now(), opened: false };
    const isOtherMouseButton = event.pointerType === "mouse" && event.button !== 0;
    if (!field || !isTouchEditingDevice() || isOtherMouseButton) return;

    const scroller = findScrollParent(field);
    tap = {
      field,
      pointerId: event.pointerId,
      x: event.clientX,
      y: event.clientY,
      startedAt: Date.now(),
      scroller,
      scrollLeft: scroller.scrollLeft,
      scrollTop: scroller.scrollTop,
      moved: false,
    };
  };

  const onPointerMove = (event: PointerEvent) => {
    if (tap?.pointerId === event.pointerId && hasMoved(tap, event)) tap.moved = true;
  };

  const onPointerUp = (event: PointerEvent) => {
    if (tap?.pointerId !== event.pointerId) return;

    const ended = tap;
    tap = undefined;
    const isTap = !ended.moved && !hasMoved(ended, event) && Date.now() - ended.startedAt <= LONGEST_TAP_MS;
    if (!isTap) lastTapped = undefined;
    if (!isTap || !ended.field.isConnected) return;

    take(event);
    openFor(ended.field);
  };

  const onPointerCancel = (event: PointerEvent) => {
    if (tap?.pointerId === event.pointerId) tap = undefined;
  };

  const onClick = (event: MouseEvent) => {
    if (lastTapped?.opened && fieldOf(event) === lastTapped.field && Date.now() - lastTapped.at < CLICK_OF_TAP_MS)
      take(event);
  };

  const onFocusIn = (event: FocusEvent) => {
    const { target } = event;
    const isOfTap =
      isPopupEligibleField(target) &&
      isTouchEditingDevice() &&
      lastTapped?.field === target &&
      Date.now() - lastTapped.at < FOCUS_OF_TAP_MS;

    // While the finger is still down the tap may yet turn into a long press, which leaves the field to the system.
    if (isOfTap && !tap) {
      if (!lastTapped?.opened) openFor(target);
      return;
    }

    if (!isKeyboardTrackedField(target)) return;

    focused = target;

    if (target.dataset.keyboardEditor !== "true") {
      meter.grow();
      planScrollIntoView();
    }

    updateInset();
  };

  const onFocusOut = () => {
    // A button that loses the focus changes nothing, and measuring the window would lay the page out anew at every tap.
    if (!focused) return;
    clearTimeout(settling);
    settling = setTimeout(() => {
      focused = isKeyboardTrackedField(document.activeElement) ? document.activeElement : undefined;
      updateInset();
    }, FOCUS_SETTLES_MS);
  };

  const ending = new AbortController();
  const { signal } = ending;
  const first = { capture: true, signal };
  window.addEventListener("pointerdown", onPointerDown, first);
  window.addEventListener("pointermove", onPointerMove, first);
  window.addEventListener("pointerup", onPointerUp, first);
  window.addEventListener("pointercancel", onPointerCancel, first);
  window.addEventListener("click", onClick, first);
  window.addEventListener("focusin", onFocusIn, first);
  window.addEventListener("focusout", onFocusOut, first);
  window.addEventListener("resize", onResize, { signal });
  window.visualViewport?.addEventListener("resize", onResize, { signal });
  window.visualViewport?.addEventListener("scroll", updateInset, { signal });

  return () => {
    ending.abort();
    clearTimeout(settling);
    cancelPlannedScrolls();
    setKeyboardInset(0);
  };
}
