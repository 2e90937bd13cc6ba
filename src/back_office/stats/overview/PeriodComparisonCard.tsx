import { formatAmount, tr } from "@/i18n";
import { ds, Panel } from "@/ui/kit";
import type { PeriodComparison, PeriodTotals } from "../data/statsService";
import { VariationBadge } from "./VariationBadge";

const periodText = ({ from, to }: PeriodTotals) => (from === to ? from : `${from} → ${to}`);

interface PeriodMetricProps {
  label: string;
  current: string;
  previous: string;
  variation: number | null;
}

const PeriodMetric = ({ label, current, previous, variation }: PeriodMetricProps) => (
  <div className="min-w-0">
    <p className={ds.text.eyebrow}>{label}</p>
    <p className="font-display text-xl font-bold tabular-nums">{current}</p>
    <p className="text-xs text-muted">
      vs {previous} {tr("période précédente")}
    </p>
    <VariationBadge value={variation} />
  </div>
);

export function PeriodComparisonCard({
  comparison,
  loading,
}: {
  comparison: PeriodComparison | null;
  loading: boolean;
}) {
  if (loading) return <Panel className="text-sm text-muted">{tr("Chargement du comparatif...")}</Panel>;
  if (!comparison?.current || !comparison.previous || !comparison.variation) return null;
  const { current, previous, variation } = comparison;

  return (
    <Panel className="grid gap-3 xl:grid-cols-[1.2fr_2fr] xl:items-center">
      <div>
        <h2 className={ds.text.sectionTitle}>{tr("Comparatif période à période")}</h2>
        <p className="text-sm text-muted">
          {periodText(current)} {tr("contre la période précédente de même durée (")}
          {periodText(previous)})
        </p>
      </div>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-3">
        <PeriodMetric
          label={tr("CA")}
          current={formatAmount(current.revenue)}
          previous={formatAmount(previous.revenue)}
          variation={variation.revenue}
        />
        <PeriodMetric
          label={tr("Commandes")}
          current={String(current.orders)}
          previous={String(previous.orders)}
          variation={variation.orders}
        />
        <PeriodMetric
          label={tr("Panier moyen")}
          current={formatAmount(current.avgTicket)}
          previous={formatAmount(previous.avgTicket)}
          variation={variation.avgTicket}
        />
      </div>
    </Panel>
  );
}
