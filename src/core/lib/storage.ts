import { storedJson } from "./json";
import { STORAGE_STEPS } from "./storageSteps";
import { windowRole } from "./windowRole";

type WriteListener = (key: string, value: string | null) => void;

let writeListener: WriteListener | undefined;

/** Hears of every value that was stored, and of every removal (null). One listener: the start-up's copy on tablets. */
export const onStorageWrite = (listener: WriteListener | undefined): void => {
  writeListener = listener;
};

const kept = new Set<string>();

/**
 * What stands behind the key's own name: the value of another restaurant on this device, or one that could not be read.
 */
const baseOf = (name: string) => name.replace(/(?:_unreadable)?(?:@.*)?$/, "");

/** Whether this value is copied on a device that may lose its storage. */
export const isKept = (name: string): boolean => kept.has(baseOf(name));

function storedNames(): string[] {
  try {
    return Object.keys(window.localStorage);
  } catch {
    return [];
  }
}

/** The declared keys, and the names of whatever else is stored under them. */
export const keptNames = (): string[] => [...new Set([...kept, ...storedNames().filter(isKept)])];

/**
 * Declares the key of what must not be lost: unsent work, money, open tables, how to reach the server and the printers.
 * The device keeps a second copy of it: the system of a phone or tablet may empty the page's storage at any time, and
 * every browser loses its last changes when the power goes.
 */
export function keptKey<Key extends string>(key: Key): Key {
  kept.add(key);
  // The code that declares it may be loaded long after the copying began.
  if (writeListener) for (const name of keptNames()) if (baseOf(name) === key) writeListener(name, storage.get(name));
  return key;
}

const replaceable = new Set<string>();

/**
 * Declares the key of a copy that the server can give again: it goes first when the device has no room for what must
 * not be lost.
 */
export function replaceableKey<Key extends string>(key: Key): Key {
  replaceable.add(key);
  return key;
}

const RESTORED_KEY = "caisse_restored_copies";

/** Notes which values came back from their copies. A copy may be a moment older than what was lost. */
export const noteRestored = (names: readonly string[]): void => void storage.setJson(RESTORED_KEY, names);

/**
 * Says, once, whether the value came back from its copy: what it calls unfinished may have been finished since the copy
 * was made.
 */
export function takeRestored(name: string): boolean {
  const names = storage.getJson(RESTORED_KEY);
  if (!Array.isArray(names) || !names.includes(name)) return false;
  storage.setJson(
    RESTORED_KEY,
    names.filter((other) => other !== name),
  );
  return true;
}

/**
 * The customer's screen reads what the till keeps and changes none of it: what it writes stays in its own memory,
 * where null stands for a removed key.
 */
let ownWrites = windowRole === "display" ? new Map<string, string | null>() : undefined;

/** From now on this window changes nothing of what it shares with the others: its data is no longer theirs. */
export const leaveSharedStorage = (): void => {
  ownWrites ??= new Map();
};

let isOutdated = false;

/**
 * For a page that has read less than the device knows by now, or what was another restaurant's: it changes nothing of
 * that any more, and leaves nothing of its own to the page that comes after.
 */
export const leaveOutdated = (): void => {
  leaveSharedStorage();
  isOutdated = true;
};

function write(key: string, value: string): boolean {
  try {
    window.localStorage.setItem(key, value);
    writeListener?.(key, value);
    return true;
  } catch {
    return false;
  }
}

/** False when there was nothing to give up. */
function makeRoom(): boolean {
  const copies = [...replaceable].filter((key) => storage.get(key) !== null);
  copies.forEach(storage.remove);
  return copies.length > 0;
}

/**
 * The till's only door to the browser's key-value storage.
 * A private window or a full disk makes the platform throw in the middle of a sale: here a failed read
 * is a missing key, and a failed write is a `false` that the caller may act on. The back end loads this too, and has
 * no `window`: through `globalThis` it would reach the storage of Node.js, which prints a warning.
 */
export const storage = {
  get(key: string): string | null {
    const own = ownWrites?.get(key);
    if (own !== undefined) return own;

    try {
      return window.localStorage.getItem(key);
    } catch {
      return null;
    }
  },
  set(key: string, value: string): boolean {
    if (ownWrites) return ownWrites.set(key, value) !== undefined;
    return write(key, value) || (isKept(key) && makeRoom() && write(key, value));
  },
  remove(key: string): void {
    if (ownWrites) return void ownWrites.set(key, null);

    try {
      window.localStorage.removeItem(key);
      writeListener?.(key, null);
    } catch {
      // Nothing was stored there that could be read again.
    }
  },
  /** The JSON value under the key; `undefined` when it is missing or does not parse. */
  getJson(key: string): unknown {
    const text = storage.get(key);
    if (text === null) return undefined;

    try {
      return JSON.parse(text) as unknown;
    } catch {
      return undefined;
    }
  },
  setJson(key: string, value: unknown): boolean {
    return storage.set(key, storedJson(value));
  },
  /**
   * For whoever finds money or unsent work there and cannot read it: kept beside for somebody who can, before anything
   * is written over it.
   */
  setAside(key: string): void {
    const text = storage.get(key);
    if (text === null || storage.set(`${key}_unreadable`, text)) return;

    // A nearly full storage has no room for the text twice.
    storage.remove(key);
    storage.set(`${key}_unreadable`, text);
  },
};

/** What a window leaves to itself over a reload: no other window of the till sees it. */
export const windowStorage = {
  put(key: string, value: string): void {
    if (isOutdated) return;

    try {
      window.sessionStorage.setItem(key, value);
    } catch {
      // The reloaded window starts with what the device keeps.
    }
  },
  take(key: string): string | null {
    if (isOutdated) return null;

    try {
      const value = window.sessionStorage.getItem(key);
      window.sessionStorage.removeItem(key);
      return value;
    } catch {
      return null;
    }
  },
};

const VERSION_KEY = keptKey("caisse_storage_version");
const VERSION = 1 + STORAGE_STEPS.length;

/** Brings what an earlier version has stored to this one's, before anybody reads it. */
function bringToVersion(): boolean {
  const version = Number(storage.get(VERSION_KEY) ?? 1);

  if (version > VERSION) {
    leaveOutdated();
    for (const name of storedNames()) storage.remove(name);
    return false;
  }

  for (const step of STORAGE_STEPS.slice(version - 1)) {
    for (const name of storedNames()) {
      const value = storage.getJson(name);
      const change = step[baseOf(name)];
      if (!change || value === undefined) continue;

      try {
        const changed = change(value);
        if (changed === undefined) storage.remove(name);
        else storage.setJson(name, changed);
      } catch {
        // Whoever reads it sees to what nobody understands. Here it would keep the till from starting.
      }
    }
  }

  if (storage.get(VERSION_KEY) !== String(VERSION)) storage.set(VERSION_KEY, String(VERSION));
  return true;
}

/**
 * False when a newer version of the till has worked on this device: to this page it is empty, and the page changes
 * nothing there.
 */
export const isStorageReadable = bringToVersion();

// A window that was open before an update would go on writing as the version before it.
globalThis.addEventListener?.("storage", ({ key, newValue }) => {
  if (key !== VERSION_KEY || Number(newValue) <= VERSION) return;
  leaveOutdated();
  globalThis.location.reload();
});
