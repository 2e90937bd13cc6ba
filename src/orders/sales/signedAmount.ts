import { frenchAmount } from "@/core/lib/money";
import { currencySymbol } from "@/i18n";

function signOf(amount: number): string {
  if (amount > 0) return "+";
  return amount < 0 ? "−" : "";
}

/** An amount that came in or went out, with its sign; none for zero. */
export const formatSignedAmount = (amount: number): string =>
  `${signOf(amount)}${frenchAmount(Math.abs(amount))} ${currencySymbol()}`;
