import { tr } from "@/i18n";
import { ViewModeToggle } from "@/register/table/ViewModeToggle";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableViewMode } from "@/tables/store/tableViewMode";
import { ds } from "@/ui/kit";
import { TableChoiceList } from "./TableChoiceList";
import { TablePickerPane } from "./TablePickerPane";

export interface TargetTableProps {
  tables: readonly FloorTable[];
  selectedTableId: string | null;
  onPick: (tableId: string) => void;
  view: TableViewMode;
  onView: (view: TableViewMode) => void;
}

/** Chooses the table that dishes move to. */
export function TargetTable({ tables, selectedTableId, onPick, view, onView }: TargetTableProps) {
  const pick = ({ id }: FloorTable) => onPick(id);

  return (
    <section className="flex flex-col gap-2">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h3 className={ds.text.sectionTitle}>{tr("Vers la table")}</h3>
        <ViewModeToggle view={view} onChange={onView} />
      </div>
      <TablePickerPane
        view={view}
        candidates={tables}
        selectedTableId={selectedTableId}
        onPick={pick}
        list={
          <TableChoiceList tables={tables} selectedTableId={selectedTableId} onPick={pick} isNarrow={view === "both"} />
        }
      />
    </section>
  );
}
