/** What a capital takes of the size of its text, at most, in the till's bold typeface. */
const WIDTHS: readonly [characters: string, width: number][] = [
  [" I'’.,:;!-()/|1", 0.4],
  ["BEFJLPRSTZ023456789", 0.7],
  ["MW%@", 1.1],
];
const LAST_LATIN = "\u024f";

function widthOf(character: string): number {
  for (const [characters, width] of WIDTHS) if (characters.includes(character)) return width;
  return character <= LAST_LATIN ? 0.8 : 1.3;
}

const wordWidth = (word: string) => [...word].reduce((sum, character) => sum + widthOf(character), 0);

/** Part of those widths that a whole word takes. */
const USUAL = 0.9;

/** Whether a word is wider than a line, and would be broken in two. */
export const hasWideWord = (name: string, lineWidth: number): boolean =>
  name
    .toUpperCase()
    .split(" ")
    .some((word) => USUAL * wordWidth(word) > lineWidth);

/**
 * Whether a name surely shows whole on the two lines of a tile, whose width is given in sizes of its text. Such a name
 * needs no clip, and a screen of a hundred clips is slow at every tap.
 */
export function fitsTwoLines(name: string, lineWidth: number): boolean {
  let lines = 1;
  let taken = 0;

  for (const word of name.toUpperCase().split(" ")) {
    const width = wordWidth(word);
    if (width > lineWidth) return false;
    const after = taken === 0 ? width : taken + widthOf(" ") + width;

    if (after <= lineWidth) taken = after;
    else {
      lines += 1;
      taken = width;
    }
  }

  return lines <= 2;
}
