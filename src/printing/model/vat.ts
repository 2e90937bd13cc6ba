import { round2 } from "@/core/lib/money";
import type { VatBreakdown } from "./printPayload";

/** What a line without a rate of its own is sold at. */
export const DEFAULT_VAT_RATE = 10;

export interface TaxedLine {
  taxRate?: number | null;
  totalPrice: number;
}

const addTo = (breakdown: VatBreakdown, rate: number, ttc: number, tva: number) => {
  const entry = (breakdown[rate] ??= { ht: 0, tva: 0, ttc: 0 });
  entry.ttc += ttc;
  entry.tva += tva;
};

/**
 * The VAT of a receipt by rate. What the whole order lost is spread over its rates; a negative discount adds, as a
 * delivery fee does. The amounts add up to what is paid, and each line of the table to its last column: the cent that
 * rounding loses goes to the largest rate.
 */
export function vatBreakdown(lines: readonly TaxedLine[], discount = 0): VatBreakdown {
  const breakdown: VatBreakdown = {};
  for (const { taxRate, totalPrice } of lines) {
    const rate = taxRate ?? DEFAULT_VAT_RATE;
    addTo(breakdown, rate, totalPrice, round2(totalPrice - totalPrice / (1 + rate / 100)));
  }
  const total = Object.values(breakdown).reduce((sum, { ttc }) => sum + ttc, 0);
  const due = round2(Math.max(0, total - discount));
  if (total <= 0 && due > 0) {
    // Everything was offered, only the delivery is paid.
    const rate = lines[0]?.taxRate ?? DEFAULT_VAT_RATE;
    addTo(breakdown, rate, due, due - due / (1 + rate / 100));
  }
  const factor = total > 0 ? due / total : 1;
  const entries = Object.values(breakdown);
  for (const entry of entries) {
    entry.ttc = round2(entry.ttc * factor);
    entry.tva = round2(entry.tva * factor);
  }
  const largest = entries.reduce((best, entry) => (best && best.ttc >= entry.ttc ? best : entry), entries[0]);
  if (largest) largest.ttc = round2(largest.ttc + due - entries.reduce((sum, { ttc }) => sum + ttc, 0));
  for (const entry of entries) entry.ht = round2(entry.ttc - entry.tva);
  return breakdown;
}

export interface VatTotals {
  tvaBreakdown: VatBreakdown;
  /** Without VAT. */
  subtotal: number;
  tax: number;
}

export function vatBreakdownTotals(lines: readonly TaxedLine[], discount?: number | null): VatTotals {
  const tvaBreakdown = vatBreakdown(lines, discount ?? 0);
  const entries = Object.values(tvaBreakdown);
  return {
    tvaBreakdown,
    subtotal: round2(entries.reduce((sum, { ht }) => sum + ht, 0)),
    tax: round2(entries.reduce((sum, { tva }) => sum + tva, 0)),
  };
}
