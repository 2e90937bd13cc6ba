import { businessStore } from "@/core/business/businessStore";
import { currentTime } from "@/core/time/clock";
import type { FormulaResult } from "@/pricing/formulaEngine";
import { computeOrderFormulas, type FormulaTableLine } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import { catalogIndexes } from "./catalogIndexes";

/** The deals of these dishes, if there were no others. */
export const dealsNow = (lines: readonly FormulaTableLine[], orderLevelDiscount: boolean): FormulaResult =>
  computeOrderFormulas(lines, formulasStore.getState().formulas, catalogIndexes.getState().categoryIndex, {
    now: currentTime(),
    timeZone: businessStore.getState().timeZone,
    orderLevelDiscount,
  });
