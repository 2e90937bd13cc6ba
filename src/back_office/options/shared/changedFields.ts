import { asRecord } from "@/core/lib/json";

/** The fields that differ between two states of a form: only those are sent, so that nobody else's edits are undone. */
export const changedFields = <T extends object>(before: T, after: T): Partial<T> =>
  Object.fromEntries(Object.entries(after).filter(([name, value]) => JSON.stringify(value) !== JSON.stringify(asRecord(before)[name]))) as Partial<T>;
