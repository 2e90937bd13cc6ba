import { storage } from "@/core/lib/storage";

/** How tables are chosen: from a list, from the plan, or from both side by side. */
export type TableViewMode = "list" | "both" | "plan";

const KEY = "caisse_table_view_mode";

export function initialTableViewMode(): TableViewMode {
  const stored = storage.get(KEY);
  return stored === "list" || stored === "both" ? stored : "plan";
}

export const saveTableViewMode = (mode: TableViewMode): void => void storage.set(KEY, mode);
