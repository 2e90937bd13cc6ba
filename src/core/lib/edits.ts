import { isRecord, isSameJson, type JsonRecord } from "./json";

/** The fields of a save. `startedFrom` says what they were when the person began: only our back end knows it. */
export type Edit<Fields extends object> = Fields & { ours?: { startedFrom?: Partial<Fields> } };

/**
 * A plain server takes the fields as they are. Two people may be in the same form, or tick in the same list: our back
 * end applies only what differs from what each of them started from.
 */
export const withStart = <Fields extends object>(
  fields: Fields,
  before: { [Field in keyof Fields]?: unknown },
): Edit<Fields> => ({
  ...fields,
  ours: {
    startedFrom: Object.fromEntries(
      Object.keys(fields).map((field) => [field, before[field as keyof Fields] ?? null]),
    ) as Partial<Fields>,
  },
});

/** The fields of a save alone, for the record that is shown until the server has it. */
export const withoutStart = <Fields extends object>({ ours: _ours, ...fields }: Edit<Fields>): Fields =>
  fields as Fields;

/** What was ticked and unticked here, with what others have ticked and unticked meanwhile. */
export const mergedSelection = <Entry>(
  before: readonly Entry[],
  chosen: readonly Entry[],
  current: readonly Entry[],
): Entry[] => [
  ...new Set([
    ...chosen.filter((entry) => before.includes(entry) && current.includes(entry)),
    ...current.filter((entry) => !before.includes(entry)),
    ...chosen.filter((entry) => !before.includes(entry)),
  ]),
];

const isChoice = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.every((entry) => typeof entry !== "object");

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

/**
 * The edited fields as they are saved. What others have put into a list, or taken out of it, since the person read it
 * stays so.
 */
export function overCurrent<Fields extends { startedFrom?: object | undefined }>(
  { startedFrom, ...changes }: Fields,
  current: object,
): Omit<Fields, "startedFrom"> {
  const merged = Object.entries(startedFrom ?? {})
    .filter(([field, before]) => before !== undefined && field in changes)
    .map(([field, before]) => [
      field,
      overOthers(before, (changes as JsonRecord)[field], (current as JsonRecord)[field]),
    ]);

  return { ...changes, ...Object.fromEntries(merged) };
}
