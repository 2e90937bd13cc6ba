import { whileServerAnswers } from "@/core/connection/serverSilence";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { isLess } from "@/core/lib/money";
import { savingOf, savingsOf } from "@/core/orders/discount";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { readLatestOrders, readUnpaidOrders } from "@/core/orders/service/orderCaches";
import { fetchOrder, reapplyFormulas } from "@/core/orders/service/orderService";
import { currentTime } from "@/core/time/clock";
import { formulasStore } from "@/pricing/formulasStore";
import { dealsNow } from "@/register/formulas/dealsNow";
import { isNamedBy, orderedElsewhere } from "@/tables/otherTills/orderedElsewhere";
import { unpaidOrderIds } from "@/tables/rules/money";
import { fieldsOf } from "@/tables/rules/orderLines";
import { isAnyBeingCollected } from "@/tables/server/tableDeals";
import { sessionOfOrder, tableStore } from "@/tables/store/tableStore";

/** What is unpaid at the table of this order, which is among it. Nothing where it has no table. */
function unpaidAtTableOf(order: Order): readonly Order[] {
  const unpaid = readUnpaidOrders();
  const session = sessionOfOrder(order.id);
  if (session) return unpaidOrderIds(session).flatMap((id) => unpaid.find((own) => own.id === id) ?? []);

  const tables = orderedElsewhere(unpaid, tableStore.getState(), currentTime());
  return tables.find(({ orders }) => orders.some(({ id }) => id === order.id))?.orders ?? [];
}

/** What deals would take off these orders if there were no others. */
function savingAlone(orders: readonly Order[]): number {
  const lines = orders.flatMap(({ items, pricedAt, createdAt }) =>
    items.map((item) => ({ ...item, ...fieldsOf(item), orderedAt: pricedAt ?? createdAt })),
  );

  return dealsNow(
    lines,
    orders.some(({ discountAmount }) => discountAmount),
  ).total;
}

/** Guests have paid an order that was on the bill beside this one. */
const isPaidBeside = (order: Order): boolean =>
  readLatestOrders().some((other) => isPaid(other) && (isNamedBy(order, other) || isNamedBy(other, order)));

/** It has a deal with dishes that are paid: what is still owed does not explain it, and no server makes it again. */
export function keepsDeal(order: Order): boolean {
  if (savingOf(order) === 0 || !isPaidBeside(order)) return false;
  const unpaid = unpaidAtTableOf(order);
  return isLess(savingAlone(unpaid), savingsOf(unpaid));
}

/** The orders that make deals together with this one, which is among them. */
export function dealtWith(order: Order): readonly Order[] {
  // Our back end has the orders of a table paid there.
  if (knowsAdditions() || formulasStore.getState().formulas.length === 0 || keepsDeal(order)) return [order];
  const orders = unpaidAtTableOf(order).filter((own) => !keepsDeal(own));
  return isAnyBeingCollected(orders.filter(({ id }) => id !== order.id)) ? [order] : orders;
}

/**
 * Changes an order, and gives it its part of its table's deals. The table's till would have them worked out a moment
 * later, while a card is being charged here for the former sum.
 */
export async function withTableDeals(taken: Order, write: () => Promise<Order>): Promise<Order> {
  // Afterwards it has only the deals of its own dishes, and does not tell any more which ones it had with others.
  const orderIds = dealtWith(taken).map(({ id }) => id);
  const order = await write();
  if (orderIds.length < 2) return order;

  try {
    // The customer stands there, and each call to a silent server would take ten seconds.
    return await whileServerAnswers(async () => {
      await reapplyFormulas(orderIds, Boolean(order.discountAmount));
      return { ...order, ...(await fetchOrder(order.id)) };
    });
  } catch (error) {
    reportError("checkout:tableDeals", error);
    return order;
  }
}
