import { wordsOf } from "@/core/lib/text";

function withinEditDistance(a: string, b: string, tolerance: number): boolean {
  if (Math.abs(a.length - b.length) > tolerance) return false;
  let previous = Array.from({ length: b.length + 1 }, (_, index) => index);

  for (let row = 1; row <= a.length; row++) {
    const current = [row];

    for (let column = 1; column <= b.length; column++) {
      const substitution = (previous[column - 1] ?? 0) + (a[row - 1] === b[column - 1] ? 0 : 1);
      current.push(Math.min(substitution, (previous[column] ?? 0) + 1, (current[column - 1] ?? 0) + 1));
    }

    if (Math.min(...current) > tolerance) return false;
    previous = current;
  }

  return (previous[b.length] ?? 0) <= tolerance;
}

/** A long word may be mistyped: one letter, then two. */
function toleranceFor(word: string): number {
  if (word.length < 4) return 0;
  return word.length < 7 ? 1 : 2;
}

/** Built once for a search over many records. */
export function searchMatcher(query: string): (fields: ReadonlyArray<string | null | undefined>) => boolean {
  const wanted = wordsOf(query);
  if (wanted === "") return () => true;
  const words = wanted.split(" ");

  return (fields) => {
    const text = wordsOf(fields.filter(Boolean).join(" "));
    if (text === "") return false;
    if (text.includes(wanted)) return true;

    const known = text.split(" ");

    return words.every((word) => {
      if (text.includes(word)) return true;
      const tolerance = toleranceFor(word);

      return (
        tolerance > 0 &&
        known.some((other) => (other.length >= 4 && word.includes(other)) || withinEditDistance(word, other, tolerance))
      );
    });
  };
}

/** Whether the words of the search are in the fields, in any order and with small mistakes. */
export const matchesSearch = (fields: ReadonlyArray<string | null | undefined>, query: string): boolean =>
  searchMatcher(query)(fields);
