import { ChartColumn, Clock, CreditCard, FileText, Gift, History, Landmark, Package, Users, Zap } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useSearchParams } from "react-router";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import {
  getAnalysedWindow,
  getGrowthVsYesterday,
  getPaymentTotals,
  getPeakHour,
  getPresetRange,
  isTodayOrLater,
} from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { FiscalPanel } from "@/payments/fiscal/FiscalPanel";
import { type Period, usePeriodRange } from "@/ui/date";
import { ErrorRetry, ModuleHeader } from "@/ui/kit";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { CustomerStats } from "./customers/CustomerStats";
import { fetchLegacyReports } from "./data/statsService";
import { useAsyncData } from "./data/useAsyncData";
import { useStatsData } from "./data/useStatsData";
import { dayShortYear } from "./history/dates";
import { LegacyHistory } from "./history/LegacyHistory";
import { HoursStats } from "./HoursStats";
import { OffersStats } from "./offers/OffersStats";
import { OperationsStats } from "./OperationsStats";
import { StatsOverview } from "./overview/StatsOverview";
import { PaymentsStats } from "./PaymentsStats";
import { PeriodBar } from "./PeriodBar";
import { ProductsStats } from "./products/ProductsStats";
import "./print.css";

const statsTabs = () =>
  [
    { id: "overview", label: tr("Vue d'ensemble"), icon: <ChartColumn aria-hidden size={18} /> },
    { id: "products", label: tr("Produits"), icon: <Package aria-hidden size={18} /> },
    { id: "payments", label: tr("Paiements"), icon: <CreditCard aria-hidden size={18} /> },
    { id: "hours", label: tr("Horaires"), icon: <Clock aria-hidden size={18} /> },
    { id: "customers", label: tr("Clients"), icon: <Users aria-hidden size={18} /> },
    { id: "offers", label: tr("Offres"), icon: <Gift aria-hidden size={18} /> },
    { id: "operations", label: tr("Opérations"), icon: <Zap aria-hidden size={18} /> },
    { id: "reports", label: tr("Rapports X / Z"), icon: <FileText aria-hidden size={18} /> },
    { id: "fiscal", label: tr("Fiscal"), icon: <Landmark aria-hidden size={18} /> },
    { id: "history", label: tr("Historique"), icon: <History aria-hidden size={18} /> },
  ] as const;

type TabId = ReturnType<typeof statsTabs>[number]["id"];

const STATS_REFRESH_MS = 60_000;

/** The figures of a period that is not over grow while somebody looks at them. */
function useAutoRefresh({ preset, range, setRange, to, fromTime, toTime }: Period, reload: (silent: boolean) => void) {
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const dayStart = useStore(businessStore, (state) => state.dayStartMinutes);
  const [first, last] = range;
  useEffect(() => {
    const timer = setInterval(() => {
      if (document.visibilityState === "hidden") return;
      const now = currentTime();

      if (preset !== "custom") {
        const present = getPresetRange(preset, now, timeZone, dayStart);
        if (present[0] !== first || present[1] !== last) return setRange(present);
      }

      if (isTodayOrLater(to, now, timeZone, dayStart)) reload(true);
    }, STATS_REFRESH_MS);

    return () => clearInterval(timer);
  }, [preset, first, last, setRange, to, fromTime, toTime, timeZone, dayStart, reload]);
}

/** For paper, which has no period bar: the turnover of an evening must not pass for that of its day. */
function periodText({ from, to, fromTime, toTime, dayStartMinutes }: Period): string {
  if (!fromTime && !toTime) return [...new Set([from, to])].map(dayShortYear).join(" → ");
  const { startDate, startTime, endDate, endTime } = getAnalysedWindow(from, to, fromTime, toTime, dayStartMinutes);

  return tr("Période analysée : du {{p0}} {{p1}} au {{p2}} {{p3}}", {
    p0: dayShortYear(startDate),
    p1: startTime,
    p2: dayShortYear(endDate),
    p3: endTime,
  });
}

