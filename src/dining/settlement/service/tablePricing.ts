import { readFailure } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { retry } from "@/core/lib/retry";
import type { Order } from "@/core/orders/order";
import { fetchOrder, reapplyFormulas } from "@/core/orders/service/orderService";
import { formulasStore } from "@/pricing/formulasStore";
import { allocateShares } from "@/tables/server/loyaltyShares";
import { dealtTogether } from "@/tables/server/tableDeals";
import { spreadTableDiscount, takeBackTableDiscount } from "@/tables/server/tableDiscount";
import type { TableSession } from "@/tables/store/tableData";
import { currentTableDeals } from "../../shared/tableFormulas";

const SETTLED_MEANWHILE = ["ORDER_PAID", "ORDER_CANCELLED"];

/**
 * Reads a bill, and once more as it is then when an order of it was paid or cancelled elsewhere before it was priced.
 */
export const readUnsettled = <T>(read: () => Promise<T>): Promise<T> =>
  retry(read, {
    attempts: 3,
    delayMs: () => 200,
    isWorthIt: (error) => SETTLED_MEANWHILE.includes(readFailure(error).code ?? ""),
  });

/** What the guests have had of an amount already: an order that was paid earlier keeps its share. */
async function givenTo({ orders }: Pick<TableSession, "orders">): Promise<number> {
  const paid = await Promise.all(orders.flatMap((order) => (order.paid ? [fetchOrder(order.id)] : [])));
  return paid.reduce((sum, { discountAmount }) => sum + (discountAmount ?? 0), 0);
}

/**
 * Has the server charge what the till could only estimate: deals over all orders, the table's discount, the guests'
 * loyalty.
 */
export async function reapplyTablePricing(
  session: Pick<TableSession, "tableId" | "items" | "discount" | "orders" | "externalBillTerms">,
  unpaidOrders: readonly Order[],
): Promise<void> {
  const { discount } = currentTableDeals(session);
  const unpaidOrderIds = unpaidOrders.map(({ id }) => id);

  if (formulasStore.getState().formulas.length > 0) {
    await reapplyFormulas(dealtTogether(session, Boolean(discount)), Boolean(discount));
  }

  if (discount) {
    const value =
      discount.type === "amount" ? Math.max(0, round2(discount.value - (await givenTo(session)))) : discount.value;

    await spreadTableDiscount(unpaidOrderIds, { ...discount, value }, session);
  } else {
    // One that was taken back after somebody had looked at the bill.
    await takeBackTableDiscount(unpaidOrders, session);
  }

  await allocateShares(session.tableId, unpaidOrderIds);
}
