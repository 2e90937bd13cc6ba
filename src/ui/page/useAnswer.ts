import { useEffect, useEffectEvent, useState } from "react";

export interface Answer<T> {
  /** The last answer that came, also while the next one is on its way or could not come. */
  value: T | undefined;
  /** Why the present question has no answer. */
  error: unknown;
  isLoading: boolean;
}

/** Asks the server whenever the question changes. An answer to an earlier question is dropped. */
export function useAnswer<T>(question: string, ask: () => Promise<T>): Answer<T> {
  const [answer, setAnswer] = useState<{ question?: string; value?: T | undefined; error?: unknown }>({});
  const askNow = useEffectEvent(ask);
  useEffect(() => {
    let isCurrent = true;
    askNow().then(
      (value) => isCurrent && setAnswer({ question, value }),
      (error: unknown) => isCurrent && setAnswer(({ value }) => ({ question, value, error })),
    );
    return () => {
      isCurrent = false;
    };
  }, [question]);
  const isLoading = answer.question !== question;
  return { value: answer.value, error: isLoading ? undefined : answer.error, isLoading };
}
