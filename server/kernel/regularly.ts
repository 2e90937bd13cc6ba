import type { Store } from "./store";

/** Does some work again and again for as long as the back end runs. A failure is said, and the next turn comes all the same. */
export function regularly({ db }: Store, what: string, everyMs: number, work: () => void): void {
  const timer = setInterval(() => {
    // The data file closes with the server; the timer has no other way to hear of it.
    if (!db.open) return clearInterval(timer);
    try {
      work();
    } catch (error) {
      console.error(what, error);
    }
  }, everyMs);
  timer.unref();
}
