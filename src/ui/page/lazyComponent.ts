import type { ComponentType } from "react";

interface LazyState<Props> {
  component?: ComponentType<Props>;
  failed: boolean;
}

/** A component whose code is fetched on first use and stays loaded for the life of the page. */
export interface LazyComponent<Props = object> {
  /** Fetches the code unless it is there. A failure is kept in the state, to be tried again by the next call. */
  load: () => Promise<boolean>;
  getState: () => LazyState<Props>;
  subscribe: (listener: () => void) => () => void;
}

/**
 * React's own `lazy` throws a failed fetch at the nearest error screen and never tries again: a till that
 * loses its network between two pages would lose the whole application.
 */
export function lazyComponent<Props = object>(fetchCode: () => Promise<ComponentType<Props>>): LazyComponent<Props> {
  let state: LazyState<Props> = { failed: false };
  let loading: Promise<boolean> | undefined;
  const listeners = new Set<() => void>();

  const change = (next: LazyState<Props>) => {
    state = next;
    for (const listener of listeners) listener();
  };

  const fetchOnce = async () => {
    try {
      change({ component: await fetchCode(), failed: false });
      return true;
    } catch {
      change({ failed: true });
      return false;
    } finally {
      loading = undefined;
    }
  };

  return {
    load: () => {
      if (state.component) return Promise.resolve(true);

      if (!loading) {
        if (state.failed) change({ failed: false });
        loading = fetchOnce();
      }

      return loading;
    },
    getState: () => state,
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
