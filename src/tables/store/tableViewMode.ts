import { storage } from "@/core/lib/storage";

/** How tables are chosen: from a list, from the plan, or from both side by side. */
export type TableViewMode = "list" | "both" | "plan";

const KEY = "caisse_table_view_mode";

const isMode = (text: string | null): text is TableViewMode => text === "list" || text === "both" || text === "plan";

/** On a phone held upright, the tables of a whole room are too small for a finger. */
const defaultMode = (): TableViewMode => (window.matchMedia("(max-width: 39.99rem)").matches ? "list" : "plan");

export function initialTableViewMode(): TableViewMode {
  const stored = storage.get(KEY);
  return isMode(stored) ? stored : defaultMode();
}

export const saveTableViewMode = (mode: TableViewMode): void => void storage.set(KEY, mode);
