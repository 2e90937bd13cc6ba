import { currencySymbol } from "@/i18n";

export const joinedAmount = (amount: number): string => `${amount.toFixed(2)}${currencySymbol()}`;

export const percentOf = (part: number, whole: number): number => (whole === 0 ? 0 : Math.round((part / whole) * 100));

export const shareText = (part: number, whole: number): string => `${percentOf(part, whole)}%`;
