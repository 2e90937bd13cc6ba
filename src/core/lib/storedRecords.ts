import { asList } from "./json";
import { storage } from "./storage";

/** Records that a page writes down on the device, so that whoever comes after a reload knows of them. */
export function storedRecords<T>(key: string, isRecord: (value: unknown) => value is T, idOf: (record: T) => string, most = Number.POSITIVE_INFINITY) {
  const read = (): T[] => asList(storage.getJson(key)).filter(isRecord);
  const write = (records: readonly T[]): void => (records.length > 0 ? void storage.setJson(key, records) : storage.remove(key));
  const without = (id: string) => read().filter((record) => idOf(record) !== id);
  return {
    read,
    write,
    /** In place of the one with the same id, as the newest. Beyond `most` the oldest go. */
    put: (record: T): void => write([...without(idOf(record)), record].slice(-most)),
    drop: (id: string): void => write(without(id)),
  };
}
