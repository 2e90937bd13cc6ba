import { useCallback, useState } from "react";
import { initialTableViewMode, saveTableViewMode, type TableViewMode } from "@/tables/store/tableViewMode";

/** How tables are chosen; the choice is the one of the floor plan screen. */
export function useTablePickerView(): [view: TableViewMode, setView: (view: TableViewMode) => void] {
  const [view, setView] = useState(initialTableViewMode);
  const choose = useCallback((next: TableViewMode) => {
    setView(next);
    saveTableViewMode(next);
  }, []);

  return [view, choose];
}
