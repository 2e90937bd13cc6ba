import { type RefObject, useEffect, useRef } from "react";

/** The field of a dialog that typing goes into from the start, with what it holds selected. */
export function useOpeningFocus<T extends HTMLInputElement | HTMLTextAreaElement = HTMLInputElement>(
  isWanted = true,
): RefObject<T | null> {
  const field = useRef<T>(null);
  useEffect(() => {
    if (!isWanted) return;
    // The press that opened the dialog still has to end: it would take the focus away again.
    const timer = setTimeout(() => {
      field.current?.focus({ preventScroll: true });
      field.current?.select();
    });

    return () => clearTimeout(timer);
  }, [isWanted]);
  return field;
}
