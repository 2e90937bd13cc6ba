/**
 * A price as people write it, or NaN. The last comma or point counts as the decimal sign, whatever the country, and so
 * does a euro sign between two figures: "12€50".
 */
export function parsePrice(value: unknown): number {
  if (typeof value === "number") return Number.isFinite(value) ? value : Number.NaN;
  const text = String(value ?? "")
    .replace(/(\d)\s*€\s*(\d{1,2})\s*$/, "$1,$2")
    .replace(/[^\d.,-]/g, "");
  const decimal = Math.max(text.lastIndexOf(","), text.lastIndexOf("."));
  const number = decimal < 0 ? text : `${text.slice(0, decimal).replace(/[.,]/g, "")}.${text.slice(decimal + 1)}`;
  return /^-?\d+(\.\d*)?$/.test(number) ? Number(number) : Number.NaN;
}

export const parsePriceInput = parsePrice;

/** Null for a price that is not given, and for what cannot be read. */
export function parseOptionalPrice(value: unknown): number | null {
  const price = parsePrice(value);
  return Number.isFinite(price) ? price : null;
}

/** A rate typed with a comma or a point; undefined for what is no percentage. */
export function parseRate(text: string): number | undefined {
  const rate = text.trim() === "" ? Number.NaN : Number(text.replace(",", ".").trim());
  return rate >= 0 && rate <= 100 ? rate : undefined;
}

/** An amount as the price fields of the back office hold it. */
export const plainPrice = (price: number): string => price.toFixed(2);
