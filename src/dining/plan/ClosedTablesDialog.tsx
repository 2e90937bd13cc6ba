import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { coversWord, durationMinutes, formatMinutes } from "@/floor/planTexts";
import { formatAmount, formatDayAndTime, tr } from "@/i18n";
import type { ClosedTableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableLabel } from "@/tables/tableName";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, EmptyState, StatCard } from "@/ui/kit";

const minutesOf = ({ openedAt, closedAt }: ClosedTableSession) => durationMinutes(openedAt, closedAt);

function Figures({ closed }: { closed: readonly ClosedTableSession[] }) {
  const revenue = closed.reduce((sum, entry) => sum + entry.revenue, 0);
  const mean = Math.round(closed.reduce((sum, entry) => sum + minutesOf(entry), 0) / closed.length);

  return (
    <div className="grid grid-cols-3 gap-2">
      <StatCard label={tr("Sessions")} value={closed.length} />
      <StatCard label={tr("CA total")} value={formatAmount(revenue)} />
      <StatCard label={tr("Duree moy.")} value={formatMinutes(mean)} />
    </div>
  );
}

/** What the tables have brought in, newest first. */
export function ClosedTablesDialog({ onClose }: { onClose: () => void }) {
  const history = useStore(tableStore, (state) => state.history);
  const [name, setName] = useState("");
  const closed = name === "" ? history : history.filter(({ tableName }) => tableName === name);
  const names = [...new Set(history.map(({ tableName }) => tableName))].sort();

  return (
    <ModalShell title={tr("Historique des tables")} onClose={onClose} maxWidth="max-w-2xl">
      <div className="flex flex-col gap-4">
        {history.length > 0 && (
          <select
            aria-label={tr("Table")}
            value={name}
            onChange={(event) => setName(event.target.value)}
            className={cn(ds.select, "w-full sm:w-64")}
          >
            <option value="">{tr("Toutes les tables")}</option>
            {names.map((each) => (
              <option key={each} value={each}>
                {each}
              </option>
            ))}
          </select>
        )}
        {closed.length === 0 ? (
          <EmptyState title={tr("Aucune session dans l'historique")} />
        ) : (
          <>
            <Figures closed={closed} />
            <ul className="divide-y divide-border">
              {closed.map((entry) => (
                <li
                  key={entry.id}
                  className="flex min-h-12 flex-wrap items-center gap-x-4 gap-y-1 py-2 text-sm tabular-nums"
                >
                  <span className="flex min-w-24 flex-1 items-center gap-1.5 font-semibold">
                    {tableLabel(entry.tableName)}
                    {entry.closeReason === "forced" && (
                      <span
                        title={tr("Fermee manuellement — articles non payes potentiellement perdus")}
                        className="text-warning"
                      >
                        <TriangleAlert
                          aria-label={tr("Fermee manuellement — articles non payes potentiellement perdus")}
                          size={16}
                        />
                      </span>
                    )}
                  </span>
                  <span className="text-muted">{formatDayAndTime(entry.closedAt)}</span>
                  <span className="text-muted">
                    {entry.couverts} {coversWord(entry.couverts)}
                  </span>
                  <span className="w-12 text-muted">{formatMinutes(minutesOf(entry))}</span>
                  <strong className="w-24 text-end">{formatAmount(entry.revenue)}</strong>
                </li>
              ))}
            </ul>
          </>
        )}
      </div>
    </ModalShell>
  );
}
