import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { isDoneLater } from "@/core/http/failures";
import { reapplyFormulas } from "@/core/orders/service/orderService";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formulasStore } from "@/pricing/formulasStore";
import { visitOf } from "@/tables/rules/sessions";
import { unconfirmedOrderIds } from "@/tables/rules/totals";
import { sessionOfVisit, tableStore } from "@/tables/store/tableStore";

/** The guests whose deals the server has not heard of, because it did not answer. */
const unheard = new Set<string>();

async function reapplyDeals(guests: string, orderId?: string): Promise<void> {
  const session = sessionOfVisit(guests);
  const known = session ? unconfirmedOrderIds(session) : [];
  const orderIds = known.length === 0 && orderId ? [orderId] : known;
  unheard.delete(guests);

  try {
    await reapplyFormulas(orderIds, Boolean(session?.discount));
  } catch (error) {
    if (isDoneLater(error)) unheard.add(guests);
    else reportError("tables:deals", error);
  }
}

whileOpen(
  () => unheard.size > 0,
  () => Promise.all([...unheard].map((guests) => reapplyDeals(guests))),
);

/**
 * The deals of a table hold over everything that it ordered, as long as the dishes that make them are there. Until the
 * server has applied them anew, its orders keep their shares of the former ones, and the counter asks for another sum
 * than the table. Never fails.
 */
export async function reapplyTableFormulas(tableId: string, orderId?: string): Promise<void> {
  if (formulasStore.getState().formulas.length === 0 || trainingModeStore.getState().isTraining) return;
  const session = tableStore.getState().sessions[tableId];
  await reapplyDeals(session ? visitOf(session) : tableId, orderId);
}
