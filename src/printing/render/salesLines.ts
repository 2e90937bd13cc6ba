import type { ReportSalesFigures } from "@/core/cash/reports";
import { round2 } from "@/core/lib/money";

/** One line of a report's sales summary. The label is French: whoever shows it translates it. */
export interface SalesLine {
  label: string;
  /** A VAT rate, as "5,5%". */
  suffix?: string;
  amount: number;
  emphasis?: boolean;
}

export const SALES_DISCOUNT_KINDS = [
  ["free", "Articles offerts"],
  ["line", "Remises articles"],
  ["formula", "Formules"],
  ["offers", "Offres"],
  ["group", "Remises groupe"],
  ["manual", "Remises commande"],
  ["promo", "Codes promo"],
  ["loyalty", "Fidelite"],
] as const;

export const formatRatePercent = (rate: number): string => `${String(rate).replace(".", ",")}%`;

/**
 * From what was sold to what came in, line by line. A refund takes back the discount or the fee of an earlier sale: it
 * stands there with the other sign, or the lines would not add up. A server may leave out what there was none of.
 */
export function buildSalesLines(sales: ReportSalesFigures): SalesLine[] {
  const discounts = SALES_DISCOUNT_KINDS.filter(([kind]) => sales.discounts[kind]).map(([kind, label]) => ({
    label,
    amount: -sales.discounts[kind],
  }));

  return [
    { label: "Ventes brutes TTC", amount: sales.grossSales },
    ...discounts,
    ...(discounts.length > 0 ? [{ label: "Total remises", amount: -sales.discounts.total, emphasis: true }] : []),
    ...(sales.deliveryFees ? [{ label: "Frais de livraison", amount: sales.deliveryFees }] : []),
    { label: "CA TTC", amount: round2(sales.netSales + sales.deliveryFees), emphasis: true },
    { label: "Total HT", amount: sales.totalHT },
    ...sales.vat.flatMap(({ rate, ht, tva }) => [
      { label: "HT", suffix: formatRatePercent(rate), amount: ht },
      { label: "TVA", suffix: formatRatePercent(rate), amount: tva },
    ]),
    { label: "Total TVA", amount: sales.totalTVA, emphasis: true },
  ];
}
