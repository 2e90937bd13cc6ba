import { useCallback, useLayoutEffect, useRef } from "react";

/**
 * A function that stays the same and calls the latest one given. The tiles compare what they are given: with a new
 * function at each tap, the whole catalogue would be drawn again.
 */
export function useLatestCallback<Args extends unknown[]>(
  callback: ((...args: Args) => void) | undefined,
): (...args: Args) => void {
  const latest = useRef(callback);
  useLayoutEffect(() => {
    latest.current = callback;
  });
  return useCallback((...args: Args) => latest.current?.(...args), []);
}
