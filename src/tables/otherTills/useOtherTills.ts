import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import { tableStore } from "@/tables/store/tableStore";
import { byPlanTable } from "@/tables/sync/externalBills";
import { type OtherTillsTable, otherTillsStore, watchOtherTills } from "./otherTills";

/** The tables that other tills have open, by the id of their table here. Up to date as long as the screen is shown. */
export function useOtherTills(): ReadonlyMap<string, OtherTillsTable> {
  const tables = useStore(tableStore, (state) => state.tables);
  const open = useStore(otherTillsStore, (state) => state.tables);
  useEffect(watchOtherTills, []);
  return useMemo(() => byPlanTable(open, tables), [open, tables]);
}
