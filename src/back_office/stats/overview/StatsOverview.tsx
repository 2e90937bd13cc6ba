import { twoDigits } from "@/core/lib/text";
import { formatAmount, formatMoney, tr } from "@/i18n";
import { kpiGrid, SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { StatsBarChart } from "../charts/StatsBarChart";
import type {
  DailyComparison,
  HourlyRevenueRow,
  PaymentMethodTotals,
  PeriodComparison,
  StatsRange,
  TopProductRow,
} from "../data/statsService";
import { DailyComparisonPanel } from "./DailyComparisonPanel";
import { OfferKpiTile } from "./OfferKpiTile";
import { PaymentSplitCard } from "./PaymentSplitCard";
import { PeriodComparisonCard } from "./PeriodComparisonCard";
import { TopProductsCard } from "./TopProductsCard";

export interface StatsOverviewProps {
  comparison: DailyComparison | null;
  topProducts: readonly TopProductRow[];
  /** In the order of the business day. */
  hourlyData: readonly HourlyRevenueRow[];
  paymentMethods: PaymentMethodTotals;
  totalRevenue: number;
  totalOrders: number;
  avgTicket: number;
  growth: number;
  periodComparison: PeriodComparison | null;
  isComparisonLoading: boolean;
  isSingleDay: boolean;
  range: StatsRange;
  onOpenOffers: () => void;
}

export function formatPeriodVariation(variation: number | null | undefined): string | undefined {
  if (variation === undefined) return undefined;
  if (variation === null) return tr("Période préc. à {{p0}}", { p0: formatMoney(0) });
  return tr("{{p0}}{{p1}}% vs période préc.", { p0: variation >= 0 ? "+" : "", p1: variation });
}

export function StatsOverview(props: StatsOverviewProps) {
  const {
    comparison,
    topProducts,
    hourlyData,
    paymentMethods,
    totalRevenue,
    totalOrders,
    avgTicket,
    growth,
    periodComparison,
    isComparisonLoading,
    isSingleDay,
    range,
    onOpenOffers,
  } = props;
  const hours = hourlyData
    .filter(({ revenue, orders }) => revenue > 0 || orders > 0)
    .map(({ hour, revenue, orders }) => ({
      label: `${twoDigits(hour)}h`,
      value: revenue,
      subLabel: tr("{{p0}} cmd", { p0: orders }),
    }));

  return (
    <div className="flex flex-col gap-3">
      <div className={kpiGrid}>
        <SalesKpiCard
          label={tr("CA période")}
          value={formatAmount(totalRevenue)}
          hint={formatPeriodVariation(periodComparison?.variation?.revenue)}
          accent="green"
        />
        <SalesKpiCard
          label={tr("Commandes")}
          value={totalOrders}
          hint={
            periodComparison?.previous
              ? tr("Période préc. : {{p0}}", { p0: periodComparison.previous.orders })
              : undefined
          }
          accent="blue"
        />
        <SalesKpiCard label={tr("Panier moyen")} value={formatAmount(avgTicket)} accent="amber" />
        <OfferKpiTile range={range} onOpen={onOpenOffers} />
      </div>
      <PeriodComparisonCard comparison={periodComparison} loading={isComparisonLoading} />
      <div className="grid items-start gap-4 xl:grid-cols-[1.6fr_1fr]">
        <StatsBarChart title={tr("Chiffre d'affaires par heure")} data={hours} maxBars={24} />
        <TopProductsCard products={topProducts} limit={5} withToggle={false} />
      </div>
      <div className="grid items-start gap-4 xl:grid-cols-[5fr_7fr]">
        <PaymentSplitCard paymentMethods={paymentMethods} totalRevenue={totalRevenue} totalOrders={totalOrders} />
        {isSingleDay && comparison && <DailyComparisonPanel comparison={comparison} growth={growth} />}
      </div>
    </div>
  );
}
