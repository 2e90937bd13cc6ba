import type { MenuSettings } from "@/back_office/shared/catalogue/menuSettings";
import { toggled } from "@/core/lib/toggled";
import { tr } from "@/i18n";
import { defaultVatRateAmong, findVatCountry } from "@/pricing/vatCountries";

interface VatRateOption {
  rate: number;
  label: string;
  description: string;
}

/** The rates that the section can offer, in the order in which they are shown. */
export const VAT_RATE_OPTIONS = (): readonly VatRateOption[] => [
  { rate: 20, label: "20 %", description: tr("Taux normal") },
  { rate: 15, label: "15 %", description: tr("Taux élevé (hors France)") },
  { rate: 14, label: "14 %", description: tr("Taux intermédiaire (hors France, ex. Maroc)") },
  { rate: 10, label: "10 %", description: tr("Taux intermédiaire") },
  { rate: 7, label: "7 %", description: tr("Taux intermédiaire (hors France)") },
  { rate: 5.5, label: "5,5 %", description: tr("Taux réduit") },
  { rate: 5, label: "5 %", description: tr("Taux réduit (hors France, ex. Émirats)") },
  { rate: 2.1, label: "2,1 %", description: tr("Taux particulier") },
  { rate: 0, label: "0 %", description: tr("Exonéré") },
];

type VatSettings = Pick<MenuSettings, "vatRates" | "defaultVatRate">;

export function applyVatCountry(code: string): Required<Pick<MenuSettings, "country">> & VatSettings {
  const { code: country, rates, defaultRate } = findVatCountry(code);
  return { country, vatRates: [...rates], defaultVatRate: defaultRate };
}

/** The country's rates, and whatever else the restaurant uses. A small business may owe no VAT, in France too. */
export const vatRateChoices = ({ country, vatRates }: Pick<MenuSettings, "country" | "vatRates">): VatRateOption[] =>
  VAT_RATE_OPTIONS().filter(({ rate }) => [0, ...findVatCountry(country).rates, ...vatRates].includes(rate));

/** The last rate stays: a product needs one. */
export function toggleVatRate({ vatRates, defaultVatRate }: VatSettings, rate: number): VatSettings {
  const rates = toggled(vatRates, rate);

  return rates.length === 0
    ? { vatRates, defaultVatRate }
    : { vatRates: rates, defaultVatRate: defaultVatRateAmong(rates, defaultVatRate) };
}

export const isSameRates = (a: readonly number[], b: readonly number[]): boolean =>
  a.length === b.length && a.every((rate) => b.includes(rate));
