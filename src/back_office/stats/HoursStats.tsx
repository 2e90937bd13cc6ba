import { twoDigits } from "@/core/lib/text";
import { formatAmount, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { figuresTable, tableFrame } from "@/ui/tables/tableStyles";
import { shareText } from "./amounts";
import { RevenueHeatmap } from "./charts/RevenueHeatmap";
import type { HourlyHeatmap, HourlyRevenueRow } from "./data/statsService";

interface HoursStatsProps {
  hourlyData: readonly HourlyRevenueRow[];
  totalRevenue: number;
  peakHour: HourlyRevenueRow;
  heatmap: HourlyHeatmap | null;
  isHeatmapLoading: boolean;
}

export const HoursStats = ({ hourlyData, totalRevenue, peakHour, heatmap, isHeatmapLoading }: HoursStatsProps) => (
  <div className="flex flex-col gap-4">
    <RevenueHeatmap data={heatmap} loading={isHeatmapLoading} />
    <section className={tableFrame}>
      <h2 className={cn(ds.text.sectionTitle, "px-4 pt-4 pb-2")}>{tr("Détail par heure")}</h2>
      <table className={figuresTable}>
        <thead>
          <tr>
            <th>{tr("Heure")}</th>
            <th>{tr("CA")}</th>
            <th>{tr("Commandes")}</th>
            <th>{tr("Panier moy.")}</th>
            <th>{tr("% du CA")}</th>
          </tr>
        </thead>
        <tbody>
          {hourlyData
            .filter(({ orders }) => orders > 0)
            .map(({ hour, revenue, orders }) => (
              <tr key={hour} className={cn(hour === peakHour.hour && "bg-action/10")}>
                <td className="font-semibold">
                  {twoDigits(hour)}h{" "}
                  {hour === peakHour.hour && (
                    <span className={cn(ds.badge.base, ds.badge.action, "ms-1 px-1.5 py-0.5 text-[11px]")}>
                      {tr("POINTE")}
                    </span>
                  )}
                </td>
                <td>{formatAmount(revenue)}</td>
                <td>{orders}</td>
                <td>{formatAmount(revenue / orders)}</td>
                <td>{shareText(revenue, totalRevenue)}</td>
              </tr>
            ))}
        </tbody>
      </table>
    </section>
  </div>
);
