/*
 * Draws the takings of both tills as one series of daily bars and repeats the amounts as text rows
 * for ChartTable. The points come one a day, gaps included, with null on a side that has no
 * figure. That null drives the sentence above the chart, leaves the place in the chart empty and
 * keeps the day out of the text rows.
 */
import { Bar, BarChart, CartesianGrid, Legend, ResponsiveContainer, Tooltip, XAxis, YAxis } from "recharts";
import { tr, trPlural } from "@/i18n";
import { ds, Panel } from "@/ui/kit";
import { ChartTable } from "../charts/ChartTable";
import { CHART_COLORS } from "../charts/colors";
import { axisText } from "../charts/StatsBarChart";
import type { DaySeriesPoint } from "./comparison";
import { dayShort } from "./dates";

interface LegacyDaySeriesChartProps {
  days: readonly DaySeriesPoint[];
  source: string;
  money: (amount: number) => string;
}

export function LegacyDaySeriesChart({ days, source, money }: LegacyDaySeriesChartProps) {
  const title = tr("Évolution du CA par journée");
  // Counts the days known to neither side. A day with takings of 0 is not among them: it has a
  // figure, and that figure is zero.
  const empty = days.filter(({ legacy, varno }) => legacy === null && varno === null).length;

  // Both bars share a stack, so a day known to one side gets a full bar in the middle of its place
  // and not half a place beside an empty one. ResponsiveContainer takes its size from its parent,
  // which is why the wrapper has a fixed height; without it the chart would have none. The drawing
  // is hidden from screen readers and has its keyboard layer off, since the text rows carry the
  // same amounts.
  return (
    <Panel as="section" aria-label={title} className="min-w-0">
      <h2 className={ds.text.sectionTitle}>{title}</h2>
      <p className="text-sm text-muted">
        {empty > 0
          ? trPlural(
              empty,
              "{{n}} journée sans données (ni ancien logiciel, ni VARNO) reste vide.",
              "{{n}} journées sans données (ni ancien logiciel, ni VARNO) restent vides.",
            )
          : tr("Ancien logiciel puis VARNO, sur une même courbe.")}
      </p>
      <div aria-hidden className="mt-3 h-[280px]">
        <ResponsiveContainer>
          <BarChart
            data={days.map((day) => ({ ...day, label: dayShort(day.date) }))}
            margin={{ top: 4, right: 4, bottom: 0, left: 0 }}
            accessibilityLayer={false}
          >
            <CartesianGrid vertical={false} strokeDasharray="3 3" stroke={CHART_COLORS.border} />
            <XAxis
              dataKey="label"
              interval="preserveStartEnd"
              minTickGap={16}
              tickLine={false}
              axisLine={false}
              tick={axisText}
            />
            <YAxis width="auto" tickLine={false} axisLine={false} tick={axisText} />
            <Tooltip
              cursor={{ fill: CHART_COLORS.surface2 }}
              formatter={(value) => money(Number(value))}
              contentStyle={{
                background: "var(--color-surface)",
                border: `1px solid ${CHART_COLORS.border}`,
                borderRadius: 8,
                color: CHART_COLORS.textMain,
              }}
            />
            <Legend />
            <Bar
              dataKey="legacy"
              name={source}
              stackId="day"
              fill={CHART_COLORS.textLight}
              radius={[3, 3, 0, 0]}
              maxBarSize={24}
              isAnimationActive={false}
            />
            <Bar
              dataKey="varno"
              name="VARNO"
              stackId="day"
              fill={CHART_COLORS.action}
              radius={[3, 3, 0, 0]}
              maxBarSize={24}
              isAnimationActive={false}
            />
          </BarChart>
        </ResponsiveContainer>
      </div>
      <ChartTable
        title={title}
        rows={days.flatMap(({ date, legacy, varno }): Array<[string, string]> => {
          // The operator passes over null alone, so an imported amount of 0 is kept and labelled
          // with its source. A day that is null on both sides returns an empty list, which flatMap
          // drops, so gaps give no row.
          const amount = legacy ?? varno;
          return amount === null ? [] : [[`${dayShort(date)} (${legacy === null ? "VARNO" : source})`, money(amount)]];
        })}
      />
    </Panel>
  );
}
