/** Without accents and capitals, so that "cafe" finds "Café". */
export const foldText = (text: string): string => text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();

/** "Œuf" has its letters on no keyboard: most people type "oeuf". */
const asTyped = (text: string): string => foldText(text).replaceAll("œ", "oe").replaceAll("æ", "ae");

/** For a search field: whether a text holds what was typed, in whatever spelling. Nothing typed finds everything. */
export function textFinder(typed: string): (text: string | null | undefined) => boolean {
  const wanted = asTyped(typed);
  return (text) => asTyped(text ?? "").includes(wanted);
}

/** A text without accents, capitals, signs and the "'s" of names, as words with one space between them. */
export const wordsOf = (text: string): string =>
  asTyped(text)
    .replace(/['’]s\b/g, "")
    .replace(/[^a-z0-9]+/g, " ")
    .trim();

/** The French mark of the plural. */
export const plural = (count: number): string => (count > 1 ? "s" : "");

/** As clocks and dates write a number. */
export const twoDigits = (value: number): string => String(value).padStart(2, "0");
