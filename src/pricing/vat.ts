import { round2 } from "@/core/lib/money";

/** What a line without a rate of its own is sold at. */
export const DEFAULT_VAT_RATE = 10;

export interface TaxedLine {
  taxRate?: number | null;
  totalPrice: number;
}

export interface VatShare {
  ht: number;
  tva: number;
  ttc: number;
}

/** By rate. */
export type VatBreakdown = Record<string, VatShare>;

/**
 * The VAT in what is paid for some lines. Whatever the whole order lost or gained is spread over their rates. Rounded
 * once for each rate, so that receipts, screens and reports all say the same; the cent that rounding loses goes to the
 * largest rate.
 */
export function vatShares(lines: readonly TaxedLine[], due: number): Array<VatShare & { rate: number }> {
  if (due < 0) return vatShares(lines, -due).map(({ rate, ht, tva, ttc }) => ({ rate, ht: -ht, tva: -tva, ttc: -ttc }));
  const gross = new Map<number, number>();
  for (const { taxRate, totalPrice } of lines)
    gross.set(taxRate ?? DEFAULT_VAT_RATE, (gross.get(taxRate ?? DEFAULT_VAT_RATE) ?? 0) + totalPrice);
  const total = [...gross.values()].reduce((sum, amount) => sum + amount, 0);
  // Everything was offered, only the delivery is paid.
  if (total <= 0) gross.set(lines[0]?.taxRate ?? DEFAULT_VAT_RATE, due);
  const shares = [...gross].map(([rate, amount]) => ({
    rate,
    ttc: round2(total > 0 ? (amount * due) / total : amount),
  }));
  const largest = shares.reduce((best, share) => (best && best.ttc >= share.ttc ? best : share), shares[0]);
  if (largest) largest.ttc = round2(largest.ttc + due - shares.reduce((sum, { ttc }) => sum + ttc, 0));

  return shares.map(({ rate, ttc }) => {
    const tva = round2(ttc - ttc / (1 + rate / 100));
    return { rate, ht: round2(ttc - tva), tva, ttc };
  });
}

export const vatOf = (lines: readonly TaxedLine[], due: number): VatBreakdown =>
  Object.fromEntries(vatShares(lines, due).map(({ rate, ...share }) => [rate, share]));

export interface VatTotals {
  tvaBreakdown: VatBreakdown;
  /** Without VAT. */
  subtotal: number;
  tax: number;
}

/** The same for lines from which something is taken off; a negative discount adds, as a delivery fee does. */
export function vatBreakdownTotals(lines: readonly TaxedLine[], discount?: number | null): VatTotals {
  const due = round2(Math.max(0, lines.reduce((sum, { totalPrice }) => sum + totalPrice, 0) - (discount ?? 0)));
  const tvaBreakdown = vatOf(lines, due);
  const entries = Object.values(tvaBreakdown);

  return {
    tvaBreakdown,
    subtotal: round2(entries.reduce((sum, { ht }) => sum + ht, 0)),
    tax: round2(entries.reduce((sum, { tva }) => sum + tva, 0)),
  };
}
