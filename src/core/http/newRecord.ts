import type { WritePlan } from "./writeOnce";

/**
 * How a write that adds a record to a list is found at a plain server. `answer` makes the lost answer of the record, if
 * there is one.
 */
export const findsNewRecord = <Listed extends { id: string }>(
  list: () => Promise<Listed[]>,
  isIt: (record: Listed) => boolean,
  answer: (record: Listed | undefined) => unknown,
): WritePlan<string[]> => ({
  before: async () => (await list()).filter(isIt).map(({ id }) => id),
  read: async (before) => answer((await list()).find((record) => isIt(record) && !before.includes(record.id))),
});
