import { useStore } from "zustand";
import { useOtherTills } from "@/tables/otherTills/useOtherTills";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";

/** Without the tables that another till serves: what went there would stand on a second bill of the same table. */
export function useTablesHere(tables: readonly FloorTable[]): FloorTable[] {
  const otherTills = useOtherTills();
  const sessions = useStore(tableStore, (state) => state.sessions);
  return tables.filter(({ id }) => sessions[id] !== undefined || !otherTills.has(id));
}
