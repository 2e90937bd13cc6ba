export const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * How long somebody still has to wait for a moment, which was `lengthMs` away when it was written down. None is further
 * away than that: the device's clock was set back since, and the wait is over.
 */
export function timeLeft(until: number, lengthMs: number, now = Date.now()): number {
  const left = until - now;
  return left > 0 && left <= lengthMs ? left : 0;
}

/** A pause before the same work is tried again. */
export function createPause() {
  let until = 0;
  let length = 0;

  return {
    begin: (lengthMs: number): void => {
      length = lengthMs;
      until = Date.now() + lengthMs;
    },
    end: (): void => {
      until = 0;
    },
    leftMs: (): number => timeLeft(until, length),
  };
}
