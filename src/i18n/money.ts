import { CURRENCY_LOCALES, currencySymbol, getCurrency, isSupportedCurrency } from "./currency";

export interface MoneyOptions {
  currency?: string;
  locale?: string;
  sign?: "never" | "always" | "exceptZero";
  compact?: boolean;
}

// Building a formatter costs more than using it a hundred times; a cart redraws dozens of amounts at each tap.
const formatters = new Map<string, Intl.NumberFormat>();

function formatterFor(locale: string, currency: string, signDisplay: "auto" | "always" | "exceptZero"): Intl.NumberFormat {
  const key = `${locale}|${currency}|${signDisplay}`;
  let formatter = formatters.get(key);
  if (!formatter) {
    formatter = new Intl.NumberFormat(locale, { style: "currency", currency, signDisplay, minimumFractionDigits: 2, maximumFractionDigits: 2 });
    formatters.set(key, formatter);
  }
  return formatter;
}

const SIGN_DISPLAY = { never: "auto", always: "always", exceptZero: "exceptZero" } as const;

function toAmount(value: unknown): number {
  const number = typeof value === "string" && value.trim() !== "" ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : 0;
}

/** An amount as people read it: always two decimals, in the restaurant's currency and that currency's habits. */
export function formatMoney(value: unknown, options: MoneyOptions = {}): string {
  const currency = options.currency ?? getCurrency();
  const locale = options.locale ?? (isSupportedCurrency(currency) ? CURRENCY_LOCALES[currency] : "fr-FR");
  const text = formatterFor(locale, currency, SIGN_DISPLAY[options.sign ?? "never"]).format(toAmount(value));
  return options.compact ? text.replace(/\s/g, "") : text.replace(/[\u00a0\u202f]/g, " ");
}

/** An amount as the receipts and the fiscal reports have it: with a point, whatever the currency's habits. */
export const formatAmount = (value: unknown): string => `${toAmount(value).toFixed(2)} ${currencySymbol()}`;
