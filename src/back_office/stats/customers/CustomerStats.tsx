import { formatMoney, tr, trPlural } from "@/i18n";
import { EmptyState, Panel } from "@/ui/kit";
import { percentOf } from "../amounts";
import { fetchCustomerStats } from "../data/statsService";
import { useAsyncData } from "../data/useAsyncData";
import { CatchmentZones } from "./CatchmentZones";
import { InactiveCustomersCard } from "./InactiveCustomersCard";
import { customerSegments } from "./segments";
import { SegmentTrend } from "./SegmentTrend";

/** Who the known customers of the last thirty days are. */
export function CustomerStats() {
  const { data, failed, loading } = useAsyncData(() => fetchCustomerStats());
  if (loading) return <Panel aria-busy className="h-64 animate-pulse" />;

  if (failed || !data || data.identifiedOrders === 0) {
    return (
      <Panel>
        <EmptyState
          compact
          title={
            data ? tr("Aucun client identifié sur cette période") : tr("Impossible de charger les statistiques clients")
          }
        />
      </Panel>
    );
  }

  const texts = new Map(customerSegments().map((segment) => [segment.id, segment]));

  return (
    <div className="flex flex-col gap-4">
      <div>
        <h2 className="font-display text-lg font-bold">{tr("Qui sont vos clients ?")}</h2>
        <p className="text-sm text-muted">
          {tr("Clients identifiés ·")} 30 {tr("derniers jours ·")}{" "}
          {trPlural(data.identifiedCustomers, "{{n}} client", "{{n}} clients")},{" "}
          {percentOf(data.identifiedOrders, data.totalOrders)} {tr("% des commandes")}
        </p>
      </div>
      <ul className="grid gap-3 md:grid-cols-3">
        {data.segments.map(({ id, customers, share, revenue, avgBasket }) => (
          <li key={id}>
            <Panel>
              <p className="font-semibold">{texts.get(id)?.name}</p>
              <p className="text-sm text-muted">{texts.get(id)?.caption}</p>
              <p className="mt-2 flex items-baseline gap-2">
                <strong className="font-display text-3xl font-bold tabular-nums">{customers}</strong>
                <span className="text-sm text-muted">
                  {share} {tr("% des clients")}
                </span>
              </p>
              <dl className="mt-2 grid grid-cols-[1fr_auto] gap-y-1 text-sm">
                <dt className="text-muted">{tr("Chiffre d'affaires")}</dt>
                <dd className="font-semibold tabular-nums">{formatMoney(revenue)}</dd>
                <dt className="text-muted">{tr("Panier moyen")}</dt>
                <dd className="font-semibold tabular-nums">{formatMoney(avgBasket)}</dd>
              </dl>
            </Panel>
          </li>
        ))}
      </ul>
      <CatchmentZones
        zones={data.postalCodes}
        identifiedCustomers={data.identifiedCustomers}
        origin={data.origin}
        reach={data.reach}
      />
      <div className="grid items-start gap-4 xl:grid-cols-[3fr_2fr]">
        <SegmentTrend trend={data.trend} />
        <InactiveCustomersCard inactive={data.inactive} />
      </div>
    </div>
  );
}
