import { type RefObject, useEffect, useRef } from "react";

/** The field of a dialog that typing goes into from the start, with what it holds selected. */
export function useOpeningFocus<T extends HTMLInputElement | HTMLTextAreaElement = HTMLInputElement>(
  isWanted = true,
): RefObject<T | null> {
  const field = useRef<T>(null);
  const hasOpened = useRef(false);
  useEffect(() => {
    if (!isWanted) hasOpened.current = false;
    // It comes back from under a lock with what was typed: selected, the next key would replace all of it.
    if (!isWanted || hasOpened.current) return;
    // The press that opened the dialog still has to end: it would take the focus away again.
    const timer = setTimeout(() => {
      hasOpened.current = true;
      field.current?.focus({ preventScroll: true });
      field.current?.select();
    });

    return () => clearTimeout(timer);
  }, [isWanted]);
  return field;
}
