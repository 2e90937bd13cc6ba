import { useCallback, useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { createLoaded } from "./loaded";

export interface Loaded<T> {
  /** Undefined until an answer came. Never write `value ?? []` on a screen: a failure would look like "nothing". */
  value: T | undefined;
  /** Why the last reading failed. With a `value`, that one may be out of date. */
  error: unknown;
  isLoading: boolean;
  reload: () => void;
  /** The value at this moment, for what runs between two drawings. */
  peek: () => T | undefined;
  /** Lays over the value what this screen has just saved. */
  change: (update: (value: T) => T) => void;
}

interface LoadedOptions {
  /** Shows the answer to the last question until the next one is there: for lists that are searched or paged. */
  keepsLast?: boolean;
}

/** Reads from the server whenever the question changes. A late answer never replaces a newer one. */
export function useLoaded<T>(
  question: string,
  load: () => Promise<T>,
  { keepsLast = false }: LoadedOptions = {},
): Loaded<T> {
  const [loaded] = useState(() => createLoaded<T>());
  const [turn, setTurn] = useState(0);
  const state = useSyncExternalStore(loaded.subscribe, loaded.getState);
  const loadNow = useEffectEvent(load);
  useEffect(() => {
    void loaded.ask(question, () => loadNow());
    return loaded.forget;
  }, [loaded, question, turn]);
  const reload = useCallback(() => setTurn((current) => current + 1), []);
  const isAnswered = state.question === question;

  return {
    value: isAnswered || keepsLast ? state.value : undefined,
    error: isAnswered && !state.isLoading ? state.error : undefined,
    isLoading: !isAnswered || state.isLoading,
    reload,
    peek: loaded.peek,
    change: loaded.change,
  };
}
