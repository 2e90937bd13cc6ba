import type { ReactNode } from "react";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { TablePlanPicker } from "@/register/table/TablePlanPicker";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableViewMode } from "@/tables/store/tableViewMode";

export interface TablePickerPaneProps {
  view: TableViewMode;
  /** The tables that may be chosen. */
  candidates: readonly FloorTable[];
  selectedTableId: string | null;
  onPick: (table: FloorTable) => void;
  /** The candidates as a list. */
  list: ReactNode;
}

/** Chooses a table from a list, on the plan, or with both side by side. */
export function TablePickerPane({ view, candidates, selectedTableId, onPick, list }: TablePickerPaneProps) {
  if (view === "list") return list;
  const pick = (table: FloorTable) => {
    const candidate = candidates.find(({ id }) => id === table.id);
    if (candidate) onPick(candidate);
    else notifStore.getState().addNotif(tr("{{p0}} ne peut pas être choisie ici", { p0: table.name }), "info");
  };
  const plan = (
    <div className="h-[58dvh] min-h-0 min-w-0 flex-1">
      <TablePlanPicker selectedTableId={selectedTableId} onPick={pick} />
    </div>
  );
  if (view === "plan") return plan;
  return (
    <div className="flex gap-4 max-md:flex-col">
      <div className="shrink-0 overflow-y-auto overscroll-contain max-md:max-h-56 md:h-[58dvh] md:w-72">{list}</div>
      {plan}
    </div>
  );
}