/** The restaurant's figures. `reports` fills the tab of the X and Z reports. */
export function StatsView({ reports }: { reports: ReactNode }) {
  const [query] = useSearchParams();
  const [chosen, setChosen] = useState<TabId>(
    () => statsTabs().find(({ id }) => id === query.get("tab"))?.id ?? "overview",
  );
  const period = usePeriodRange("today");
  const { from, to, fromTime, toTime } = period;
  const stats = useStatsData(from, to, fromTime, toTime);
  const { data: imported } = useAsyncData(fetchLegacyReports);
  useAutoRefresh(period, stats.reload);

  const scroller = useRef<HTMLDivElement>(null);

  const open = (tab: TabId) => {
    setChosen(tab);
    if (scroller.current) scroller.current.scrollTop = 0;
  };

  const legacyReports = imported ?? [];
  const tabs = statsTabs().filter(({ id }) => id !== "history" || legacyReports.length > 0);
  const active = chosen === "history" && legacyReports.length === 0 ? "overview" : chosen;
  const { totalRevenue, totalOrders, avgTicket } = getPaymentTotals(stats.paymentMethods);
  const times = { ...(fromTime ? { fromTime } : {}), ...(toTime ? { toTime } : {}) };
  const { isLoading } = stats;

  const body = () => {
    switch (active) {
      case "overview":
        return (
          <StatsOverview
            comparison={stats.comparison}
            topProducts={stats.topProducts}
            hourlyData={stats.hourlyData}
            paymentMethods={stats.paymentMethods}
            totalRevenue={totalRevenue}
            totalOrders={totalOrders}
            avgTicket={avgTicket}
            growth={getGrowthVsYesterday(stats.comparison)}
            periodComparison={stats.periodComparison}
            isComparisonLoading={isLoading && !stats.periodComparison}
            isSingleDay={from === to}
            range={{ from, to, ...times }}
            onOpenOffers={() => open("offers")}
          />
        );
      case "products":
        return (
          <ProductsStats topProducts={stats.topProducts} totalRevenue={totalRevenue} from={from} to={to} {...times} />
        );
      case "payments":
        return (
          <PaymentsStats paymentMethods={stats.paymentMethods} totalRevenue={totalRevenue} totalOrders={totalOrders} />
        );
      case "hours":
        return (
          <HoursStats
            hourlyData={stats.hourlyData}
            totalRevenue={totalRevenue}
            peakHour={getPeakHour(stats.hourlyData)}
            heatmap={stats.heatmap}
            isHeatmapLoading={isLoading && !stats.heatmap}
          />
        );
      case "customers":
        return <CustomerStats />;
      case "offers":
        return <OffersStats range={{ from, to, ...times }} />;
      case "operations":
        return <OperationsStats stats={stats.operationalStats} loading={isLoading && !stats.operationalStats} />;
      case "fiscal":
        return <FiscalPanel />;
      case "reports":
        return reports;
      case "history":
        return <LegacyHistory reports={legacyReports} />;
    }
  };

  // The turnover comes from the payment methods, and every share on these tabs is a part of it.
  const hasTurnover = active === "overview" || active === "products" || active === "payments" || active === "hours";
  const hasFigures = hasTurnover || active === "operations";
  const isUnread = stats.unread.includes("paymentMethods");
  // The other tabs read figures of their own, and say themselves when these could not be read.
  const isIncomplete = hasFigures && stats.unread.length > 0 && !isLoading;
  const hasPeriod = active !== "reports" && active !== "history";

  return (
    <div className="stats-print flex h-full flex-col bg-background text-main">
      <ModuleHeader
        title={tr("Statistiques")}
        settings="statistiques"
        tabs={tabs}
        active={active}
        onChange={open}
        className="print:hidden"
      />
      <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto">
        {hasPeriod && <PeriodBar period={period} isLoading={isLoading} onRefresh={() => stats.reload()} />}
        <div key={active} className="flex max-w-[110rem] flex-col gap-3 px-4 py-3 md:px-6">
          <p aria-hidden className="hidden font-display text-lg font-bold print:block">
            {tr("Statistiques")} · {tabs.find(({ id }) => id === active)?.label}
            {(hasFigures || active === "offers") && ` · ${periodText(period)}`}
          </p>
          {isIncomplete && (
            <ErrorRetry
              message={tr("Certaines statistiques n'ont pas pu etre chargees")}
              onRetry={() => stats.reload()}
            />
          )}
          {/* Zeros would pass for figures. */}
          {hasTurnover && isUnread ? isLoading && <PlaceholderRows count={5} /> : body()}
        </div>
      </div>
    </div>
  );
}
