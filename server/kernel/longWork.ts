import { ApiError } from "./errors";
import type { Kind, Store } from "./store";

interface StoredWork {
  id: string;
  name: string;
  question: unknown;
  createdAt: string;
}

/** Runs one transaction, and then lets the requests that came meanwhile be answered. */
export type Step = <T>(work: () => T) => Promise<T>;

/** Done again from the beginning, it only does what is still to do: that is how it goes on after a restart. */
export type LongWork<Q, T> = (restaurantId: string, question: Q, step: Step) => Promise<T>;

/**
 * Writing that would keep every till waiting for seconds. It is done in small steps, and written down until it is over:
 * what a power cut ended goes on at the next start. Asked for once more meanwhile, it is the same work.
 */
export class LongWorks {
  private readonly open: Kind<StoredWork>;
  private readonly running = new Map<string, Promise<unknown>>();

  constructor(private readonly store: Store) {
    this.open = store.kind("long-work", { state: (work) => work.name });
  }

  define<Q, T>(name: string, work: LongWork<Q, T>): (restaurantId: string, question: Q) => Promise<T> {
    const run = (restaurantId: string, entry: StoredWork): Promise<T> => {
      const key = JSON.stringify([restaurantId, name, entry.question]);
      const known = this.running.get(key);
      if (known) return known as Promise<T>;

      const forget = () => void this.open.remove(restaurantId, entry.id);
      const done = work(restaurantId, entry.question as Q, this.step).then(
        (result) => {
          forget();
          return result;
        },
        (error: unknown) => {
          // What is refused will be refused again; anything else is tried at the next start.
          if (error instanceof ApiError) forget();
          throw error;
        },
      );

      this.running.set(key, done);
      const end = () => void this.running.delete(key);
      done.then(end, end);
      return done;
    };

    for (const restaurantId of this.store.restaurants("long-work")) {
      for (const entry of this.open.list(restaurantId, { state: name })) {
        // Not at once: the other families of endpoints, which the work may need, are still being built.
        setImmediate(() =>
          run(restaurantId, entry).catch((error: unknown) => this.store.db.open && console.error(name, error)),
        );
      }
    }

    return async (restaurantId, question) =>
      run(
        restaurantId,
        this.open.put(restaurantId, {
          id: `${name} ${JSON.stringify(question)}`,
          name,
          question,
          createdAt: new Date().toISOString(),
        }),
      );
  }

  private readonly step: Step = async (work) => {
    const result = this.store.transaction(work);
    // Wait for two turns of the event loop: in the first the requests of other tills are read, in the second they are
    // answered.
    await new Promise((resolve) => setTimeout(resolve, 1));
    return result;
  };
}
