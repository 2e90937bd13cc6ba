import { CURRENCY_LOCALES, currencySymbol, getCurrency, isSupportedCurrency } from "./currency";

export interface MoneyOptions {
  currency?: string;
  locale?: string;
  sign?: "never" | "always" | "exceptZero";
  compact?: boolean;
}

// Building a formatter costs more than using it a hundred times; a cart redraws dozens of amounts at each tap.
const formatters = new Map<string, Intl.NumberFormat>();

function formatterFor(
  locale: string,
  currency: string,
  signDisplay: "auto" | "always" | "exceptZero",
): Intl.NumberFormat {
  const key = `${locale}|${currency}|${signDisplay}`;
  let formatter = formatters.get(key);

  if (!formatter) {
    formatter = new Intl.NumberFormat(locale, {
      style: "currency",
      currency,
      signDisplay,
      minimumFractionDigits: 2,
      maximumFractionDigits: 2,
    });
    formatters.set(key, formatter);
  }

  return formatter;
}

const SIGN_DISPLAY = { never: "auto", always: "always", exceptZero: "exceptZero" } as const;

function toAmount(value: unknown): number {
  const number = typeof value === "string" && value.trim() !== "" ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : 0;
}

const THOUSANDS = /\B(?=(\d{3})+$)/g;

/**
 * An amount of whole cents the way the French write euros, spaces aside like everywhere here. The browser's own
 * formatter takes a slow tablet a tenth of a second to get ready, just when it should show its first screen.
 */
function writtenEuros(amount: number): string | null {
  const text = Math.abs(amount).toFixed(2);
  if (Number(text) !== Math.abs(amount) || Math.abs(amount) >= 1e9 || Object.is(amount, -0)) return null;
  return `${amount < 0 ? "-" : ""}${text.slice(0, -3).replace(THOUSANDS, " ")},${text.slice(-2)} €`;
}

/** An amount as people read it: always two decimals, in the restaurant's currency and that currency's habits. */
export function formatMoney(value: unknown, options: MoneyOptions = {}): string {
  const currency = options.currency ?? getCurrency();
  const locale = options.locale ?? (isSupportedCurrency(currency) ? CURRENCY_LOCALES[currency] : "fr-FR");
  const amount = toAmount(value);
  const sign = SIGN_DISPLAY[options.sign ?? "never"];
  const euros = currency === "EUR" && locale === "fr-FR" && sign === "auto" ? writtenEuros(amount) : null;
  const text = euros ?? formatterFor(locale, currency, sign).format(amount);
  return options.compact ? text.replace(/\s/g, "") : text.replace(/[\u00a0\u202f]/g, " ");
}

/** An amount as the receipts and the fiscal reports have it: with a point, whatever the currency's habits. */
export const formatAmount = (value: unknown): string => `${toAmount(value).toFixed(2)} ${currencySymbol()}`;

/** The same without its space, for lists with little room. */
export const shortAmount = (value: unknown): string => formatAmount(value).replace(" ", "");

/** What is not known yet is no sum that anybody could ask for. */
export const orUnknown = (amount: number | undefined, format: (amount: number) => string): string =>
  amount === undefined ? "?" : format(amount);
