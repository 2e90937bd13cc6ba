import { Link } from "react-router";
import { formatMoney, tr } from "@/i18n";
import { PeriodPicker, usePeriodRange } from "@/ui/date";
import { cn, ds, ErrorRetry, Panel } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { figuresTable, nameCell } from "@/ui/tables/tableStyles";
import { fetchOperationalStats } from "../stats/data/statsService";

/** What everybody sold in a period. */
export function PerformanceTab() {
  const period = usePeriodRange("today");
  const { from, to } = period;
  const { value, error, reload, isLoading } = useLoaded(`${from} ${to}`, () => fetchOperationalStats(from, to), {
    keepsLast: true,
  });

  const figures = () => {
    if (error)
      return (
        <ErrorRetry message={tr("Impossible de charger les performances.")} onRetry={reload} isRetrying={isLoading} />
      );
    if (!value) return <p className="text-sm text-muted">{tr("Chargement…")}</p>;

    return (
      <Panel as="section" padding="none" className="min-w-0">
        <h2 className={cn(ds.text.sectionTitle, "px-4 py-3")}>{tr("CA par employé")}</h2>
        <div className="overflow-x-auto">
          <table className={figuresTable}>
            <thead>
              <tr>
                {[
                  tr("Employé"),
                  tr("Commandes"),
                  tr("CA"),
                  tr("Panier moy."),
                  tr("Préparation moy."),
                  tr("Remb./Avoirs"),
                ].map((title) => (
                  <th key={title}>{title}</th>
                ))}
              </tr>
            </thead>
            <tbody>
              {value.byEmployee.length === 0 && (
                <tr>
                  <td colSpan={6} className="text-center text-muted">
                    {tr("Aucune vente sur la période")}
                  </td>
                </tr>
              )}
              {value.byEmployee.map(
                ({ id, label, orders, revenue, avgTicket, avgPreparationMinutes, refundCount = 0 }) => (
                  <tr key={id ?? label}>
                    <td className={nameCell}>{label}</td>
                    <td>{orders}</td>
                    <td>{formatMoney(revenue)}</td>
                    <td>{formatMoney(avgTicket)}</td>
                    <td>{avgPreparationMinutes ? `${avgPreparationMinutes} min` : "—"}</td>
                    <td className={cn(refundCount !== 0 && "font-bold text-error")}>{refundCount}</td>
                  </tr>
                ),
              )}
            </tbody>
          </table>
        </div>
      </Panel>
    );
  };

  return (
    <div className="flex flex-col gap-3">
      <PeriodPicker period={period} withTimes={false} />
      {figures()}
      <p className="text-sm text-muted">
        {tr("Chaque commande est attribuée à l'employé connecté. Détails complets dans")}{" "}
        <Link to="/stats" className="font-semibold text-action-text underline">
          {tr("Statistiques › Opérations")}
        </Link>
        .
      </p>
    </div>
  );
}
