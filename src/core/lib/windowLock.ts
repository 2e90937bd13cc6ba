import { uuid } from "./ids";
import { isRecord } from "./json";
import { storage } from "./storage";
import { timeLeft, wait } from "./wait";

/**
 * A lock between the windows of one browser. The platform's own locks are missing on plain HTTP pages, so this
 * one lives in the shared storage. A window that dies holding it is waited for until its lease runs out.
 */
const LEASE_MS = 15_000;
/** Browsers copy storage between windows a little late: the last to write within this time has the lock. */
const SETTLE_MS = 50;

const windowId = uuid();
/** How many pieces of this window's work use each lock. */
const uses = new Map<string, number>();

interface Lease {
  owner: string;
  until: number;
}

function readLease(key: string): Lease | undefined {
  const value = storage.getJson(key);
  if (!isRecord(value) || typeof value.owner !== "string" || typeof value.until !== "number") return undefined;
  return timeLeft(value.until, LEASE_MS) > 0 ? { owner: value.owner, until: value.until } : undefined;
}

const writeLease = (key: string): boolean =>
  storage.setJson(key, { owner: windowId, until: Date.now() + LEASE_MS } satisfies Lease);

const keyOf = (name: string) => `caisse_lock_${name}`;

/** Whether a window, maybe this one, is doing the work of that name. */
export const isUnderWay = (name: string): boolean => readLease(keyOf(name)) !== undefined;

function release(key: string) {
  uses.delete(key);
  if (readLease(key)?.owner === windowId) storage.remove(key);
}

/** The last one gives the lock back: others of this window may still be at work. */
function leave(key: string) {
  const others = (uses.get(key) ?? 1) - 1;
  if (others > 0) uses.set(key, others);
  else release(key);
}

// A reloaded page would otherwise wait for the lease of its former self.
globalThis.addEventListener?.("pagehide", () => [...uses.keys()].forEach(release));

export type LockedRun<T> = { done: true; result: T } | { done: false; freeInMs: number };

/**
 * Runs the work unless another window is doing it. The work asks `hasLock` before each of its steps: a window
 * that slept through its lease has been replaced meanwhile.
 */
export async function withWindowLock<T>(
  name: string,
  work: (hasLock: () => boolean) => Promise<T>,
): Promise<LockedRun<T>> {
  const key = keyOf(name);

  const busy = (): LockedRun<T> | undefined => {
    const lease = readLease(key);
    return lease && lease.owner !== windowId ? { done: false, freeInMs: lease.until - Date.now() } : undefined;
  };

  const taken = busy();
  if (taken) return taken;

  // A storage that refuses writes is shared with nobody: there is no other window to wait for.
  const isShared = writeLease(key);
  uses.set(key, (uses.get(key) ?? 0) + 1);
  if (isShared) await wait(SETTLE_MS);
  const lost = busy();

  if (lost) {
    leave(key);
    return lost;
  }

  const hasLock = () => {
    if (!isShared) return true;

    const lease = readLease(key);
    if (lease && lease.owner !== windowId) return false;

    writeLease(key);
    return true;
  };

  const renewal = setInterval(hasLock, LEASE_MS / 3);

  try {
    return { done: true, result: await work(hasLock) };
  } finally {
    clearInterval(renewal);
    leave(key);
  }
}

const LOOK_MS = 200;

/** The same, once no other window does it any more. */
export async function withoutOtherWindows<T>(name: string, work: () => Promise<T>): Promise<T> {
  for (;;) {
    const run = await withWindowLock(name, work);
    if (run.done) return run.result;
    await wait(LOOK_MS);
  }
}
