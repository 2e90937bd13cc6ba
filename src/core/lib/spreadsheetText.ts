/** What begins with a plus and has spaces between its digits is a telephone number and no formula. */
const SPACED_NUMBER = /^\+\d+(?: \d+)+$/;

/**
 * A text that begins like a formula would be run by the spreadsheet that opens the file: the apostrophe makes it a
 * text.
 */
export const spreadsheetText = (text: string): string =>
  SPACED_NUMBER.test(text) ? text : text.replace(/^(?=[=+\-@\t\r])/, "'");

/**
 * A telephone number that a spreadsheet shows as it is. Without a space it would be read as an amount, and lose its
 * first zero or its plus.
 */
export function spreadsheetPhone(phone: string | null | undefined): string {
  const text = phone?.trim() ?? "";
  if (!/^\+?[\d\s.()/-]+$/.test(text)) return text;

  const words = text.replace(/[^\d+]+/g, " ").trim();
  if (words.includes(" ")) return words;

  const country = /^\+\d\d/.exec(words)?.[0];
  if (!country) return words.replace(/(?=(?:\d\d)+$)(?!^)/g, " ");
  return `${country} ${words.slice(country.length).replace(/(?=(?:\d\d)+$)(?!^)/g, " ")}`;
}
