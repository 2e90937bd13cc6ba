import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { reapplyFormulas } from "@/core/orders/orderService";
import { formulasStore } from "@/pricing/formulasStore";
import { allocateShares } from "@/tables/server/loyaltyShares";
import { spreadTableDiscount } from "@/tables/server/tableDiscount";
import type { TableSession } from "@/tables/store/tableData";

/** Has the server charge what the till could only estimate: deals over all orders, the table's discount, the guests' loyalty. */
export async function reapplyTablePricing(session: Pick<TableSession, "tableId" | "discount">, unpaidOrderIds: readonly string[], paidOrders: readonly Order[]): Promise<void> {
  const { discount } = session;
  if (formulasStore.getState().formulas.length > 0) await reapplyFormulas([...unpaidOrderIds], Boolean(discount));
  if (discount) {
    const given = paidOrders.reduce((sum, order) => sum + (order.discountAmount ?? 0), 0);
    const value = discount.type === "amount" ? Math.max(0, round2(discount.value - given)) : discount.value;
    if (value > 0) await spreadTableDiscount(unpaidOrderIds, { ...discount, value });
  }
  await allocateShares(session.tableId, unpaidOrderIds);
}
