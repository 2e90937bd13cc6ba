import { currencySymbol } from "@/i18n";

/** An amount that came in or went out, with its sign; none for zero. */
export const formatSignedAmount = (amount: number): string => `${amount > 0 ? "+" : amount < 0 ? "−" : ""}${Math.abs(amount).toFixed(2).replace(".", ",")} ${currencySymbol()}`;
