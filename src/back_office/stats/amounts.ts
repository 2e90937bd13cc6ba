import { currencySymbol, formatMoney } from "@/i18n";

/** 12.5 reads "12.50 €": the same in every language, so that columns line up. */
export const fixedAmount = (amount: number): string => `${amount.toFixed(2)} ${currencySymbol()}`;

export const joinedAmount = (amount: number): string => `${amount.toFixed(2)}${currencySymbol()}`;

export const moneyText = (amount: number): string => formatMoney(amount);

export const percentOf = (part: number, whole: number): number => (whole === 0 ? 0 : Math.round((part / whole) * 100));

export const shareText = (part: number, whole: number): string => `${percentOf(part, whole)}%`;
