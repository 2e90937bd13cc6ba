import { ConnectionStore } from "./connectionStore";

/**
 * Has work done in a while, once the server answers: an answer can be lost without the till's channel to it ever
 * closing, and then no reconnection begins the work anew. There is one wait at a time.
 */
export function createLook(work: () => unknown): { in: (delayMs: number) => void; stop: () => void } {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => clearTimeout(timer);

  const lookIn = (delayMs: number) => {
    stop();
    timer = setTimeout(() => void (ConnectionStore.getState().isServerReachable ? work() : lookIn(delayMs)), delayMs);
  };

  return { in: lookIn, stop };
}
