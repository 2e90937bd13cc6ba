import type { ReactNode } from "react";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { TablePlanPicker } from "@/register/table/TablePlanPicker";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableViewMode } from "@/tables/store/tableViewMode";
import { tableLabel } from "@/tables/tableName";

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
    else
      notifStore.getState().addNotif(tr("{{p0}} ne peut pas être choisie ici", { p0: tableLabel(table.name) }), "info");
  };

  // It has no height of its own: a column that shared its height out would leave it none.
  const plan = (
    <div className="h-[58dvh] min-w-0 shrink-0 md:flex-1">
      <TablePlanPicker selectedTableId={selectedTableId} onPick={pick} />
    </div>
  );

  if (view === "plan") return <div className="shrink-0">{plan}</div>;

  return (
    <div className="flex gap-4 max-md:flex-col">
      <div className="shrink-0 overflow-y-auto overscroll-contain max-md:max-h-56 md:h-[58dvh] md:w-72">{list}</div>
      {plan}
    </div>
  );
}
