import { storage } from "@/core/lib/storage";
import { getCurrency } from "@/i18n";

const LABEL_KEY = "caisse-tax-id-label";
const COUNTRY_KEY = "caisse-tax-country";
const DEFAULT_LABEL = "TVA";

const readLabel = (value: unknown): string =>
  typeof value === "string" && value.trim() !== "" ? value.trim().slice(0, 20) : DEFAULT_LABEL;
const readCountry = (value: unknown): string | null =>
  typeof value === "string" && /^[A-Z]{2}$/.test(value) ? value : null;

let label = storage.get(LABEL_KEY) || DEFAULT_LABEL;
let country = readCountry(storage.get(COUNTRY_KEY));

/** What the restaurant calls its tax identifier, and the country whose tax rules apply. */
export function setTaxContext(context: { taxIdLabel?: unknown; taxCountry?: unknown }): void {
  label = readLabel(context.taxIdLabel);
  storage.set(LABEL_KEY, label);
  country = readCountry(context.taxCountry);
  if (country) storage.set(COUNTRY_KEY, country);
  else storage.remove(COUNTRY_KEY);
}

export const getTaxContext = () => ({ taxIdLabel: label, taxCountry: country });

export const getTaxIdLabel = (): string => label;

export const isFrenchTaxContext = (): boolean => (country ? country === "FR" : getCurrency() === "EUR");
