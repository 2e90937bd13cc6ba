import { reportError } from "@/core/errors/reportError";
import { runsSessionTasks } from "@/core/lib/windowRole";

/**
 * What the till goes on with by itself once its server answers. Whoever has such work says so here, and
 * `networkRecovery.ts` calls it: nobody else waits, looks or tries again.
 */

interface Work {
  goOn: () => unknown;
  /** Absent where only a new connection can bring anything. */
  isOpen?: () => boolean;
  /** Its time comes while the server is away, too. */
  worksAlone?: boolean;
  running?: Promise<void> | undefined;
}

const works: Work[] = [];
let isWatched = false;

async function run({ goOn }: Work): Promise<void> {
  try {
    await goOn();
  } catch (error) {
    reportError("openWork", error);
  }
}

function goOnIfOpen(work: Work): Promise<void> | undefined {
  if (!runsSessionTasks()) return undefined;
  // A server that is slow, or a person who is asked, takes longer than the next look.
  if (!work.running && (work.isOpen?.() ?? true))
    work.running = run(work).finally(() => {
      work.running = undefined;
    });
  return work.running;
}

function add(work: Work): void {
  works.push(work);
  // Code that is loaded later finds at once what a page of before has left.
  if (isWatched) setTimeout(() => void goOnIfOpen(work));
}

/** Work for every time when the till finds its server, from its start on, and some seconds after a call that failed. */
export const onConnection = (work: () => unknown): void => add({ goOn: work });

/**
 * Work that the device has written down, and that a lost answer or a closed page may leave open. It is gone on with at
 * every connection, and every ten seconds: an answer can be lost without the connection ever closing.
 */
export const whileOpen = (
  isOpen: () => boolean,
  goOn: () => unknown,
  { worksAlone = false }: Pick<Work, "worksAlone"> = {},
): void => add({ isOpen, goOn, worksAlone });

/** Whatever waits for the server may succeed now: see `retryTick`. */
export const goOnWithWorks = (): Promise<unknown> => Promise.allSettled(works.map(goOnIfOpen));

/** Whether a session goes on with open work by itself. */
export const setWatched = (isNow: boolean): void => {
  isWatched = isNow;
};

export function lookForOpenWork(hasServer = true): void {
  for (const work of works) if (work.isOpen && (hasServer || work.worksAlone)) void goOnIfOpen(work);
}
