import { asList, isSameJson } from "./json";
import { keptKey, storage, takeRestored } from "./storage";

interface StoredRecordsOptions<T> {
  /** Beyond this many the oldest go. */
  most?: number;
  /**
   * What becomes of a record that was lost and came back from its copy, which may be a moment old: it may have been
   * done meanwhile.
   */
  doubted?: (record: T) => T;
  /** Adds what an earlier version did not write down. */
  completed?: (value: unknown) => unknown;
}

/**
 * Records that a page writes down on the device, so that whoever comes after a reload knows of them. A device that may
 * lose them has a copy.
 */
export function storedRecords<T>(
  key: string,
  isRecord: (value: unknown) => value is T,
  idOf: (record: T) => string,
  { most = Number.POSITIVE_INFINITY, doubted, completed = (value) => value }: StoredRecordsOptions<T> = {},
) {
  keptKey(key);
  /** What the device had no room for. This page still goes by it, or it would do the same thing twice. */
  let unstored: readonly T[] = [];
  const stored = (): T[] => asList(storage.getJson(key)).map(completed).filter(isRecord);

  const isReadable = (): boolean => {
    const value = storage.getJson(key);
    if (value === undefined) return storage.get(key) === null;
    return Array.isArray(value) && value.every((entry) => isRecord(completed(entry)));
  };

  const read = (): T[] =>
    unstored.length === 0
      ? stored()
      : [...stored().filter((record) => !unstored.some((other) => idOf(other) === idOf(record))), ...unstored];
  const watchers = new Set<() => void>();

  /** False when the device's storage is full. */
  const write = (records: readonly T[]): boolean => {
    let isWritten = true;
    if (!isReadable()) storage.setAside(key);
    if (records.length > 0) isWritten = storage.setJson(key, records);
    else storage.remove(key);
    const known = isWritten ? [] : stored();
    unstored = isWritten ? [] : records.filter((record) => !known.some((other) => isSameJson(other, record)));
    for (const watcher of watchers) watcher();
    return isWritten;
  };

  if (doubted && takeRestored(key)) write(read().map(doubted));
  const without = (id: string) => read().filter((record) => idOf(record) !== id);

  return {
    read,
    write,
    /**
     * In place of the one with the same id, as the newest. Beyond `most` the oldest go. False when only this page knows
     * of it.
     */
    put: (record: T): boolean => write([...without(idOf(record)), record].slice(-most)),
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
