import { type MouseEvent, type PointerEvent, type ReactNode, type SyntheticEvent, useRef } from "react";
import { createPortal } from "react-dom";
import { useFloatingPlace } from "../page/floatingPlace";
import { useFootClearance } from "./useFootClearance";

export interface DialogLayerProps {
  className: string;
  /** A tap beside the dialog. Without it such a tap does nothing. */
  onDismiss?: () => void;
  children: ReactNode;
}

const stop = (event: SyntheticEvent) => event.stopPropagation();

/**
 * The dimmed layer under a dialog. It hangs on the page itself, so that no scrolling or clipped panel cuts it,
 * and keeps its taps and submissions from the row or form that happens to hold the dialog's element.
 */
export function DialogLayer({ className, onDismiss, children }: DialogLayerProps) {
  const layer = useRef<HTMLDivElement>(null);
  const { isReached, place } = useFootClearance(layer);
  useFloatingPlace({ coversPage: true, ...place });
  const pressedInside = useRef(false);

  const onPointerDown = (event: PointerEvent) => {
    event.stopPropagation();
    pressedInside.current = event.target !== event.currentTarget;
  };

  const onClick = (event: MouseEvent) => {
    event.stopPropagation();
    // Selecting a text and letting go beside the dialog also ends as a click on the layer.
    if (event.target === event.currentTarget && !pressedInside.current) onDismiss?.();
    pressedInside.current = false;
  };

  return createPortal(
    // The layer is a convenience for fingers: the keyboard has the dialog's own buttons.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions
    <div
      ref={layer}
      data-dialog-layer
      data-reaches-foot={isReached ? "" : undefined}
      className={className}
      onPointerDown={onPointerDown}
      onClick={onClick}
      onSubmit={stop}
    >
      {children}
    </div>,
    document.body,
  );
}
