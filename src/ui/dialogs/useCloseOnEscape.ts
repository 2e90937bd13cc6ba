import { useEffect, useEffectEvent } from "react";
import { topDialog } from "./topDialog";

/** Escape closes the dialog with this id, unless another one stands over it: the key is meant for that one. */
export function useCloseOnEscape(id: string, onClose: (() => void) | undefined): void {
  const isShown = onClose !== undefined;
  const close = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.defaultPrevented) return;
    if (topDialog()?.id !== id) return;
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
