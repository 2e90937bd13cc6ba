/** The list without this entry, or with it at its end. */
export const toggled = <T>(list: readonly T[] = [], entry: T): T[] =>
  list.includes(entry) ? list.filter((other) => other !== entry) : [...list, entry];
