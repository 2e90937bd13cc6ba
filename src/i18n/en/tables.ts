/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const tablesTexts = {
  "Bar": "Bar",
  "Porte": "Door",
  "Texte": "Text",
} as const satisfies Record<string, string>;
