import { useState } from "react";
import type { TraceEntry } from "@/core/orders/service/orderTrace";
import { formatDayAndTime, tr } from "@/i18n";
import { TRACE_DOTS, traceCategory, traceEntryDetail, traceEntryTitle, traceFilters } from "@/orders/trace/traceTexts";
import { cn, Panel } from "@/ui/kit";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";

/** The server sends the latest ones: a year of them would be too much for any screen. */
const MOST_SENT = 500;

/** Everything that was written down in a member's name. */
export function MemberTraceList({ entries }: { entries: readonly TraceEntry[] }) {
  const [filter, setFilter] = useState<ReturnType<typeof traceFilters>[number]["id"]>("all");
  const shown = entries.filter((entry) => filter === "all" || traceCategory(entry) === filter);

  return (
    <div className="flex flex-col gap-3">
      <div role="group" aria-label={tr("Filtrer")} className="flex flex-wrap gap-2">
        {traceFilters().map(({ id, label }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === filter}
            onClick={() => setFilter(id)}
            className={cn(chip, id === filter ? chosenChip : otherChip)}
          >
            {label}
          </button>
        ))}
      </div>
      <Panel padding="none">
        {shown.length === 0 && <p className="p-4 text-sm text-muted">{tr("Aucune action sur la période.")}</p>}
        <ul className="divide-y divide-border">
          {shown.map((entry) => {
            const detail = traceEntryDetail(entry);

            return (
              <li key={entry.id} className="flex gap-3 px-4 py-3 text-sm">
                <span className="w-24 shrink-0 text-muted tabular-nums">{formatDayAndTime(entry.at)}</span>
                <span
                  aria-hidden
                  className={cn("mt-1.5 size-2 shrink-0 rounded-full", TRACE_DOTS[traceCategory(entry)])}
                />
                <span className="min-w-0">
                  <span className="block font-medium wrap-break-word">{traceEntryTitle(entry)}</span>
                  {detail && <span className="block text-muted">{detail}</span>}
                </span>
              </li>
            );
          })}
        </ul>
        {entries.length >= MOST_SENT && (
          <p className="border-t border-border px-4 py-2 text-sm text-muted">
            {tr("Les {{p0}} dernières actions de la période", { p0: MOST_SENT })}
          </p>
        )}
      </Panel>
      <p className="text-sm text-muted">
        {tr(
          "Ventes, remises, annulations, mouvements de caisse et actions sur les tables enregistrés à son nom, y compris depuis l’app serveurs.",
        )}
      </p>
    </div>
  );
}
