import { reportError } from "@/core/errors/reportError";
import { isDoneLater } from "@/core/http/failures";
import { savingOf } from "@/core/orders/discount";
import type { Order } from "@/core/orders/order";
import { cachedOrder } from "@/core/orders/service/orderCaches";
import { reapplyFormulas } from "@/core/orders/service/orderService";
import { trainingModeStore } from "@/core/training/trainingMode";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import { dealsNow } from "@/pricing/dealsNow";
import type { FormulaResult } from "@/pricing/formulaEngine";
import { formulasStore } from "@/pricing/formulasStore";
import { dealGroups } from "@/tables/rules/dealGroups";
import { unpaidOrderIds } from "@/tables/rules/money";
import type { TableLine, TableSession } from "@/tables/store/tableData";

type Ordered = Pick<TableSession, "items" | "orders">;

const mayHaveSaving = (orderId: string): boolean => {
  const order = cachedOrder(orderId);
  return order === undefined || savingOf(order) > 0;
};

/** See `dealGroups`. */
export const standingDeals = (session: Ordered, dealsOn: (lines: readonly TableLine[]) => FormulaResult) =>
  dealGroups(session, dealsOn, mayHaveSaving);

/** The unpaid orders of a table that make their deals together. No server gives the others theirs a second time. */
export function dealtTogether(session: Ordered, isDiscounted = false): string[] {
  const unpaid = unpaidOrderIds(session);
  if (unpaid.length === session.orders.length) return unpaid;
  // Without the menu no dish would be in a deal, and none would stand.
  if (catalogIndexes.getState().categoryIndex.size === 0) return [];

  const standing = standingDeals(session, (lines) => dealsNow(lines, isDiscounted)).flat();
  const settled = new Set(standing.map(({ backendOrderId }) => backendOrderId));
  return unpaid.filter((id) => !settled.has(id));
}

/** Somebody may be charging a card for one of these at this moment: it must not get another price meanwhile. */
export const isAnyBeingCollected = (orders: readonly Order[]): boolean =>
  orders.some(({ status }) => status === "AWAITING_PAYMENT");

/**
 * The deals of a table hold over everything that it ordered, as long as the dishes that make them are there. Until the
 * server has applied them anew, its orders keep their shares of the former ones, and the counter asks for another sum
 * than the table. Never fails: `dining/shared/tellPrices.ts` finds the orders that lack their deals. `newOrderIds`:
 * the table may have gone since it made these.
 */
export async function renewTableDeals(session: TableSession | undefined, newOrderIds: string[] = []): Promise<void> {
  if (formulasStore.getState().formulas.length === 0 || trainingModeStore.getState().isTraining) return;
  // With a discount it depends on both which of them holds: `dining/shared/tellPrices.ts` has them priced together.
  if (session?.discount || session?.booking) return;

  try {
    await reapplyFormulas(session ? dealtTogether(session) : newOrderIds);
  } catch (error) {
    if (!isDoneLater(error)) reportError("tables:deals", error);
  }
}
