/** Without accents and capitals, so that "cafe" finds "Café". */
export const foldText = (text: string): string => text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();

/** A text without accents, capitals, signs and the "'s" of names, as words with one space between them. */
export const wordsOf = (text: string): string =>
  foldText(text)
    .replace(/['’]s\b/g, "")
    .replace(/[^a-z0-9]+/g, " ")
    .trim();

/** The French mark of the plural. */
export const plural = (count: number): string => (count > 1 ? "s" : "");
