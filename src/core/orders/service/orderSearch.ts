/** Longer digits are a telephone number. */
const NUMBER = /^#?0*(\d{1,6})$/;

/** What somebody who looks for an order means: the number on its ticket, or words that stand in it. */
export function readOrderSearch(typed: string): { number: string } | { text: string } {
  const text = typed.trim();
  const number = NUMBER.exec(text)?.[1];
  return number ? { number } : { text: text.replace(/^#/, "") };
}
