import { Bar, BarChart, CartesianGrid, ResponsiveContainer, Tooltip, XAxis, YAxis } from "recharts";
import { currencySymbol, formatAmount, tr } from "@/i18n";
import { ds, EmptyState, Panel } from "@/ui/kit";
import { ChartTable } from "./ChartTable";
import { CHART_COLORS } from "./colors";

export interface BarEntry {
  label: string;
  value: number;
  subLabel?: string;
}

interface StatsBarChartProps {
  title: string;
  data: readonly BarEntry[];
  unit?: string;
  maxBars?: number;
  height?: number;
}

export const axisText = { fill: CHART_COLORS.textMuted, fontSize: 12 };

export function StatsBarChart({
  title,
  data,
  unit = currencySymbol(),
  maxBars = 12,
  height = 260,
}: StatsBarChartProps) {
  const bars = data.slice(0, maxBars);
  const textOf = ({ value, subLabel }: BarEntry) =>
    `${unit === currencySymbol() ? formatAmount(value) : `${value} ${unit}`}${subLabel ? ` (${subLabel})` : ""}`;

  return (
    <Panel as="section" aria-label={title} className="min-w-0">
      <h2 className={ds.text.sectionTitle}>{title}</h2>
      {bars.length === 0 ? (
        <EmptyState compact title={tr("Aucune donnée")} />
      ) : (
        <>
          <div aria-hidden style={{ height }} className="mt-3">
            <ResponsiveContainer>
              <BarChart data={bars} margin={{ top: 4, right: 4, bottom: 0, left: 0 }} accessibilityLayer={false}>
                <CartesianGrid vertical={false} strokeDasharray="3 3" stroke={CHART_COLORS.border} />
                <XAxis dataKey="label" interval="preserveStartEnd" tickLine={false} axisLine={false} tick={axisText} />
                <YAxis width="auto" tickLine={false} axisLine={false} tick={axisText} />
                <Tooltip
                  cursor={{ fill: CHART_COLORS.surface2 }}
                  content={({ active, payload, label }) => {
                    const entry = payload?.[0]?.payload as BarEntry | undefined;

                    return active && entry ? (
                      <div className="rounded-md border border-border bg-surface px-3 py-2 text-sm text-main shadow-float">
                        <p className="font-semibold">
                          {title} · {label}
                        </p>
                        <p>{textOf(entry)}</p>
                      </div>
                    ) : null;
                  }}
                />
                <Bar
                  dataKey="value"
                  fill={CHART_COLORS.action}
                  radius={[5, 5, 0, 0]}
                  maxBarSize={40}
                  isAnimationActive={false}
                />
              </BarChart>
            </ResponsiveContainer>
          </div>
          <ChartTable title={title} rows={bars.map((entry) => [entry.label, textOf(entry)])} />
        </>
      )}
    </Panel>
  );
}
