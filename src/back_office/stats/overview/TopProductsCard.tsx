import { useState } from "react";
import { formatAmount, tr } from "@/i18n";
import { ds, Panel, SegmentButton, SegmentedControl } from "@/ui/kit";
import type { TopProductRow } from "../data/statsService";

const topProductMetrics = () =>
  [
    { id: "revenue", label: tr("Chiffre d'affaires") },
    { id: "quantity", label: tr("Quantités vendues") },
  ] as const;

interface TopProductsCardProps {
  products: readonly TopProductRow[];
  limit?: number;
  withToggle?: boolean;
}

export function TopProductsCard({ products, limit = 20, withToggle = true }: TopProductsCardProps) {
  const [metric, setMetric] = useState<"revenue" | "quantity">("revenue");
  const best = products
    // The list has also what was only given back in this period.
    .filter(({ quantity, revenue }) => quantity > 0 || revenue > 0)
    .sort((a, b) => b[metric] - a[metric])
    .slice(0, limit);
  const highest = best[0]?.[metric] ?? 0;

  return (
    <Panel as="section" className="min-w-0">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h2 className={ds.text.sectionTitle}>{tr("Top {{p0}} produits", { p0: limit })}</h2>
        {withToggle && (
          <SegmentedControl role="group" aria-label={tr("Indicateur")}>
            {topProductMetrics().map(({ id, label }) => (
              <SegmentButton key={id} active={id === metric} onClick={() => setMetric(id)} className="h-9 px-3 text-sm">
                {label}
              </SegmentButton>
            ))}
          </SegmentedControl>
        )}
      </div>
      {best.length === 0 && <p className="mt-3 text-sm text-muted">{tr("Aucune donnée")}</p>}
      <ol className="mt-3 flex flex-col gap-2.5">
        {best.map((product) => (
          <li key={`${product.productId} ${product.name}`} className="text-sm">
            <div className="flex items-baseline justify-between gap-3">
              <span className="min-w-0 truncate font-semibold uppercase">{product.name}</span>
              <span className="shrink-0 tabular-nums">
                {metric === "revenue" ? formatAmount(product.revenue) : `×${product.quantity}`}
              </span>
            </div>
            <span aria-hidden className="mt-1 block h-1.5 rounded-full bg-surface-2">
              <span
                className="block h-full rounded-full bg-action"
                style={{ width: `${highest > 0 ? Math.max(2, (product[metric] / highest) * 100) : 0}%` }}
              />
            </span>
          </li>
        ))}
      </ol>
    </Panel>
  );
}
