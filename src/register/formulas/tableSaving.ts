import { businessStore } from "@/core/business/businessStore";
import { currentTime } from "@/core/time/clock";
import { computeOrderFormulas } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import type { TableSession } from "@/tables/store/tableData";
import { catalogIndexes } from "./catalogIndexes";

/** What formula deals take off a table before the discount that it has. */
export const tableSaving = ({ items, discount }: Pick<TableSession, "items" | "discount">): number =>
  computeOrderFormulas(items, formulasStore.getState().formulas, catalogIndexes.getState().categoryIndex, {
    now: currentTime(),
    timeZone: businessStore.getState().timeZone,
    orderLevelDiscount: Boolean(discount),
  }).total;
