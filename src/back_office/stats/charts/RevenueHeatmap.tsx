import { useState } from "react";
import { twoDigits } from "@/core/lib/text";
import { formatMoney, tr } from "@/i18n";
import { ds, EmptyState, Panel } from "@/ui/kit";
import type { HourlyHeatmap } from "../data/statsService";
import { ChartTable } from "./ChartTable";
import { getHeatStyle } from "./colors";

const heatmapDayLabels = () => [tr("Dim"), tr("Lun"), tr("Mar"), tr("Mer"), tr("Jeu"), tr("Ven"), tr("Sam")];
const HOURS = Array.from({ length: 24 }, (_, hour) => hour);

/** The revenue of each hour of the week. */
export function RevenueHeatmap({ data, loading }: { data: HourlyHeatmap | null; loading: boolean }) {
  const [hovered, setHovered] = useState<{ day: number; hour: number }>();
  if (loading) return <Panel className="text-sm text-muted">{tr("Chargement de la heat map...")}</Panel>;

  const title = tr("Heat map CA par jour et heure");
  const matrix = data?.matrix ?? [];
  const highest = Math.max(0, ...matrix.flatMap((row) => row.map(({ revenue }) => revenue)));

  if (highest === 0) {
    return (
      <Panel as="section">
        <h2 className={ds.text.sectionTitle}>{title}</h2>
        <EmptyState compact title={tr("Aucune donnée sur cette période")} />
      </Panel>
    );
  }

  const days = heatmapDayLabels();
  const cell = hovered && matrix[hovered.day]?.[hovered.hour];

  return (
    <Panel as="section" className="overflow-x-auto">
      <div className="flex flex-wrap items-baseline justify-between gap-2">
        <h2 className={ds.text.sectionTitle}>{title}</h2>
        <p className="text-sm text-muted tabular-nums">
          {cell
            ? tr("{{p0}} {{p1}}h — {{p2}} ({{p3}} cmd)", {
                p0: days[hovered.day] ?? "",
                p1: twoDigits(hovered.hour),
                p2: formatMoney(cell.revenue),
                p3: cell.orders,
              })
            : tr("Survolez une cellule")}
        </p>
      </div>
      <div
        aria-hidden
        className="mt-3 grid min-w-[640px] grid-cols-[40px_repeat(24,minmax(20px,1fr))] gap-0.5 text-xs text-muted"
        onPointerLeave={() => setHovered(undefined)}
      >
        <span />
        {HOURS.map((hour) => (
          <span key={hour}>{hour % 3 === 0 ? hour : ""}</span>
        ))}
        {matrix.map((row, day) => [
          <span key={day} className="self-center">
            {days[day]}
          </span>,
          ...row.map(({ hour, revenue }) => (
            <span
              key={`${day} ${hour}`}
              onPointerEnter={() => setHovered({ day, hour })}
              className="aspect-square rounded-xs"
              style={getHeatStyle(revenue / highest)}
            />
          )),
        ])}
      </div>
      <p aria-hidden className="mt-3 flex items-center gap-1.5 text-xs text-muted">
        {tr("Faible")}
        {[0.1, 0.3, 0.5, 0.7, 0.9, 1].map((ratio) => (
          <span key={ratio} className="size-4 rounded-xs" style={getHeatStyle(ratio)} />
        ))}
        {tr("Fort")}
      </p>
      <ChartTable
        title={title}
        rows={matrix.flatMap((row, day) =>
          row
            .filter(({ revenue }) => revenue > 0)
            .map(({ hour, revenue }): [string, string] => [`${days[day]} ${twoDigits(hour)}h`, formatMoney(revenue)]),
        )}
      />
    </Panel>
  );
}
