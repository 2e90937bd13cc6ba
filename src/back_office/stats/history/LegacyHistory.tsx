/*
 * Shows one imported report in full: its key figures, its days, its categories and its staff,
 * followed by the comparison with this till. The selected id is the only state; the report, the
 * money format and the totals are derived from it on each render. The cards and tables follow the
 * selection, while LegacyComparison also gets the whole list because it covers all the imports.
 */
import { History } from "lucide-react";
import { useState } from "react";
import { formatMoney, tr } from "@/i18n";
import { cn, ds, Panel, StatCard } from "@/ui/kit";
import { figuresTable, nameCell, tableFrame } from "@/ui/tables/tableStyles";
import { StatsBarChart } from "../charts/StatsBarChart";
import type { LegacyReport } from "../data/legacyReport";
import { groupLegacyProducts, legacyAverageTicket } from "./comparison";
import { dayLong, dayLongYear, dayShort, wholeNumber } from "./dates";
import { LegacyCategoryTable, shareOf } from "./LegacyCategoryTable";
import { LegacyComparison } from "./LegacyComparison";

/**
 * Takes anything with a revenue, so it serves both products and staff.
 */
const sumOf = (entries: ReadonlyArray<{ revenue: number }>) => entries.reduce((sum, { revenue }) => sum + revenue, 0);

/** What the restaurant sold before it had this till. */
export function LegacyHistory({ reports }: { reports: readonly LegacyReport[] }) {
  // The first report is selected at the start. The id is kept and not the report, so a list loaded
  // again gives the fresh object.
  const [selected, setSelected] = useState(reports[0]?.id);
  // Falls back to the first report when the selected id is no longer in the list.
  const report = reports.find(({ id }) => id === selected) ?? reports[0];
  // With no report nothing is shown. The test stands after the hook, as hooks have to run in the
  // same order on each render.
  if (!report) return null;

  // A narrow card would else break a large amount between its thousands.
  const money = (amount: number) => formatMoney(amount, { currency: report.currency }).replaceAll(" ", "\u00a0");
  // The shares of the staff are taken of their own sum and not of the revenue of the report.
  // Takings that belong to no employee would else keep the shares from adding up to 100 %.
  const staffTotal = sumOf(report.staff);

  // The period selector appears from two reports on. maxBars is set to the number of days so that
  // each day can have its bar. The staff list is copied before it is sorted, because sort works in
  // place and the list belongs to the report passed in. The category total is the sum of the
  // products for the same reason as the staff total.
  return (
    <div className="flex flex-col gap-4">
      <Panel className="flex flex-wrap items-center gap-3">
        <History aria-hidden size={24} className="text-muted" />
        <div className="min-w-60 flex-1">
          <h2 className="font-display text-lg font-bold">
            {report.source} — {dayLong(report.periodFrom)} → {dayLongYear(report.periodTo)}
          </h2>
          <p className="text-sm text-muted">
            {tr(
              "Chiffres repris de votre ancien logiciel de caisse. Ce ne sont pas des ventes enregistrées dans VARNO : ils n’entrent ni dans la comptabilité ni dans les autres statistiques.",
            )}
          </p>
        </div>
        {reports.length > 1 && (
          <select
            aria-label={tr("Période importée")}
            value={report.id}
            onChange={({ target }) => setSelected(target.value)}
            className={ds.select}
          >
            {reports.map(({ id, source, periodFrom, periodTo }) => (
              <option key={id} value={id}>
                {source} · {periodFrom} → {periodTo}
              </option>
            ))}
          </select>
        )}
      </Panel>
      <div className="grid grid-cols-2 gap-3 xl:grid-cols-4">
        <StatCard
          label={tr("CA encaissé")}
          value={money(report.revenue)}
          subvalue={`${tr("HT")} ${money(report.netRevenue)} · ${tr("TVA")} ${money(report.vat)}`}
        />
        <StatCard label={tr("Commandes")} value={wholeNumber(report.ordersCount)} />
        <StatCard label={tr("Panier moyen")} value={money(legacyAverageTicket(report))} />
        <StatCard
          label={tr("Remises")}
          value={money(report.discounts)}
          subvalue={`${tr("Avant remises")} ${money(report.revenueBeforeDiscounts)}`}
        />
      </div>
      <StatsBarChart
        title={tr("CA par journée")}
        data={report.days.map(({ date, revenue }) => ({ label: dayShort(date), value: revenue }))}
        maxBars={report.days.length}
      />
      <LegacyCategoryTable
        categories={groupLegacyProducts(report.products)}
        money={money}
        total={sumOf(report.products)}
      />
      {report.staff.length > 0 && (
        <section className={tableFrame}>
          <h2 className={cn(ds.text.sectionTitle, "px-4 pt-4 pb-2")}>{tr("CA par employé")}</h2>
          <table className={figuresTable}>
            <tbody>
              {[...report.staff]
                .sort((a, b) => b.revenue - a.revenue)
                .map(({ name, revenue }) => (
                  <tr key={name}>
                    <td className={nameCell}>{name}</td>
                    <td>{money(revenue)}</td>
                    <td>{shareOf(revenue, staffTotal)}</td>
                  </tr>
                ))}
            </tbody>
          </table>
        </section>
      )}
      <LegacyComparison reports={reports} report={report} money={money} />
    </div>
  );
}
