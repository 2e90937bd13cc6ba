import { reportError } from "@/core/errors/reportError";
import { nextIdleMoment } from "@/core/lib/idle";
import { wait } from "@/core/lib/wait";

type BackgroundWork = typeof import("./backgroundWork");

const FETCH_AGAIN_MS = 5000;

let loaded: BackgroundWork | undefined;
/** One for all: what the channel brings must find the rest at work. */
let loading: Promise<BackgroundWork> | undefined;

/** Its code comes after the first screen, which a slow tablet then shows sooner. */
async function fetchWork(): Promise<BackgroundWork> {
  await nextIdleMoment();

  while (!loaded) {
    // Without it a till hears of no order from outside, and tells of no table: whatever the network does, it is asked
    // for until it is there.
    loaded = await import("./backgroundWork").catch(() => undefined);
    if (!loaded) await wait(FETCH_AGAIN_MS);
  }

  return loaded;
}

/** Starts it as soon as its code is there. The answer stops it, or keeps it from starting. */
export function startInBackground(start: (work: BackgroundWork) => () => void): () => void {
  let stop: (() => void) | undefined;
  let isOver = false;

  const begin = (work: BackgroundWork) => {
    if (!isOver) stop = start(work);
  };

  if (loaded) begin(loaded);
  else {
    loading ??= fetchWork();
    loading.then(begin).catch((error: unknown) => reportError("startInBackground", error));
  }

  return () => {
    isOver = true;
    stop?.();
  };
}
