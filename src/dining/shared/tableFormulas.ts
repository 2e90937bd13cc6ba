import { useMemo } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { round2 } from "@/core/lib/money";
import { cachedOrder } from "@/core/orders/service/orderCaches";
import { currentTime } from "@/core/time/clock";
import { type SavingsAlone, sharedDeals } from "@/pricing/billParts";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import { betterBill } from "@/pricing/discountOrFormula";
import type { Formula, FormulaApplication, FormulaResult } from "@/pricing/formulaEngine";
import { computeOrderFormulas, type CategoryIndex } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import { isOrderPaid } from "@/tables/rules/money";
import { tableDiscountAmount } from "@/tables/rules/sessionDiscounts";
import { computeSessionTotals, type SessionTotals } from "@/tables/rules/totals";
import { standingDeals } from "@/tables/server/tableDeals";
import type { TableDiscount, TableLine, TableSession } from "@/tables/store/tableData";

interface Deals {
  formulas: readonly Formula[];
  timeZone: string;
  categoryIndex: CategoryIndex;
}

type FormulaSession = Pick<TableSession, "items" | "discount" | "orders">;

/** The formulas of a table, and its discount where that holds beside them. */
export interface TableDeals extends Pick<FormulaResult, "applications" | "total"> {
  discount: TableDiscount | null;
  /** It takes nothing off: the formulas that it switches off save as much. */
  isFormulaEqual: boolean;
  savingsAlone: SavingsAlone;
}

/**
 * What the server has left these dishes of deals that stand. Once a dish goes, the others would make another deal, and
 * it may be a paid order's. Undefined when this till has not seen all of them.
 */
function givenOnServer(lines: readonly TableLine[]): FormulaApplication[] | undefined {
  const orderIds = new Set(lines.map(({ backendOrderId = "" }) => backendOrderId));
  const items = new Map([...orderIds].flatMap((id) => cachedOrder(id)?.items ?? []).map((item) => [item.id, item]));
  if (lines.some(({ backendLineId = "" }) => !items.has(backendLineId))) return undefined;

  return lines.flatMap(({ id: key, quantity, backendLineId = "" }) => {
    const { name = "", amount: saving = 0 } = items.get(backendLineId)?.formula ?? {};
    return saving > 0 ? { formulaId: name, name, saving, allocations: [{ key, quantity, discount: saving }] } : [];
  });
}

function dealsOn(session: FormulaSession, { formulas, timeZone, categoryIndex }: Deals): TableDeals {
  const { items, orders, discount = null } = session;
  if (items.length === 0)
    return { applications: [], total: 0, discount, isFormulaEqual: false, savingsAlone: () => [] };

  const dealsWith = (held: TableDiscount | null) => {
    const moment = { now: currentTime(), timeZone, orderLevelDiscount: Boolean(held) };
    const on = (lines: readonly TableLine[]) => computeOrderFormulas(lines, formulas, categoryIndex, moment);

    const savingsAlone: SavingsAlone = (part) => {
      const some = items.flatMap((line) => (part[line.id] ? [{ ...line, quantity: part[line.id] ?? 0 }] : []));
      return sharedDeals(on(some).applications, formulas);
    };

    const standing = standingDeals(session, on);
    const stands = new Set(standing.flat());
    const open = items.filter((line) => !stands.has(line) && !isOrderPaid(session, line.backendOrderId));
    // What stands was given to each order apart, and is nobody else's.
    const given = standing.flatMap(
      (lines) =>
        givenOnServer(lines) ??
        on(lines).applications.flatMap(({ allocations, ...deal }) =>
          allocations.map((part) => ({ ...deal, saving: part.discount, allocations: [part] })),
        ),
    );
    const applications = [...on(open).applications, ...given];
    const total = round2(applications.reduce((sum, { saving }) => sum + saving, 0));
    return { applications, total, discount: held, isFormulaEqual: false, savingsAlone };
  };

  if (!discount) return dealsWith(null);

  // A discount that came after a payment takes nothing off what was paid.
  const without = new Set(orders.flatMap(({ id, paid }) => (paid && !cachedOrder(id)?.discountAmount ? [id] : [])));
  const discounted = items.filter(({ backendOrderId = "" }) => !without.has(backendOrderId));
  const ids = new Set(discounted.map(({ id }) => id));
  const full = discounted.reduce((sum, { price, quantity }) => sum + price * quantity, 0);

  const { bill, isFormulaEqual } = betterBill(
    (hasDiscount) => dealsWith(hasDiscount ? discount : null),
    formulas,
    ({ applications, discount: held }) => {
      const parts = applications.flatMap(({ allocations }) => allocations).filter(({ key }) => ids.has(key));
      const saving = round2(parts.reduce((sum, part) => sum + part.discount, 0));
      return { due: full - saving - tableDiscountAmount(full - saving, held), formulas: saving };
    },
  );

  return { ...bill, isFormulaEqual };
}

/** The deals that the table's lines make. */
export function useTableFormulas(session: FormulaSession): TableDeals {
  const formulas = useStore(formulasStore, (state) => state.formulas);
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const categoryIndex = useStore(catalogIndexes, (state) => state.categoryIndex);
  const { items, discount, orders } = session;

  return useMemo(
    () => dealsOn({ items, discount, orders }, { formulas, timeZone, categoryIndex }),
    [items, discount, orders, formulas, timeZone, categoryIndex],
  );
}

/** What the table comes to with these deals. */
export function totalsWith(
  session: Parameters<typeof computeSessionTotals>[0],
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
