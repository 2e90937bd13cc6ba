import { isRecord, isSameJson, type JsonRecord } from "./json";

/** Edited fields. Of the lists and maps among them `startedFrom` says what they were when the person began. */
export type Edit<Fields extends object> = Fields & { startedFrom?: Partial<Fields> };

/** Two people may tick in the same list: the back end needs to know what each of them has ticked, and not only the list that came of it. */
export function withStart<Fields extends object>(changes: Fields, before: { [Field in keyof Fields]?: unknown }): Edit<Fields> {
  const isWhole = (value: unknown) => typeof value !== "object" || value === null;
  const lists = Object.keys(changes).filter((field) => !isWhole(changes[field as keyof Fields]) || !isWhole(before[field as keyof Fields]));
  return lists.length === 0 ? changes : { ...changes, startedFrom: Object.fromEntries(lists.map((field) => [field, before[field as keyof Fields] ?? null])) as Partial<Fields> };
}

/** What was ticked and unticked here, with what others have ticked and unticked meanwhile. */
export const mergedSelection = <Entry>(before: readonly Entry[], chosen: readonly Entry[], current: readonly Entry[]): Entry[] => [
  ...new Set([...chosen.filter((entry) => before.includes(entry) && current.includes(entry)), ...current.filter((entry) => !before.includes(entry)), ...chosen.filter((entry) => !before.includes(entry))]),
];

const isChoice = (value: unknown): value is unknown[] => Array.isArray(value) && value.every((entry) => typeof entry !== "object");

/**
 * What somebody made of a value, laid over what others have made of it since: entry by entry of a selection, field by
 * field of a record. Anything else is as the person left it.
 */
export function overOthers(before: unknown, edited: unknown, current: unknown): unknown {
  if (isSameJson(before, edited)) return current;
  if (isSameJson(before, current)) return edited;
  if (isChoice(before) && isChoice(edited) && isChoice(current)) return mergedSelection(before, edited, current);
  const [was, mine, now] = [before ?? {}, edited ?? {}, current ?? {}];
  if (!isRecord(was) || !isRecord(mine) || !isRecord(now)) return edited;
  const merged: JsonRecord = {};
  for (const field of new Set([...Object.keys(now), ...Object.keys(mine)])) {
    const value = overOthers(was[field], mine[field], now[field]);
    if (value !== undefined) merged[field] = value;
  }
  return edited === null && Object.keys(merged).length === 0 ? null : merged;
}
