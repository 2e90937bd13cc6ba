import { currencySymbol, getCurrency } from "./currency";
import { lookUp } from "./language";

export type TextParams = Readonly<Record<string, string | number | null | undefined>>;

/**
 * `{{name}}` becomes the value of that name; a name without a value becomes nothing. `{{name|item|items}}` is the word
 * that goes with a number: much of what French writes alike for one and for many, as "art.", English does not.
 */
export const fillPlaceholders = (text: string, params: TextParams): string =>
  text.replace(/\{\{(\w+)(?:\|([^|}]*)\|([^|}]*))?\}\}/g, (_, name: string, one: string | undefined, many: string) =>
    one === undefined ? String(params[name] ?? "") : Number(params[name]) === 1 ? one : many,
  );

/**
 * The text in the language in force. French is the key: what the dictionary does not hold is shown as written.
 * Call it when the text is shown, never when a module loads, or a change of language leaves it behind.
 */
export function tr(french: string, params?: TextParams): string {
  const text = lookUp(french) ?? french;
  const filled = text.includes("{{") ? fillPlaceholders(text, params ?? {}) : text;
  return getCurrency() === "EUR" ? filled : filled.replaceAll("€", currencySymbol());
}

/** The locale of dates, times and plain numbers. Amounts have their own: see formatMoney. */
export const dateLocale = (): string => tr("fr-FR");

/** French says "0 article" and "0,5 article"; English has one thing, and "items" of any other number. */
export const isPlural = (n: number, locale: string): boolean =>
  locale === "en-GB" ? Math.abs(n) !== 1 : Math.abs(n) > 1;

export const trPlural = (n: number, singular: string, plural: string, params?: TextParams): string =>
  tr(isPlural(n, dateLocale()) ? plural : singular, { n, ...params });
