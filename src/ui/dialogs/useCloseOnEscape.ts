import { useEffect, useEffectEvent } from "react";
import { topDialog } from "./topDialog";

/**
 * Escape closes the dialog with this id, unless another one stands over it: the key is meant for that one. Where it may
 * not close, the key is left to the field that has the focus, such as a search.
 */
export function useCloseOnEscape(id: string, onClose: (() => void) | undefined, mayClose: () => boolean): void {
  const isShown = onClose !== undefined;
  const close = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.defaultPrevented) return;
    if (topDialog()?.id !== id || !mayClose()) return;
    event.preventDefault();
    onClose?.();
  });

  useEffect(() => {
    if (!isShown) return;
    const listener = (event: KeyboardEvent) => close(event);
    document.addEventListener("keydown", listener);
    return () => document.removeEventListener("keydown", listener);
  }, [isShown]);
}
