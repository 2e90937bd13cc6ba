/** The list without this entry, or with it at its end. */
export const toggled = <T>(list: readonly T[] | undefined, entry: T): T[] =>
  list?.includes(entry) ? list.filter((other) => other !== entry) : [...(list ?? []), entry];

/** The same of a set. */
export function toggledIn<T>(set: ReadonlySet<T>, entry: T): Set<T> {
  const changed = new Set(set);
  if (!changed.delete(entry)) changed.add(entry);
  return changed;
}
