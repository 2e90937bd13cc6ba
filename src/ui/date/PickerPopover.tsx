import { type ReactNode, type RefObject, useCallback, useLayoutEffect, useRef, useState } from "react";
import { DialogLayer } from "../dialogs/DialogLayer";
import { useEscapeKey } from "../dialogs/useEscapeKey";
import { useFocusTrap } from "../dialogs/useFocusTrap";

const GAP = 6;
const EDGE = 8;

export interface PickerPopoverProps {
  /** The field's button. */
  anchor: RefObject<HTMLElement | null>;
  label: string;
  onClose: () => void;
  children: ReactNode;
}

interface Place {
  left: number;
  top: number;
  maxHeight: number;
}

/** Under the field, or above it where there is more room; never beyond the screen. */
function placeNear(anchor: HTMLElement, panel: HTMLElement): Place {
  const field = anchor.getBoundingClientRect();
  const { clientWidth: width, clientHeight: height } = document.documentElement;
  const below = height - field.bottom - GAP - EDGE;
  const above = field.top - GAP - EDGE;
  const goesBelow = panel.scrollHeight <= below || below >= above;
  // A panel that fits neither below nor above may cover its field: better than a list to scroll.
  const maxHeight = Math.min(panel.scrollHeight + 2, height - 2 * EDGE);
  const top = goesBelow ? field.bottom + GAP : field.top - GAP - maxHeight;
  const left = document.documentElement.dir === "rtl" ? field.right - panel.offsetWidth : field.left;

  return {
    left: Math.max(EDGE, Math.min(left, width - panel.offsetWidth - EDGE)),
    top: Math.max(EDGE, Math.min(top, height - maxHeight - EDGE)),
    maxHeight,
  };
}

/** The panel that a date or time field opens. A tap beside it or Escape closes it, and does nothing else. */
export function PickerPopover({ anchor, label, onClose, children }: PickerPopoverProps) {
  const panel = useRef<HTMLDivElement>(null);
  const trap = useFocusTrap();
  const [place, setPlace] = useState<Place>();
  const attach = useCallback(
    (element: HTMLDivElement | null) => {
      panel.current = element;
      return trap(element);
    },
    [trap],
  );

  useLayoutEffect(() => {
    const element = panel.current;
    const field = anchor.current;
    if (!element || !field) return;

    const update = () => setPlace(placeNear(field, element));
    update();
    const observer = new ResizeObserver(update);
    observer.observe(element);
    window.addEventListener("resize", update);
    window.addEventListener("scroll", update, true);

    return () => {
      observer.disconnect();
      window.removeEventListener("resize", update);
      window.removeEventListener("scroll", update, true);
    };
  }, [anchor]);

  useEscapeKey(onClose);

  return (
    <DialogLayer className="fixed inset-0 z-85" onDismiss={onClose}>
      <div
        ref={attach}
        role="dialog"
        aria-label={label}
        // Placed before it is painted. Hidden until then, it could not take the focus, and Tab would go on behind it.
        style={place}
        className="absolute w-max max-w-[calc(100vw-16px)] overflow-y-auto overscroll-contain rounded-lg border border-border bg-surface text-main shadow-float outline-none animate-scale-in"
      >
        {children}
      </div>
    </DialogLayer>
  );
}
