import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { businessDateOf } from "@/core/time";
import { formatAmount, tr, trPlural } from "@/i18n";
import { useNow } from "@/ui/date/useNow";
import { cn, ds, Panel } from "@/ui/kit";
import type { DailyComparison } from "../data/statsService";
import { trendOf } from "../trend";

const box = "min-w-0 rounded-md p-3";

export function DailyComparisonPanel({
  comparison: { date, today, yesterday, lastWeekSameDay },
  growth,
}: {
  comparison: DailyComparison;
  growth: number;
}) {
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const dayStart = useStore(businessStore, (state) => state.dayStartMinutes);
  const now = useNow("server", 60_000);
  // At one in the night it is still yesterday's service.
  const isToday = date === businessDateOf(now, timeZone, dayStart);
  const { Icon: Trend, color } = trendOf(growth);

  return (
    <Panel as="section">
      <h2 className={ds.text.sectionTitle}>{tr("Comparaison journalière")}</h2>
      <div className="mt-3 grid gap-3 md:grid-cols-3">
        <div className={cn(box, "bg-action/10")}>
          <p className={ds.text.eyebrow}>{isToday ? tr("Aujourd'hui") : tr("Jour sélectionné")}</p>
          <p className="font-display text-xl font-bold tabular-nums">{formatAmount(today.revenue)}</p>
          <p className="text-sm text-muted">
            {tr("{{n}} cmd — moy.", { n: today.orders })} {formatAmount(today.avgTicket)}
          </p>
        </div>
        <div className={cn(box, "bg-surface-2")}>
          <p className={ds.text.eyebrow}>{isToday ? tr("Hier") : tr("Veille")}</p>
          <p className="font-display text-xl font-bold tabular-nums">{formatAmount(yesterday.revenue)}</p>
          <p className="flex flex-wrap items-center gap-1 text-sm text-muted">
            {trPlural(yesterday.orders, "{{n}} commande ·", "{{n}} commandes ·")}
            <strong className={cn("inline-flex items-center gap-1", color)}>
              <Trend aria-hidden size={15} />
              {growth >= 0 ? "+" : ""}
              {growth}%
            </strong>
          </p>
        </div>
        <div className={cn(box, "bg-surface-2")}>
          <p className={ds.text.eyebrow}>{tr("Même jour S-1")}</p>
          <p className="font-display text-xl font-bold tabular-nums">{formatAmount(lastWeekSameDay.revenue)}</p>
          <p className="text-sm text-muted">{trPlural(lastWeekSameDay.orders, "{{n}} commande", "{{n}} commandes")}</p>
        </div>
      </div>
    </Panel>
  );
}
