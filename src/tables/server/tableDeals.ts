import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { isDoneLater } from "@/core/http/failures";
import { reapplyFormulas } from "@/core/orders/service/orderService";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formulasStore } from "@/pricing/formulasStore";
import { unpaidOrderIds } from "@/tables/rules/money";
import { visitOf } from "@/tables/rules/sessions";
import type { TableSession } from "@/tables/store/tableData";
import { sessionOf, sessionOfVisit } from "@/tables/store/tableStore";

/** The guests whose deals the server has not heard of, because it did not answer. */
const unheard = new Set<string>();

async function reapplyDeals(guests: string, orderIds: string[], isDiscounted = false): Promise<void> {
  if (formulasStore.getState().formulas.length === 0 || trainingModeStore.getState().isTraining) return;

  try {
    await reapplyFormulas(orderIds, isDiscounted);
  } catch (error) {
    if (isDoneLater(error)) unheard.add(guests);
    else reportError("tables:deals", error);
  }
}

/**
 * Once one of its orders is paid, the deals of a table stand as they are: worked out anew over the others, they would
 * lack the dishes that made them, and the guests would pay more than they were told.
 */
export const areDealsSettled = ({ orders }: Pick<TableSession, "orders">): boolean => orders.some(({ paid }) => paid);

/**
 * The deals of a table hold over everything that it ordered, as long as the dishes that make them are there. Until the
 * server has applied them anew, its orders keep their shares of the former ones, and the counter asks for another sum
 * than the table. Never fails.
 */
export async function renewTableDeals(guests: string): Promise<void> {
  unheard.delete(guests);
  const session = sessionOfVisit(guests);
  // With a discount it depends on both which of them holds: `dining/shared/tellDiscounts.ts` has them priced together.
  if (session && !session.discount && !areDealsSettled(session)) await reapplyDeals(guests, unpaidOrderIds(session));
}

whileOpen(
  () => unheard.size > 0,
  () => Promise.all([...unheard].map(renewTableDeals)),
);

/** The same for an order that the table has just made. */
export async function reapplyTableFormulas(tableId: string, orderId: string): Promise<void> {
  const session = sessionOf(tableId);
  if (session && areDealsSettled(session)) return;

  const known = session ? unpaidOrderIds(session) : [];
  const guests = session ? visitOf(session) : tableId;
  await reapplyDeals(guests, known.length > 0 ? known : [orderId], Boolean(session?.discount));
}
