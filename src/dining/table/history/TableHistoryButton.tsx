import { ChevronRight, History } from "lucide-react";
import { useMemo, useState } from "react";
import { tr } from "@/i18n";
import type { CancelledItem, TableEvent } from "@/tables/store/tableData";
import { buildTableHistory } from "./tableHistory";
import { TableHistoryDrawer } from "./TableHistoryDrawer";

export interface TableHistoryButtonProps {
  handoffs: readonly TableEvent[] | undefined;
  cancelled: readonly CancelledItem[] | undefined;
}

/** One line that counts what happened at the table, and opens the list of it. */
export function TableHistoryButton({ handoffs, cancelled }: TableHistoryButtonProps) {
  const [isOpen, setOpen] = useState(false);
  const entries = useMemo(() => buildTableHistory(handoffs, cancelled), [handoffs, cancelled]);
  if (entries.length === 0) return null;

  const struck = entries.filter((entry) => entry.struck).length;

  return (
    <>
      <button
        type="button"
        onClick={() => setOpen(true)}
        className="focus-halo mt-1 flex min-h-11 w-full items-center gap-2 px-3 text-start text-sm text-muted can-hover:bg-surface-2 active:bg-surface-2"
      >
        <History aria-hidden size={16} className="shrink-0" />
        <span className="min-w-0 flex-1 truncate">
          <span className="font-semibold text-main">{tr("Historique")}</span> ·{" "}
          {tr("{{p0}} action(s)", { p0: entries.length })}
          {struck > 0 && <span className="text-error"> · {tr("{{p0}} annulé(s)", { p0: struck })}</span>}
        </span>
        <ChevronRight aria-hidden size={16} className="shrink-0 rtl:-scale-x-100" />
      </button>
      {isOpen && <TableHistoryDrawer entries={entries} onClose={() => setOpen(false)} />}
    </>
  );
}
