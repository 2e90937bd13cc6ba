import { useMemo } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { currentTime } from "@/core/time/clock";
import { type SavingsAlone, sharedDeals } from "@/pricing/billParts";
import { betterBill } from "@/pricing/discountOrFormula";
import { EMPTY_FORMULA_RESULT, type Formula, type FormulaResult } from "@/pricing/formulaEngine";
import { computeOrderFormulas, type CategoryIndex } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import { catalogIndexes } from "@/register/formulas/catalogIndexes";
import { tableDiscountAmount } from "@/tables/rules/sessionDiscounts";
import { computeSessionTotals, type SessionTotals } from "@/tables/rules/totals";
import type { TableDiscount, TableSession } from "@/tables/store/tableData";

interface Deals {
  formulas: readonly Formula[];
  timeZone: string;
  categoryIndex: CategoryIndex;
}

type FormulaSession = Pick<TableSession, "items" | "discount">;

/** The formulas of a table, and its discount where that holds beside them. */
export interface TableDeals extends FormulaResult {
  discount: TableDiscount | null;
  /** It takes nothing off: the formulas that it switches off save as much. */
  isFormulaEqual: boolean;
  savingsAlone: SavingsAlone;
}

function dealsOn({ items, discount = null }: FormulaSession, { formulas, timeZone, categoryIndex }: Deals): TableDeals {
  if (items.length === 0) return { ...EMPTY_FORMULA_RESULT, discount, isFormulaEqual: false, savingsAlone: () => [] };

  const full = items.reduce((sum, { price, quantity }) => sum + price * quantity, 0);

  const dealsWith = (held: TableDiscount | null) => {
    const moment = { now: currentTime(), timeZone, orderLevelDiscount: Boolean(held) };
    const on = (lines: FormulaSession["items"]) => computeOrderFormulas(lines, formulas, categoryIndex, moment);

    const savingsAlone: SavingsAlone = (part) => {
      const some = items.flatMap((line) => (part[line.id] ? [{ ...line, quantity: part[line.id] ?? 0 }] : []));
      return sharedDeals(on(some).applications, formulas);
    };

    return { ...on(items), discount: held, isFormulaEqual: false, savingsAlone };
  };

  if (!discount) return dealsWith(null);

  const { bill, isFormulaEqual } = betterBill(
    (hasDiscount) => dealsWith(hasDiscount ? discount : null),
    formulas,
    ({ total, discount: held }) => ({ due: full - total - tableDiscountAmount(full - total, held), formulas: total }),
  );

  return { ...bill, isFormulaEqual };
}

/** The deals that the table's lines make. */
export function useTableFormulas(session: FormulaSession): TableDeals {
  const formulas = useStore(formulasStore, (state) => state.formulas);
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const categoryIndex = useStore(catalogIndexes, (state) => state.categoryIndex);
  const { items, discount } = session;

  return useMemo(
    () => dealsOn({ items, discount }, { formulas, timeZone, categoryIndex }),
    [items, discount, formulas, timeZone, categoryIndex],
  );
}

/** What the table comes to with these deals. */
export function totalsWith(
  session: TableSession,
  { total, applications, discount, savingsAlone }: TableDeals,
): SessionTotals {
  const deals = sharedDeals(applications, formulasStore.getState().formulas);
  return computeSessionTotals({ ...session, discount }, total, deals, savingsAlone);
}

export const currentTableDeals = (session: FormulaSession): TableDeals =>
  dealsOn(session, {
    formulas: formulasStore.getState().formulas,
    timeZone: businessStore.getState().timeZone,
    categoryIndex: catalogIndexes.getState().categoryIndex,
  });

/** The table's amounts as this till works them out, deals included. */
export const currentTableTotals = (session: TableSession): SessionTotals =>
  totalsWith(session, currentTableDeals(session));
