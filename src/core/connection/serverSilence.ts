import { networkError } from "../http/call";
import { mayHaveBeenDone } from "../http/failures";
import { retry } from "../lib/retry";
import { isServerSilent, probeServerReachable } from "./connectionStore";

/** A server that is well has long answered by then. */
const ODD_MS = 2000;

/**
 * Waits for an answer while the server is there. A line that dies without a refusal leaves each call waiting for ten
 * seconds: here the server is asked meanwhile how it is, and once that is in vain too, the call has failed like any
 * without an answer. The server may still carry it out. `signal`: an answer that comes later is heard by nobody.
 */
export function whileServerAnswers<T>(call: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const given = new AbortController();

  return new Promise((resolve, reject) => {
    let isOver = false;
    let timer = setTimeout(look, ODD_MS);

    async function look() {
      const isThere = await probeServerReachable();
      if (isOver) return;

      if (isThere) timer = setTimeout(look, ODD_MS);
      else {
        reject(networkError());
        given.abort();
      }
    }

    void call(given.signal)
      .then(resolve, reject)
      .finally(() => {
        isOver = true;
        clearTimeout(timer);
      });
  });
}

/** Sends what may be done twice until it is answered: a line that only stutters must not end a payment. */
export const untilAnswered = <T>(call: () => Promise<T>): Promise<T> =>
  retry(() => whileServerAnswers(call), {
    attempts: 3,
    delayMs: (attempt) => 1000 * attempt,
    isWorthIt: (error) => mayHaveBeenDone(error) && !isServerSilent(),
  });
