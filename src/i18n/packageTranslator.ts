import { fillPlaceholders, isPlural, type TextParams } from "./tr";

type Translate = (text: string, params?: TextParams) => string;

/**
 * A translation entry point for a package that can also live without the application around it:
 * until a translator is handed in, it shows its French texts with their placeholders filled.
 */
export function createPackageTranslator() {
  let translate: Translate | null = null;
  let symbol: (() => string) | null = null;

  const text: Translate = (french, params) => {
    if (translate) return translate(french, params);
    return params ? fillPlaceholders(french, params) : french;
  };

  return {
    tr: text,
    trPlural: (n: number, singular: string, plural: string, params?: TextParams) =>
      text(isPlural(n, text("fr-FR")) ? plural : singular, { n, ...params }),
    currencySymbol: () => symbol?.() ?? "€",
    dateLocale: () => text("fr-FR"),
    setTranslator: (next: Translate) => {
      translate = next;
    },
    setCurrencyProvider: (next: () => string) => {
      symbol = next;
    },
  };
}
