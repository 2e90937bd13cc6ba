import { isRecord } from "@/core/lib/json";

/** What may stand in a record: each of its fields, and what may stand in that. Lists are seen through. */
export interface Known {
  readonly [field: string]: Known;
}

/** It takes the record as it comes: for maps, and for what it gave out itself and gets back whole. */
export const ANYTHING: Known = {};

const NOTHING: Known = {};

/** Fields that hold a value or a list of values, then those that hold records. */
export const fields = (values: string, records: Known = {}): Known => ({
  ...Object.fromEntries(values.split(/\s+/).flatMap((field) => (field ? [[field, NOTHING]] : []))),
  ...records,
});

/** The fields that are not known, each with the way to it ("items.price"). `ours` is known nowhere. */
export function unknownFields(value: unknown, known: Known): string[] {
  if (Array.isArray(value)) return value.flatMap((entry) => unknownFields(entry, known));
  if (!isRecord(value)) return [];

  return Object.entries(value).flatMap(([field, inner]) => {
    const inside = known === ANYTHING && field !== "ours" ? ANYTHING : known[field];
    return inside ? unknownFields(inner, inside).map((below) => `${field}.${below}`) : [field];
  });
}
