export const CASH_NOTE_SHORTCUTS = [5, 10, 20, 50] as const;

/** The notes that pay the amount, and the largest one below it: part of it may come in coins. */
export function noteShortcuts(total: number): number[] {
  const below = CASH_NOTE_SHORTCUTS.findLast((note) => note < total);
  return [...CASH_NOTE_SHORTCUTS.filter((note) => note >= total), ...(below === undefined ? [] : [below])];
}
