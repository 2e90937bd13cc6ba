import { asTexts } from "@/core/lib/json";
import { retry } from "@/core/lib/retry";
import { isKept, keptNames, noteRestored, onStorageWrite, storage } from "@/core/lib/storage";
import { wait } from "@/core/lib/wait";
import { nativePlugin } from "@/core/platform/nativePlugins";
import { isNativePlatform } from "@/core/platform/platform";
import { openBrowserCopies } from "./browserCopies";
import { type Copies, NAMES_KEY, STAMP_KEY } from "./copies";
import { nativeCopies } from "./nativeCopies";

/*
 * The second copy of what must not be lost. The system of a phone or tablet may empty a page's storage at any time, and
 * every browser writes it to the disk up to a minute late: a battery that runs out takes the last sales along. What is
 * copied is said where each key is declared: see `keptKey`.
 */

/** Gone exactly when the system has emptied the storage. Holds the names of the copies that could not be read since. */
const MARKER_KEY = "caisse_storage_kept";

/** Changes with each return of the copies. */
const RESTORED_KEY = "caisse_restored_stamp";

/** As it was when this page's stores read the storage. */
let restoredBefore = storage.get(RESTORED_KEY);

const OPENING_PATIENCE_MS = 3000;

const openCopies = async (): Promise<Copies | undefined> => {
  if (isNativePlatform()) {
    const preferences = nativePlugin("preferences");
    return preferences && nativeCopies(preferences);
  }

  try {
    // Some browsers never open it after an update: the till does not wait for that.
    return await Promise.race([openBrowserCopies(), wait(OPENING_PATIENCE_MS).then(() => undefined)]);
  } catch {
    // A private window, or a browser without such a store.
    return undefined;
  }
};

/** Copies that the device has not given back yet. What they hold may be unsent sales. */
const unreadNames = (): string[] => asTexts(storage.getJson(MARKER_KEY));

/** Null for none, undefined for one that could not be read. */
const readCopy = (copies: Copies, name: string): Promise<string | null | undefined> =>
  retry(() => copies.get(name), { attempts: 3, delayMs: (attempt) => 50 * attempt }).catch(() => undefined);

/** What the copies know of themselves is none of the till's values. */
const readNames = async (copies: Copies): Promise<string[]> =>
  (await copies.names()).filter((name) => name !== STAMP_KEY && name !== NAMES_KEY);

const stampOf = (text: string | null): number => Number(text) || 0;

/**
 * Brings the copies back into a storage that was emptied, or that misses its last changes because the power went. Says
 * whether any came back since this page has read the storage. Any other storage is left alone: its copy may miss the
 * last sale made before it was closed.
 */
export async function restoreKeptCopies(): Promise<boolean> {
  const isEmptied = storage.get(MARKER_KEY) === null;
  const left = unreadNames().filter((name) => storage.get(name) === null);
  const copies = await openCopies();
  if (!copies) return false;

  const stamp = (await readCopy(copies, STAMP_KEY)) ?? null;
  const isWhole = !isEmptied && stampOf(stamp) <= stampOf(storage.get(STAMP_KEY));
  // Another window, opened again with this one, has just brought them.
  if (isWhole && left.length === 0) return storage.get(RESTORED_KEY) !== restoredBefore;

  const names = isWhole ? left : await readNames(copies);
  const values = await Promise.all(names.map((name) => readCopy(copies, name)));
  const restored = names.filter((name, index) => {
    const value = values[index];
    if (value === undefined || value === storage.get(name)) return false;
    if (value !== null) return storage.set(name, value);

    storage.remove(name);
    return true;
  });

  if (restored.length > 0) noteRestored(restored);

  if (stamp !== null && !isWhole) {
    storage.set(STAMP_KEY, stamp);
    storage.set(RESTORED_KEY, stamp);
    restoredBefore = stamp;
  }

  return (
    storage.setJson(
      MARKER_KEY,
      names.filter((_name, index) => values[index] === undefined),
    ) && restored.length > 0
  );
}

/** Copies every later change of what must not be lost. */
export function mirrorKeptValues(): void {
  /** The latest value of each, in the order in which they changed first. */
  const waiting = new Map<string, string | null>();
  /** What the device refused is copied again at its next change. */
  const refused = new Set<string>();
  const opening = openCopies();
  let isCopying = false;

  const copyWaiting = async () => {
    const copies = await opening;
    if (!copies) return onStorageWrite(undefined);

    while (waiting.size > 0) {
      const changes = new Map(waiting);
      waiting.clear();
      for (const name of changes.keys()) refused.delete(name);
      const stamp = refused.size === 0 ? (storage.get(STAMP_KEY) ?? "0") : undefined;
      for (const name of await copies.write(changes, stamp)) refused.add(name);
    }

    isCopying = false;
  };

  const copy = (name: string, value: string | null) => {
    if (!isKept(name)) return;

    storage.set(STAMP_KEY, String(stampOf(storage.get(STAMP_KEY)) + 1));
    waiting.set(name, value);
    if (isCopying) return;

    isCopying = true;
    // Not within the tap that changed it: handing the text of a long bill to the device would delay the drawing.
    setTimeout(() => void copyWaiting());
  };

  onStorageWrite(copy);
  // The app may have been closed before its last copies were written, also that of a removal.
  const unread = unreadNames();
  for (const name of keptNames())
    if (storage.get(name) !== null || !unread.includes(name)) copy(name, storage.get(name));
}
