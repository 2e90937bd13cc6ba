import { useMemo } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { currentTime } from "@/core/time/clock";
import { sharedDeals } from "@/pricing/billParts";
import { computeOrderFormulas, type CategoryIndex } from "@/pricing/formulas";
import { EMPTY_FORMULA_RESULT, type Formula, type FormulaResult } from "@/pricing/formulaEngine";
import { formulasStore } from "@/pricing/formulasStore";
import { catalogIndexes } from "@/register/formulas/catalogIndexes";
import { computeSessionTotals, type SessionTotals } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";

interface Deals {
  formulas: readonly Formula[];
  timeZone: string;
  categoryIndex: CategoryIndex;
}

type FormulaSession = Pick<TableSession, "items" | "discount">;

function formulasOn({ items, discount }: FormulaSession, { formulas, timeZone, categoryIndex }: Deals): FormulaResult {
  if (items.length === 0) return EMPTY_FORMULA_RESULT;

  return computeOrderFormulas(items, formulas, categoryIndex, {
    now: currentTime(),
    timeZone,
    orderLevelDiscount: Boolean(discount),
  });
}

/** The deals that the table's lines make. */
export function useTableFormulas(session: FormulaSession): FormulaResult {
  const formulas = useStore(formulasStore, (state) => state.formulas);
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const categoryIndex = useStore(catalogIndexes, (state) => state.categoryIndex);
  const { items, discount } = session;

  return useMemo(
    () => formulasOn({ items, discount }, { formulas, timeZone, categoryIndex }),
    [items, discount, formulas, timeZone, categoryIndex],
  );
}

/** What the table comes to with these deals. */
export function totalsWith(session: TableSession, { total, applications }: FormulaResult): SessionTotals {
  return computeSessionTotals(session, total, sharedDeals(applications, formulasStore.getState().formulas));
}

/** The table's amounts as this till works them out, deals included. */
export function currentTableTotals(session: TableSession): SessionTotals {
  const deals = {
    formulas: formulasStore.getState().formulas,
    timeZone: businessStore.getState().timeZone,
    categoryIndex: catalogIndexes.getState().categoryIndex,
  };

  return totalsWith(session, formulasOn(session, deals));
}
