/*
 * Reads numbers typed into the loyalty form, checks them against inclusive limits and writes
 * numbers back for display. Both parsers answer null for input that cannot be used.
 */
import { parsePrice } from "@/back_office/shared/catalogue/prices";
import { parseStockInteger } from "@/back_office/shared/stock/stockForm";
import { customerLocale } from "@/customers/i18n";

export interface Range {
  min: number;
  max: number;
}

export const CASHBACK_RANGE: Range = { min: 0.5, max: 50 };
export const POINTS_PER_EURO_RANGE: Range = { min: 0.1, max: 100 };
export const STAMPS_RANGE: Range = { min: 2, max: 50 };
export const REWARD_COST_RANGE: Range = { min: 1, max: 100_000 };

const isWithin = (value: number, { min, max }: Range) => value >= min && value <= max;

/** With one decimal. The limits hold for what was typed. */
export function parseDecimal(text: string, range: Range): number | null {
  // The range is checked before rounding, so with a minimum of 0.5 a typed 0.46 is refused
  // although it would round to 0.5.
  const value = parsePrice(text);
  return isWithin(value, range) ? Math.round(value * 10 + 0.000000001) / 10 : null;
}

export function parseWhole(text: string, range: Range): number | null {
  const value = parseStockInteger(text);
  // Zero gives null whatever the range, because the value must also be truthy.
  return value && isWithin(value, range) ? value : null;
}

export const withComma = (value: number): string => String(value).replace(".", ",");

export const groupedNumber = (value: number): string => value.toLocaleString(customerLocale());
