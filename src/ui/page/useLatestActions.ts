import { useLayoutEffect, useRef, useState } from "react";

// oxlint-disable-next-line typescript/no-explicit-any -- `unknown` would refuse every real function
type Actions = Record<string, (...values: any[]) => unknown>;

/**
 * The same functions on every drawing, each doing what the latest one does: rows of a long list that are given them are
 * drawn again only when they themselves have changed.
 */
export function useLatestActions<T extends Actions>(actions: T): T {
  const latest = useRef(actions);
  useLayoutEffect(() => {
    latest.current = actions;
  });
  const [stable] = useState(
    () =>
      Object.fromEntries(
        Object.keys(actions).map((name) => [name, (...values: unknown[]) => latest.current[name]?.(...values)]),
      ) as T,
  );

  return stable;
}
