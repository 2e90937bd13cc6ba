import { numberOfDay } from "@/core/business/displayOrderNumber";
import { whileServerAnswers } from "@/core/connection/serverSilence";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import type { Order } from "@/core/orders/order";
import { readUnpaidOrders } from "@/core/orders/service/orderCaches";
import { fetchOrder, reapplyFormulas } from "@/core/orders/service/orderService";
import { readTableNote } from "@/core/orders/texts/tableNote";
import { currentTime } from "@/core/time/clock";
import { formulasStore } from "@/pricing/formulasStore";
import { orderedElsewhere } from "@/tables/otherTills/orderedElsewhere";
import { unpaidOrderIds } from "@/tables/rules/money";
import { areDealsSettled, isAnyBeingCollected } from "@/tables/server/tableDeals";
import { sessionOfOrder, tableStore } from "@/tables/store/tableStore";

function ordersAtTableOf({ id }: Order): Order[] {
  const unpaid = readUnpaidOrders();
  const session = sessionOfOrder(id);

  if (session) {
    const ids = session.discount || areDealsSettled(session) ? [] : unpaidOrderIds(session);
    const orders = ids.flatMap((orderId) => unpaid.find((order) => order.id === orderId) ?? []);
    return orders.length === ids.length ? orders : [];
  }

  const tables = orderedElsewhere(unpaid, tableStore.getState(), currentTime());
  const orders = tables.find((table) => table.orders.some((order) => order.id === id))?.orders ?? [];
  const numbers = orders.map(numberOfDay);
  // What a note names and nobody owes is paid.
  const isSettled = orders.some(({ kitchenNote }) =>
    readTableNote(kitchenNote).formerOrders.some((number) => !numbers.includes(number)),
  );

  return isSettled || orders.some(({ discountAmount }) => discountAmount) ? [] : [...orders];
}

/**
 * The orders that make deals together with this one, which is among them. None where it has no others, where nobody may
 * change those any more, or where our back end has them paid at their table.
 */
export function dealtWith(order: Order): Order[] {
  if (knowsAdditions() || formulasStore.getState().formulas.length === 0) return [];
  const orders = ordersAtTableOf(order);
  const others = orders.filter(({ id }) => id !== order.id);
  return others.length === 0 || isAnyBeingCollected(others) ? [] : orders;
}

/**
 * An order that was changed in the register, with its part of its table's deals. The table's till would have them
 * worked out a moment later, while a card is being charged here for the former sum.
 */
export async function withTableDeals(order: Order): Promise<Order> {
  try {
    const orderIds = dealtWith(order).map(({ id }) => id);
    if (orderIds.length === 0) return order;

    // The customer stands there, and each call to a silent server would take ten seconds.
    return await whileServerAnswers(async () => {
      await reapplyFormulas(orderIds);
      return { ...order, ...(await fetchOrder(order.id)) };
    });
  } catch (error) {
    reportError("checkout:tableDeals", error);
    return order;
  }
}
