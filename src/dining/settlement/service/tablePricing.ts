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
 * What the house gives for deals that are gone stands on the orders of the dishes that were paid by them. Where the
 * member may give none, the guests pay what the orders cost: better than not at all.
 */
async function keepPaidDeals(session: PricedTable, deals: TableDeals, unpaidOrders: readonly Order[]): Promise<void> {
  const { keptSaving: value } = totalsWith(session, deals);
  const paidFor = session.items.flatMap(({ paidQuantity, backendOrderId }) => (paidQuantity > 0 ? backendOrderId : []));
  const kept = unpaidOrders.filter(({ id }) => value > 0 && paidFor.includes(id));
  // One that was taken back after somebody had looked at the bill.
  await takeBackTableDiscount(
    unpaidOrders.filter((order) => !kept.includes(order)),
    session,
  );

  try {
    await spreadTableDiscount(
      kept.map(({ id }) => id),
      { type: "amount", value },
      session,
    );
  } catch (error) {
    const { kind, code = "" } = readFailure(error);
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
