import type { Store } from "./store";

/**
 * Does some work again and again for as long as the back end runs. A failure is said, and the next turn comes all the
 * same.
 */
export function regularly({ db }: Store, what: string, everyMs: number, work: () => void): void {
  const timer = setInterval(() => {
    // The server was stopped. Nothing else tells this timer to end.
    if (!db.open) return clearInterval(timer);

    try {
      work();
    } catch (error) {
      console.error(what, error);
    }
  }, everyMs);

  timer.unref();
}
