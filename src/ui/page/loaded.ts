import { createStore } from "zustand/vanilla";

export interface LoadedState<T> {
  /** What `value` and `error` answer. */
  question?: string;
  /** Undefined until an answer came: "nothing there" is an answer, "could not read" is none. */
  value?: T;
  error?: unknown;
  isLoading: boolean;
}

/** What was read from the server. The answer to the latest question wins, however late the others come. */
export function createLoaded<T>() {
  const store = createStore<LoadedState<T>>()(() => ({ isLoading: true }));
  let turn = 0;
  let changes = 0;

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    ask: async (question: string, load: () => Promise<T>): Promise<void> => {
      turn += 1;
      const mine = turn;
      store.setState({ isLoading: true });

      try {
        let known: number;
        let value: T;

        do {
          known = changes;
          value = await load();
          // Read before this screen's own change was saved, the answer would undo it.
        } while (mine === turn && known !== changes);

        if (mine === turn) store.setState({ question, value, error: undefined, isLoading: false });
      } catch (error) {
        if (mine !== turn) return;
        const { question: answered, value } = store.getState();
        store.setState(
          {
            question,
            value: answered === question ? value : undefined,
            error: error ?? new Error(question),
            isLoading: false,
          },
          true,
        );
      }
    },
    peek: () => store.getState().value,
    /** Nobody waits for the answer any more. */
    forget: () => {
      turn += 1;
    },
    /** What this screen has just saved itself. */
    change: (update: (value: T) => T) => {
      changes += 1;
      const { value } = store.getState();
      if (value !== undefined) store.setState({ value: update(value) });
    },
  };
}
