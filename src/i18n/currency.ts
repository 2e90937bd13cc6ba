import { storage } from "@/core/lib/storage";

/** The currencies a restaurant can show, each with the locale in which its amounts are written. */
export const CURRENCY_LOCALES = {
  EUR: "fr-FR",
  USD: "en-US",
  GBP: "en-GB",
  CHF: "de-CH",
  CAD: "en-CA",
  AUD: "en-AU",
  AED: "en-AE",
  SAR: "en-SA",
  QAR: "en-QA",
  MAD: "fr-MA",
  TRY: "tr-TR",
} as const;

export type Currency = keyof typeof CURRENCY_LOCALES;

export const SUPPORTED_CURRENCIES = Object.keys(CURRENCY_LOCALES) as Currency[];

export const isSupportedCurrency = (value: unknown): value is Currency =>
  typeof value === "string" && Object.hasOwn(CURRENCY_LOCALES, value);

const CURRENCY_KEY = "caisse-currency";

const stored = storage.get(CURRENCY_KEY);
let current: Currency = isSupportedCurrency(stored) ? stored : "EUR";

export const getCurrency = (): Currency => current;

export function setCurrency(code: unknown): void {
  current = isSupportedCurrency(code) ? code : "EUR";
  storage.set(CURRENCY_KEY, current);
}

const symbols = new Map<string, string>();

/** The sign that English texts give the currency, or its code when it has none of its own. */
export function currencySymbol(code: string = current): string {
  const known = symbols.get(code);
  if (known !== undefined) return known;

  let symbol = code;

  try {
    const parts = new Intl.NumberFormat("en", { style: "currency", currency: code }).formatToParts(0);
    symbol = parts.find((part) => part.type === "currency")?.value ?? code;
  } catch {
    // Not a three-letter code: shown as it came.
  }

  symbols.set(code, symbol);
  return symbol;
}
