/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const displaysTexts = {} as const satisfies Record<string, string>;
