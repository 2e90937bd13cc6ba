import { type RefObject, useLayoutEffect } from "react";
import { topDialog } from "../dialogs/topDialog";

/** Below the page's header. */
const USUAL_TOP = 76;
const GAP = 8;
/** The line with a dialog's title and its cross. */
const HEAD = 60;

interface Box {
  top: number;
  left: number;
  right: number;
}

/**
 * Where the messages begin, so that they leave the head of an open dialog free: above the dialog, else under its head.
 */
export function columnTop(column: Omit<Box, "top"> & { height: number }, dialog: Box | undefined): number {
  if (!dialog || column.right <= dialog.left || column.left >= dialog.right) return USUAL_TOP;
  if (USUAL_TOP + column.height <= dialog.top || USUAL_TOP >= dialog.top + HEAD) return USUAL_TOP;
  const above = dialog.top - GAP - column.height;
  return above >= GAP ? above : dialog.top + HEAD + GAP;
}

/** Where the dialog stands once it has come in: it grows a little on its way. */
function boxOf(dialog: HTMLElement): Box {
  const { top, left } = dialog.offsetParent?.getBoundingClientRect() ?? { top: 0, left: 0 };
  const start = left + dialog.offsetLeft;

  return {
    top: top + dialog.offsetTop - (dialog.offsetParent?.scrollTop ?? 0),
    left: start,
    right: start + dialog.offsetWidth,
  };
}

/** Sets `--toasts-top` of the column while there are messages. */
export function useColumnTop(column: RefObject<HTMLElement | null>, hasMessages: boolean): void {
  useLayoutEffect(() => {
    const element = column.current;
    if (!element || !hasMessages) return;

    let dialog: HTMLElement | undefined;

    const place = () => {
      const top = topDialog();

      if (top !== dialog) {
        if (dialog) sizes.unobserve(dialog);
        if (top) sizes.observe(top);
        dialog = top;
      }

      const { left, right } = element.getBoundingClientRect();
      element.style.setProperty(
        "--toasts-top",
        `${columnTop({ left, right, height: element.offsetHeight }, top && boxOf(top))}px`,
      );
    };

    const sizes = new ResizeObserver(place);
    sizes.observe(element);
    // Every dialog hangs on the page itself.
    const dialogs = new MutationObserver(place);
    dialogs.observe(document.body, { childList: true });
    window.addEventListener("resize", place);
    place();

    return () => {
      sizes.disconnect();
      dialogs.disconnect();
      window.removeEventListener("resize", place);
    };
  }, [column, hasMessages]);
}
