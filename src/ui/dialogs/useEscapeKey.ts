import { useEffect, useEffectEvent } from "react";

/** What stands over dialogs and screens now: the key closes the latest one alone. */
const open: Array<(event: KeyboardEvent) => void> = [];

/** Closes what stands over a dialog or screen, which must not close with it. Undefined while nothing does. */
export function useEscapeKey(onEscape: (() => void) | undefined): void {
  const isOpen = onEscape !== undefined;
  const close = useEffectEvent(() => onEscape?.());

  useEffect(() => {
    if (!isOpen) return;

    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || open.at(-1) !== onKeyDown) return;
      event.stopPropagation();
      close();
    };

    open.push(onKeyDown);
    window.addEventListener("keydown", onKeyDown, true);

    return () => {
      open.splice(open.indexOf(onKeyDown), 1);
      window.removeEventListener("keydown", onKeyDown, true);
    };
  }, [isOpen]);
}
