import { ArrowUpRight } from "lucide-react";
import { formatMoney, tr } from "@/i18n";
import { SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { fetchOfferStats, type StatsRange } from "../data/statsService";
import { useAsyncData } from "../data/useAsyncData";

export function OfferKpiTile({ range, onOpen }: { range: StatsRange; onOpen: () => void }) {
  const { data } = useAsyncData(() => fetchOfferStats(range), [range.from, range.to, range.fromTime, range.toTime]);
  const count = data ? data.totals.uses + (data.gifted?.quantity ?? 0) : null;

  const hint = () => {
    if (count === null) return undefined;
    return count > 0 ? tr("{{p0}} offre(s) et offert(s)", { p0: count }) : tr("Aucune offre sur la période");
  };

  return (
    <button
      type="button"
      aria-label={tr("Voir le détail des offres")}
      onClick={onOpen}
      className="focus-halo relative grid min-w-0 rounded-lg text-start"
    >
      <SalesKpiCard
        label={tr("Offre")}
        accent="amber"
        value={data ? formatMoney(data.totals.cost + (data.gifted?.cost ?? 0)) : "-"}
        hint={hint()}
      />
      <ArrowUpRight aria-hidden size={18} className="absolute end-2 top-2 text-muted" />
    </button>
  );
}
