import { round2 } from "@/core/lib/money";

/** "1234", or "1 234" with any usual sign between the thousands. */
const WHOLE_NUMBER = /^-?(\d+|\d{1,3}([.,'’\s]\d{3})+)$/;

/**
 * A price as people write it, or NaN. The last comma or point counts as the decimal sign, whatever the country, and so
 * does a euro sign between two figures: "12€50". Any other sign stands between thousands: "2.63,10" is no price, nor is
 * "8;90", which would be sold at 890. What stands around the figures says nothing: "12 € TTC".
 */
export function parsePrice(value: unknown): number {
  if (typeof value === "number") return Number.isFinite(value) ? value : Number.NaN;

  const text = String(value ?? "")
    .replace(/(\d)\s*€\s*(\d{1,2})\s*$/, "$1,$2")
    .replace(/^[^\d.,-]+|[^\d.,-]+$/g, "");
  const decimal = Math.max(text.lastIndexOf(","), text.lastIndexOf("."));
  const whole = (decimal < 0 ? text : text.slice(0, decimal)).trim();
  const decimals = decimal < 0 ? "" : text.slice(decimal + 1).trim();
  if (!WHOLE_NUMBER.test(whole) || !/^\d*$/.test(decimals)) return Number.NaN;
  return Number(`${whole.replace(/[^\d-]/g, "")}.${decimals}`);
}

export const parsePriceInput = parsePrice;

/**
 * Whether a typed price can be charged. "8.909" is a slip, or a thousand: to round it would sell at a price that nobody
 * wanted.
 */
export function isTypedPrice(text: unknown): boolean {
  const price = parsePriceInput(text);
  return price >= 0 && round2(price) === price;
}

export const isTypedPriceOrBlank = (text: string): boolean => text.trim() === "" || isTypedPrice(text);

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
