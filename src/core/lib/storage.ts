import { storedJson } from "./json";
import { windowRole } from "./windowRole";

type WriteListener = (key: string, value: string | null) => void;

let writeListener: WriteListener | undefined;

/** Hears of every value that was stored, and of every removal (null). One listener: the start-up's copy on tablets. */
export const onStorageWrite = (listener: WriteListener | undefined): void => {
  writeListener = listener;
};

/**
 * The customer's screen reads what the till keeps and changes none of it: what it writes stays in its own memory,
 * where null stands for a removed key.
 */
let ownWrites = windowRole === "display" ? new Map<string, string | null>() : undefined;

/** From now on this window changes nothing of what it shares with the others: its data is no longer theirs. */
export const leaveSharedStorage = (): void => {
  ownWrites ??= new Map();
};

/**
 * The till's only door to the browser's key-value storage.
 * A private window or a full disk makes the platform throw in the middle of a sale: here a failed read
 * is a missing key, and a failed write is a `false` that the caller may act on.
 */
export const storage = {
  get(key: string): string | null {
    const own = ownWrites?.get(key);
    if (own !== undefined) return own;
    try {
      return globalThis.localStorage.getItem(key);
    } catch {
      return null;
    }
  },
  set(key: string, value: string): boolean {
    if (ownWrites) return ownWrites.set(key, value) !== undefined;
    try {
      globalThis.localStorage.setItem(key, value);
      writeListener?.(key, value);
      return true;
    } catch {
      return false;
    }
  },
  remove(key: string): void {
    if (ownWrites) return void ownWrites.set(key, null);
    try {
      globalThis.localStorage.removeItem(key);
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
};

/** What a window leaves to itself over a reload: no other window of the till sees it. */
export const windowStorage = {
  put(key: string, value: string): void {
    try {
      globalThis.sessionStorage.setItem(key, value);
    } catch {
      // The reloaded window starts with what the device keeps.
    }
  },
  take(key: string): string | null {
    try {
      const value = globalThis.sessionStorage.getItem(key);
      globalThis.sessionStorage.removeItem(key);
      return value;
    } catch {
      return null;
    }
  },
};
