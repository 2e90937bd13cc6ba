export const OPENING_FLOAT_PRESETS = [50, 100, 150, 200, 500] as const;

/** The amount after a key of the pad. The amount is a text: "0." and "0.5" are on the way to a number. */
export function typeAmount(text: string, key: string): string {
  if (text === "0" && key !== ".") return key;
  if (key === "." && text.includes(".")) return text;
  if (/\.\d\d/.test(text)) return text;
  return text + key;
}

export const eraseAmount = (text: string): string => (text.length <= 1 ? "0" : text.slice(0, -1));
