import { reportError } from "@/core/errors/reportError";
import { isDoneLater } from "@/core/http/failures";
import type { Order } from "@/core/orders/order";
import { reapplyFormulas } from "@/core/orders/service/orderService";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formulasStore } from "@/pricing/formulasStore";
import { unpaidOrderIds } from "@/tables/rules/money";
import type { TableSession } from "@/tables/store/tableData";
import { sessionOf, sessionOfVisit } from "@/tables/store/tableStore";

/** False while the server has not answered: `dining/shared/tellPrices.ts` finds the orders that lack their deals. */
async function reapplyDeals(orderIds: string[], isDiscounted = false): Promise<boolean> {
  if (formulasStore.getState().formulas.length === 0 || trainingModeStore.getState().isTraining) return true;

  try {
    await reapplyFormulas(orderIds, isDiscounted);
  } catch (error) {
    if (isDoneLater(error)) return false;
    reportError("tables:deals", error);
  }

  return true;
}

/** The unpaid orders that share no deal with a paid one. */
let dealtApart = (session: TableSession): string[] => (isAnyPaid(session) ? [] : unpaidOrderIds(session));
export const tellDealtApart = (find: typeof dealtApart): void => void (dealtApart = find);

/** Then some of the others may keep the deals that they have: see `tables/rules/dealGroups.ts`. */
export const isAnyPaid = ({ orders }: Pick<TableSession, "orders">): boolean => orders.some(({ paid }) => paid);

/** Somebody may be charging a card for one of these at this moment: it must not get another price meanwhile. */
export const isAnyBeingCollected = (orders: readonly Order[]): boolean =>
  orders.some(({ status }) => status === "AWAITING_PAYMENT");

/**
 * The deals of a table hold over everything that it ordered, as long as the dishes that make them are there. Until the
 * server has applied them anew, its orders keep their shares of the former ones, and the counter asks for another sum
 * than the table. Never fails; false while the server has not answered.
 */
export async function renewTableDeals(guests: string): Promise<boolean> {
  const session = sessionOfVisit(guests);
  // With a discount it depends on both which of them holds: `dining/shared/tellPrices.ts` has them priced together.
  if (!session || session.discount || session.booking) return true;
  return reapplyDeals(dealtApart(session));
}

/** The same for an order that the table has just made. */
export async function reapplyTableFormulas(tableId: string, orderId: string): Promise<void> {
  const session = sessionOf(tableId);
  const together = session && !isAnyPaid(session) ? unpaidOrderIds(session) : [];
  await reapplyDeals(together.length > 0 ? together : [orderId], Boolean(session?.discount));
}
