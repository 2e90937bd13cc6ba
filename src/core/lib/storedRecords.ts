import { asList } from "./json";
import { keptKey, storage, takeRestored } from "./storage";

interface StoredRecordsOptions<T> {
  /** Beyond this many the oldest go. */
  most?: number;
  /** What becomes of a record that was lost and came back from its copy, which may be a moment old: it may have been done meanwhile. */
  doubted?: (record: T) => T;
}

/** Records that a page writes down on the device, so that whoever comes after a reload knows of them. A device that may lose them has a copy. */
export function storedRecords<T>(key: string, isRecord: (value: unknown) => value is T, idOf: (record: T) => string, { most = Number.POSITIVE_INFINITY, doubted }: StoredRecordsOptions<T> = {}) {
  keptKey(key);
  const read = (): T[] => asList(storage.getJson(key)).filter(isRecord);
  const watchers = new Set<() => void>();
  /** False when the device's storage is full. */
  const write = (records: readonly T[]): boolean => {
    let isWritten = true;
    if (records.length > 0) isWritten = storage.setJson(key, records);
    else storage.remove(key);
    for (const watcher of watchers) watcher();
    return isWritten;
  };
  if (doubted && takeRestored(key)) write(read().map(doubted));
  const without = (id: string) => read().filter((record) => idOf(record) !== id);
  return {
    read,
    write,
    /** In place of the one with the same id, as the newest. Beyond `most` the oldest go. */
    put: (record: T): void => void write([...without(idOf(record)), record].slice(-most)),
    drop: (id: string): void => void write(without(id)),
    /** Calls back after every change, also one that another window makes. */
    watch: (callback: () => void): void => {
      watchers.add(callback);
      globalThis.addEventListener?.("storage", (event) => {
        if (event.key === key) callback();
      });
    },
  };
}
