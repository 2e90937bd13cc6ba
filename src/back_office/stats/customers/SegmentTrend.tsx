import { tr } from "@/i18n";
import { ds, Panel } from "@/ui/kit";
import { ChartTable } from "../charts/ChartTable";
import type { CustomerStatsData } from "../data/statsService";
import { customerSegments } from "./segments";

const SEGMENT_TREND = { width: 600, plot: 150, height: 168, left: 26 } as const;

const dayOf = (date: string) => `${date.slice(8, 10)}/${date.slice(5, 7)}`;

/** How many customers of each group came each day. */
export function SegmentTrend({ trend }: { trend: CustomerStatsData["trend"] }) {
  const { width, plot, height, left } = SEGMENT_TREND;
  const segments = customerSegments();
  const max = Math.max(1, ...trend.flatMap((day) => segments.map(({ id }) => day[id])));
  const step = (width - left - 4) / Math.max(trend.length - 1, 1);
  const yOf = (value: number) => plot - (value / max) * (plot - 12) - 2;
  const labels = [...new Set([0, Math.floor(trend.length / 3), Math.floor((2 * trend.length) / 3), trend.length - 1])];

  const anchorOf = (index: number) => {
    if (index === 0) return "start";
    return index === trend.length - 1 ? "end" : "middle";
  };

  return (
    <Panel as="section" className="min-w-0">
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1">
        <h2 className={ds.text.sectionTitle}>{tr("Tendances par groupe")}</h2>
        <ul className="flex flex-wrap gap-3 text-sm text-muted">
          {segments.map(({ id, name, color, dash }) => (
            <li key={id} className="flex items-center gap-1.5">
              <svg aria-hidden width="20" height="4">
                <line x1="0" x2="20" y1="2" y2="2" stroke={color} strokeWidth="3" strokeDasharray={dash} />
              </svg>
              {name}
            </li>
          ))}
        </ul>
      </div>
      <svg
        role="img"
        aria-label={tr("Clients par jour et par groupe")}
        viewBox={`0 0 ${width} ${height}`}
        className="mt-3 w-full"
      >
        {[...new Set([0, Math.round(max / 2), max])].map((value) => (
          <g key={value}>
            <line x1={left} x2={width} y1={yOf(value)} y2={yOf(value)} className="stroke-border" />
            <text x="0" y={yOf(value) + 4} className="fill-muted text-[11px]">
              {value}
            </text>
          </g>
        ))}
        {segments.map(({ id, color, dash }) => (
          <polyline
            key={id}
            fill="none"
            stroke={color}
            strokeWidth="2"
            strokeDasharray={dash}
            points={trend.map((day, index) => `${left + index * step},${yOf(day[id])}`).join(" ")}
          />
        ))}
        {labels.map((index) => {
          const day = trend[index];

          return day ? (
            <text
              key={index}
              x={left + index * step}
              y={height - 2}
              textAnchor={anchorOf(index)}
              className="fill-muted text-[11px]"
            >
              {dayOf(day.date)}
            </text>
          ) : null;
        })}
      </svg>
      <ChartTable
        title={tr("Clients par jour et par groupe")}
        rows={trend.map((day) => [dayOf(day.date), ...segments.map(({ id, name }) => `${name} ${day[id]}`)])}
      />
      <p className="mt-2 text-xs text-muted">{tr("Clients identifiés distincts par jour")}</p>
    </Panel>
  );
}
