import { cashKeyOf } from "./cashTender";

/** The floats that a drawer is usually counted to. */
export const OPENING_FLOAT_PRESETS = [50, 100, 150, 200, 500] as const;

/** The amount after a key of the pad. The amount is a text: "0." and "0.5" are on the way to a number. */
export function typeAmount(text: string, key: string): string {
  if (key === "←") return text.length <= 1 ? "0" : text.slice(0, -1);
  if (text === "0" && key !== ".") return key;
  if (key === "." && text.includes(".")) return text;
  if (/\.\d\d/.test(text)) return text;
  return text + key;
}

/** The same on a keyboard; undefined for a key that means nothing to an amount. */
export function amountAfterKey(text: string, event: Pick<KeyboardEvent, "key" | "code">): string | undefined {
  const key = cashKeyOf(event);
  return key && typeAmount(text, key);
}
