import { TicketPercent } from "lucide-react";
import { formatMoney, tr } from "@/i18n";
import { cn, EmptyState, Panel } from "@/ui/kit";
import { SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { fetchOfferStats, type StatsRange } from "../data/statsService";
import { useAsyncData } from "../data/useAsyncData";
import { GiftedItemsCard } from "./GiftedItemsCard";
import { OfferBalanceTable } from "./OfferBalanceTable";

/** What the restaurant gave away. */
export function OffersStats({ range }: { range: StatsRange }) {
  const { data, loading } = useAsyncData(
    () => fetchOfferStats(range),
    [range.from, range.to, range.fromTime, range.toTime],
  );

  if (!data) {
    if (loading) return <Panel aria-busy className="h-64 animate-pulse" />;

    return (
      <Panel>
        <EmptyState compact title={tr("Impossible de charger le bilan des offres")} />
      </Panel>
    );
  }

  const { totals, gifted, offers, promos, activeOffers } = data;

  return (
    <div aria-busy={loading} className={cn("flex flex-col gap-4 transition-opacity", loading && "opacity-60")}>
      <div className="grid gap-3 md:grid-cols-3">
        <SalesKpiCard
          label={tr("Offert à la caisse")}
          value={formatMoney(gifted?.cost ?? 0)}
          tone="error"
          hint={tr("{{p0}} article(s) offert(s) sur la période", { p0: gifted?.quantity ?? 0 })}
        />
        <SalesKpiCard
          label={tr("Remises des offres et promos")}
          value={formatMoney(totals.cost)}
          hint={
            totals.uses > 0
              ? tr("{{p0}} utilisation(s) sur la période", { p0: totals.uses })
              : tr("Aucune utilisation sur la période")
          }
        />
        <SalesKpiCard label={tr("Offres actives")} value={activeOffers} hint={tr("en cours en ce moment")} />
      </div>
      <GiftedItemsCard
        lines={gifted?.lines ?? []}
        quantity={gifted?.quantity ?? 0}
        cost={gifted?.cost ?? 0}
        orders={gifted?.orders}
      />
      {offers.length === 0 && promos.length === 0 ? (
        <Panel>
          <EmptyState
            compact
            icon={<TicketPercent size={28} />}
            title={tr("Aucune offre automatique ni code promo utilisé sur cette période.")}
          />
        </Panel>
      ) : (
        <div className="grid items-start gap-4 xl:grid-cols-2">
          <OfferBalanceTable
            title={tr("Bilan des offres")}
            hint={tr("Remises automatiques appliquées au prix des articles (depuis la mise en service du suivi).")}
            emptyTitle={tr("Aucune offre utilisée sur cette période")}
            label={tr("Offre")}
            rows={offers.map((offer) => ({ ...offer, key: offer.id }))}
          />
          <OfferBalanceTable
            title={tr("Bilan des codes promo")}
            emptyTitle={tr("Aucun code promo utilisé sur cette période")}
            label={tr("Code")}
            rows={promos.map((promo) => ({ ...promo, key: promo.code, name: promo.code }))}
          />
        </div>
      )}
    </div>
  );
}
