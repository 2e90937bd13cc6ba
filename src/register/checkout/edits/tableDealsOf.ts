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
import { dealsNow } from "@/pricing/dealsNow";
import { formulasStore } from "@/pricing/formulasStore";
import { orderedElsewhere, owedBefore } from "@/tables/otherTills/orderedElsewhere";
import { fieldsOf } from "@/tables/rules/orderLines";
import { dealtTogether, isAnyBeingCollected } from "@/tables/server/tableDeals";
import { sessionOfOrder, tableStore } from "@/tables/store/tableStore";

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
function isPaidBeside(order: Order): boolean {
  const paid = readLatestOrders().filter(isPaid);
  return owedBefore(order, paid).length > 0 || paid.some((other) => owedBefore(other, [order]).length > 0);
}

/** The orders that make deals together with this one, or would, if it had none with dishes that are paid. */
function dealtAtTableOf(order: Order): readonly Order[] {
  const unpaid = readUnpaidOrders();
  const session = sessionOfOrder(order.id);

  if (session) {
    const orders = [order, ...unpaid];
    return dealtTogether(session, Boolean(session.discount)).flatMap((id) => orders.find((own) => own.id === id) ?? []);
  }

  const tables = orderedElsewhere(unpaid, tableStore.getState(), currentTime());
  const { orders } = tables.find((table) => table.orders.some(({ id }) => id === order.id)) ?? { orders: [order] };
  // What is still owed does not explain their deals.
  const isAnyKept = isLess(savingAlone(orders), savingsOf(orders));
  return orders.filter((own) => !isAnyKept || savingOf(own) === 0 || !isPaidBeside(own));
}

const isAmong = (orders: readonly Order[], { id }: Order): boolean => orders.some((own) => own.id === id);

/** It has a deal with dishes that are paid, and no server makes it again. */
export const keepsDeal = (order: Order): boolean =>
  !isPaid(order) && savingOf(order) > 0 && !isAmong(dealtAtTableOf(order), order);

/** The orders that make deals together with this one, which is among them. */
export function dealtWith(order: Order): readonly Order[] {
  // Our back end has the orders of a table paid there.
  if (knowsAdditions() || formulasStore.getState().formulas.length === 0) return [order];
  const orders = dealtAtTableOf(order);
  const others = orders.filter(({ id }) => id !== order.id);
  return isAmong(orders, order) && !isAnyBeingCollected(others) ? orders : [order];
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
