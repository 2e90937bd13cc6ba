/**
 * The ingredient that an option leaves out: this till calls the option "Sans oignons", in either language, and another
 * app "Oignons".
 */
export const leftOutName = (name: string): string => name.trim().replace(/^(sans|no|without)\s+/i, "");

/** At the end of a line, "Sans" would be read without what it leaves out. */
export const keepLeftOut = (text: string): string => text.replace(/\b(sans|no|without) (?=\S)/gi, "$1\u00a0");

/** What a server may call it that names an ingredient by its menu, whether it is left out or not. */
export const asOnMenu = (text: string): string => text.replace(/\b(sans|no|without) /gi, "");

/** Whether two texts leave out the same, though a till in another language has written one of them. */
export function leavesOutAlike(text: string, other: string): boolean {
  const inOneWord = (each: string) => each.replace(/\b(sans|no|without) /gi, "- ");
  return inOneWord(text) === inOneWord(other);
}
