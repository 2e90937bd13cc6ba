/**
 * Orders texts by their characters alone, as dates and ids want it. By the rules of a language, thousands of them take
 * long.
 */
export function compareTexts(a: string, b: string): number {
  if (a === b) return 0;
  return a > b ? 1 : -1;
}
