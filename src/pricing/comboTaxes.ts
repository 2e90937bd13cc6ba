import { round2 } from "@/core/lib/money";
import { DEFAULT_VAT_RATE, type TaxPart } from "./vat";

/** A dish that was chosen in a combo. */
export interface ComboDish {
  vatRate: number | null | undefined;
  /** What it costs alone, offers aside. */
  menuPrice: number;
  /** What this choice and its options cost beyond the combo's price. */
  extra: number;
}

/**
 * What of a combo's price is taxed at which rate, the largest part first. The price is spread over the dishes by what
 * each costs alone; what a choice costs extra is its own.
 */
export function comboTaxes(price: number, dishes: readonly ComboDish[]): TaxPart[] {
  const alone = dishes.reduce((sum, { menuPrice }) => sum + menuPrice, 0);
  const byRate = new Map<number, number>();

  for (const { vatRate, menuPrice, extra } of dishes) {
    const share = alone > 0 ? menuPrice / alone : 1 / dishes.length;
    const rate = vatRate ?? DEFAULT_VAT_RATE;
    byRate.set(rate, (byRate.get(rate) ?? 0) + price * share + extra);
  }

  const parts = [...byRate]
    .map(([rate, amount]) => ({ rate, amount: round2(amount) }))
    .filter(({ amount }) => amount > 0)
    .sort((a, b) => b.amount - a.amount || a.rate - b.rate);
  const [largest] = parts;
  const whole = price + dishes.reduce((sum, { extra }) => sum + extra, 0);
  if (largest) largest.amount = round2(largest.amount + whole - parts.reduce((sum, { amount }) => sum + amount, 0));
  return parts;
}
