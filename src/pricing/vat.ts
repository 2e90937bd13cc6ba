import { round2 } from "@/core/lib/money";

/** What a line without a rate of its own is sold at. */
export const DEFAULT_VAT_RATE = 10;

/** What of the price of one unit is taxed at which rate. */
export interface TaxPart {
  rate: number;
  amount: number;
}

export interface TaxedLine {
  taxRate?: number | null;
  /** Where a line has dishes of several rates: a combo. Without it all of the line is at `taxRate`. */
  taxParts?: readonly TaxPart[] | undefined;
  /** What a loyalty reward paid of it: that is this dish's own, and no other dish gets cheaper by it. */
  rewardAmount?: number;
  totalPrice: number;
}

/** What of a line the customer pays with the rest of the order. */
export const worthOf = ({ totalPrice, rewardAmount = 0 }: Pick<TaxedLine, "totalPrice" | "rewardAmount">): number =>
  Math.max(0, totalPrice - rewardAmount);

/** What some of a line's money comes to at each of its rates. */
function spreadOverRates({ taxRate, taxParts = [] }: Omit<TaxedLine, "totalPrice">, amount: number): TaxPart[] {
  const whole = taxParts.reduce((sum, part) => sum + part.amount, 0);
  if (whole <= 0) return [{ rate: taxRate ?? DEFAULT_VAT_RATE, amount }];
  return taxParts.map((part) => ({ rate: part.rate, amount: (amount * part.amount) / whole }));
}

export interface VatShare {
  ht: number;
  tva: number;
  ttc: number;
}

/** By rate. */
export type VatBreakdown = Record<string, VatShare>;

/** What some of a line's money is before tax. */
export const withoutVat = (line: Omit<TaxedLine, "totalPrice">, amount: number): number =>
  spreadOverRates(line, amount).reduce((sum, part) => sum + part.amount / (1 + part.rate / 100), 0);

/**
 * The VAT in what is paid for some lines. Whatever the whole order lost or gained is spread over their rates. Rounded
 * once for each rate, so that receipts, screens and reports all say the same; the cent that rounding loses goes to the
 * largest rate.
 */
export function vatShares(lines: readonly TaxedLine[], due: number): Array<VatShare & { rate: number }> {
  if (due < 0) return vatShares(lines, -due).map(({ rate, ht, tva, ttc }) => ({ rate, ht: -ht, tva: -tva, ttc: -ttc }));

  const gross = new Map<number, number>();
  for (const line of lines)
    for (const { rate, amount } of spreadOverRates(line, worthOf(line)))
      gross.set(rate, (gross.get(rate) ?? 0) + amount);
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

const totalsOf = (tvaBreakdown: VatBreakdown): VatTotals => {
  const entries = Object.values(tvaBreakdown);

  return {
    tvaBreakdown,
    subtotal: round2(entries.reduce((sum, { ht }) => sum + ht, 0)),
    tax: round2(entries.reduce((sum, { tva }) => sum + tva, 0)),
  };
};

/** Of several orders together: each was rounded for itself, and so the books have it. */
export function addVat(orders: readonly VatTotals[]): VatTotals {
  const all: VatBreakdown = {};

  for (const { tvaBreakdown } of orders) {
    for (const [rate, { ht, tva, ttc }] of Object.entries(tvaBreakdown)) {
      const sum = all[rate] ?? { ht: 0, tva: 0, ttc: 0 };
      all[rate] = { ht: round2(sum.ht + ht), tva: round2(sum.tva + tva), ttc: round2(sum.ttc + ttc) };
    }
  }

  return totalsOf(all);
}

/** The VAT in what is paid for these lines, whatever they cost. */
export const vatTotals = (lines: readonly TaxedLine[], due: number): VatTotals => totalsOf(vatOf(lines, due));

/** The VAT of lines from which something is taken off; a negative discount adds, as a delivery fee does. */
export function vatBreakdownTotals(lines: readonly TaxedLine[], discount?: number | null): VatTotals {
  const total = lines.reduce((sum, { totalPrice }) => sum + totalPrice, 0);
  return vatTotals(lines, round2(Math.max(0, total - (discount ?? 0))));
}
