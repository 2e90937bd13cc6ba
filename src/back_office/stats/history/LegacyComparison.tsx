/*
 * Sets the imported reports beside the sales made on this till since then. The end of the newest
 * import decides from when own sales are loaded, and the days of both sides then feed the chart,
 * the weekday averages and the month table. Those three use all the reports, while the two tables
 * by name compare the selected report alone. Until own sales are there, the imported side is shown
 * by itself.
 */
import { Info } from "lucide-react";
import { tr } from "@/i18n";
import { ds, Panel } from "@/ui/kit";
import type { LegacyReport } from "../data/legacyReport";
import { compareByName, mergeDaySeries, monthTotals, weekdayAverages } from "./comparison";
import { MonthComparisonTable, type MonthRow, NameComparisonTable, WeekdayAverageCard } from "./comparisonCards";
import { dayLong, dayShort, dayShortYear, monthLong } from "./dates";
import { LegacyDaySeriesChart } from "./LegacyDaySeriesChart";
import { useOwnSalesSinceImport } from "./useOwnSalesSinceImport";

const STAFF_SHOWN = 20;
/**
 * Decides which days count when an average per day is taken. A day closed or without takings would
 * pull the average down.
 */
const isOpenDay = ({ revenue }: { revenue: number }) => revenue > 0;

interface LegacyComparisonProps {
  reports: readonly LegacyReport[];
  report: LegacyReport;
  money: (amount: number) => string;
}

/** The former till and this one, side by side. */
export function LegacyComparison({ reports, report, money }: LegacyComparisonProps) {
  // Dates are compared as text, which gives the right order as long as the year comes first and
  // the parts are padded. Without a start value reduce throws on an empty list, so at least one
  // report is required; LegacyHistory renders this after it has found one.
  const latest = reports.map(({ periodTo }) => periodTo).reduce((a, b) => (a > b ? a : b));
  const { data: own, loading } = useOwnSalesSinceImport(latest);
  const legacyDays = reports.flatMap(({ days }) => days);
  // While loading there are no own days, whatever the hook still holds. This also keeps the tables
  // by name hidden, since they depend on firstDay.
  const ownDays = loading ? [] : (own?.days ?? []);
  // Imported reports take one row each, whatever their length, and own sales one row a month.
  const months: MonthRow[] = [
    ...reports.map((imported) => ({
      period: `${dayShort(imported.periodFrom)} → ${dayShortYear(imported.periodTo)}`,
      source: imported.source,
      days: imported.days.filter(isOpenDay).length,
      revenue: imported.revenue,
      orders: imported.ordersCount,
    })),
    ...monthTotals(ownDays).map(({ month, ...totals }) => ({ period: monthLong(month), source: "VARNO", ...totals })),
  ];
  // The divisor for the imported side: a report of 31 days with takings on 26 is averaged over 26.
  const legacyOpen = report.days.filter(isOpenDay).length;
  const ownOpen = ownDays.filter(isOpenDay).length;
  const [firstDay] = ownDays;

  // The order of the tests matters. Loading comes first because ownDays is empty then, and the
  // later branches would report that there are no days or that loading failed. Sales that loaded
  // without a day come before the last case, where nothing was loaded.
  const explanation = () => {
    if (loading) return tr("Chargement des ventes VARNO…");
    if (firstDay)
      return tr(
        "Ventes VARNO du {{from}} à hier, ajoutées à l’historique. Seuls le CA par journée, par article et par employé sont comparés : l’ancien logiciel n’a ni les heures, ni les moyens de paiement.",
        { from: dayLong(firstDay.date) },
      );
    if (own) return tr("Pas encore de journée complète enregistrée dans VARNO après l’historique importé.");
    return tr("Les ventes VARNO n'ont pas pu être chargées : rouvrez l'onglet pour réessayer.");
  };

  return (
    <>
      <Panel as="section" className="flex gap-3">
        <Info aria-hidden size={20} className="mt-0.5 shrink-0 text-info" />
        <div>
          <h2 className={ds.text.sectionTitle}>{tr("Ancien logiciel et VARNO")}</h2>
          <p className="text-sm text-muted">{explanation()}</p>
        </div>
      </Panel>
      <LegacyDaySeriesChart days={mergeDaySeries(legacyDays, ownDays)} source={report.source} money={money} />
      <WeekdayAverageCard rows={weekdayAverages([...legacyDays, ...ownDays])} money={money} />
      <MonthComparisonTable rows={months} money={money} />
      {firstDay && own && (
        <>
          <NameComparisonTable
            title={tr("Articles : CA moyen par journée")}
            hint={tr("Rapprochés par le nom. Un article renommé dans VARNO apparaît sur deux lignes.")}
            rows={compareByName(report.products, legacyOpen, own.products, ownOpen)}
            source={report.source}
            money={money}
          />
          <NameComparisonTable
            title={tr("Employés : CA moyen par journée")}
            hint={tr("Rapprochés par le nom, sur les journées ouvertes de chaque période.")}
            rows={compareByName(report.staff, legacyOpen, own.staff, ownOpen, STAFF_SHOWN)}
            source={report.source}
            money={money}
          />
        </>
      )}
    </>
  );
}
