import { tr } from "@/i18n";

interface VatCountry {
  code: string;
  readonly name: string;
  rates: readonly number[];
  defaultRate: number;
  /** What receipts call the tax identifier there. */
  taxIdLabel: string;
}

const country = (
  code: string,
  name: () => string,
  rates: readonly number[],
  defaultRate: number,
  taxIdLabel: string,
): VatCountry => ({
  code,
  rates,
  defaultRate,
  taxIdLabel,
  get name() {
    return name();
  },
});

const FRANCE = country("FR", () => tr("France"), [2.1, 5.5, 10, 20], 10, "TVA");

export const VAT_COUNTRIES: readonly VatCountry[] = [
  FRANCE,
  country("AE", () => tr("Émirats arabes unis"), [0, 5], 5, "TRN"),
  country("SA", () => tr("Arabie saoudite"), [0, 15], 15, "VAT No."),
  country("QA", () => tr("Qatar"), [0], 0, "Tax No."),
  country("MA", () => tr("Maroc"), [0, 7, 10, 14, 20], 10, "ICE"),
  country("GB", () => tr("Royaume-Uni"), [0, 5, 20], 20, "VAT No."),
];

export const findVatCountry = (code: string | undefined): VatCountry =>
  VAT_COUNTRIES.find((entry) => entry.code === code) ?? FRANCE;

/** A small business may owe none: it uses 0 % alone. One whose server knows no rates yet owes it. */
export const owesNoVat = ({ vatRates }: { vatRates: readonly number[] }): boolean => Math.max(...vatRates) === 0;

/** Drinks with alcohol are at a country's full rate, whatever is served with them. */
export const alcoholRateOf = (settings: { country?: string; vatRates: readonly number[] }): number =>
  owesNoVat(settings) ? 0 : Math.max(...findVatCountry(settings.country).rates);

/** The rate of a new product: the chosen one as long as it is offered, else the highest of the usual ones. */
export function defaultVatRateAmong(rates: readonly number[], chosen: number): number {
  if (rates.includes(chosen)) return chosen;
  return Math.max(rates[0] ?? 0, ...rates.filter((rate) => rate <= 10));
}
