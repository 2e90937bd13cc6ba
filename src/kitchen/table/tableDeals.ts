import { reapplyFormulas } from "@/core/orders/service/orderService";
import { formulasStore } from "@/pricing/formulasStore";
import { tableStore } from "@/tables/store/tableStore";

/** The deals of a table hold over everything that it ordered, as long as the dishes that make them are there. */
export async function reapplyTableFormulas(tableId: string, orderId?: string): Promise<void> {
  if (formulasStore.getState().formulas.length === 0) return;
  const session = tableStore.getState().sessions[tableId];
  const orderIds = session?.backendOrderIds?.length ? session.backendOrderIds : orderId ? [orderId] : [];
  await reapplyFormulas(orderIds, Boolean(session?.discount)).catch((error: unknown) =>
    console.error("[tableKitchen] formulas", error),
  );
}
