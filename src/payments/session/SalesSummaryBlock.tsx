import type { ReportSalesFigures } from "@/core/cash/reports";
import { formatAmount, tr } from "@/i18n";
import { buildSalesLines } from "@/printing/render/salesLines";

/** How a report's turnover comes about: discounts, fees and VAT. */
export function SalesSummaryBlock({ sales }: { sales?: ReportSalesFigures | null }) {
  if (!sales) return null;

  return (
    <section className="rounded-lg border border-border p-3 text-sm">
      <h3 className="mb-1 font-semibold text-main">{tr("Ventes")}</h3>
      <dl>
        {buildSalesLines(sales).map(({ label, suffix, amount, emphasis }) => (
          <div
            key={`${label} ${suffix ?? ""}`}
            className={`flex justify-between gap-3 py-1 ${emphasis ? "font-bold text-main" : "text-muted"}`}
          >
            <dt>
              {tr(label)}
              {suffix ? ` ${suffix}` : ""}
            </dt>
            <dd className="tabular-nums">{formatAmount(amount)}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
