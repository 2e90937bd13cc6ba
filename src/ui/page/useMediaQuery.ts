import { useCallback, useSyncExternalStore } from "react";

/** A phone held sideways, as the style sheets' `sideways` has it. */
export const SIDEWAYS_PHONE = "(max-height: 30rem) and (min-width: 40rem) and (max-width: 61rem)";

/** Whether the screen meets the condition now. */
export function useMediaQuery(condition: string): boolean {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const query = window.matchMedia(condition);
      query.addEventListener("change", onChange);
      return () => query.removeEventListener("change", onChange);
    },
    [condition],
  );

  return useSyncExternalStore(subscribe, () => window.matchMedia(condition).matches);
}
