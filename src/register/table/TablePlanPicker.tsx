import type { FloorTable } from "@/tables/store/tableData";

export interface TablePlanPickerProps {
  selectedTableId?: string | null;
  onPick: (table: FloorTable) => void;
}

export function TablePlanPicker(_props: TablePlanPickerProps) {
  return null;
}
