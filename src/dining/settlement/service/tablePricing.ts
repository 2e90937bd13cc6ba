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
import { currentTableDeals, type TableDeals, totalsWith } from "../../shared/tableFormulas";

type PricedTable = Pick<TableSession, "tableId" | "items" | "discount" | "orders" | "externalBillTerms"> &
  Partial<Pick<TableSession, "payments">>;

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
 * A table without a discount: what the house gives of deals that are gone stands on the orders of the dishes that were
 * paid by them.
 */
async function keepPaidDeals(session: PricedTable, deals: TableDeals, unpaidOrders: readonly Order[]): Promise<void> {
  const { keptSaving } = totalsWith(session, deals);
  const keepsOne = ({ id }: Order) =>
    keptSaving > 0 && session.items.some((line) => line.backendOrderId === id && line.paidQuantity > 0);

  // One that was taken back after somebody had looked at the bill.
  await takeBackTableDiscount(
    unpaidOrders.filter((order) => !keepsOne(order)),
    session,
  );

  try {
    const orderIds = unpaidOrders.filter(keepsOne).map(({ id }) => id);
    await spreadTableDiscount(orderIds, { type: "amount", value: keptSaving }, session);
  } catch (error) {
    const { kind, code = "" } = readFailure(error);
    // Where none may be given, the guests pay what the orders cost: better than not at all.
    if (kind !== "refused" || SETTLED_MEANWHILE.includes(code)) throw error;
  }
}

/**
 * Has the server charge what the till could only estimate: deals over all orders, the table's discount, the guests'
 * loyalty.
 */
export async function reapplyTablePricing(session: PricedTable, unpaidOrders: readonly Order[]): Promise<void> {
  const deals = currentTableDeals(session);
  const { discount } = deals;
  const unpaidOrderIds = unpaidOrders.map(({ id }) => id);

  if (formulasStore.getState().formulas.length > 0) {
    await reapplyFormulas(dealtTogether(session, Boolean(discount)), Boolean(discount));
  }

  if (discount) {
    const value =
      discount.type === "amount" ? Math.max(0, round2(discount.value - (await givenTo(session)))) : discount.value;

    await spreadTableDiscount(unpaidOrderIds, { ...discount, value }, session);
  } else {
    await keepPaidDeals(session, deals, unpaidOrders);
  }

  await allocateShares(session.tableId, unpaidOrderIds);
}
