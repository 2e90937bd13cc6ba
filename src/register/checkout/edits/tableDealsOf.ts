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

/** The orders that make deals together with this one, or none where nobody may change those any more. */
function dealtWith({ id }: Order): string[] {
  const session = sessionOfOrder(id);
  if (session) return session.discount || areDealsSettled(session) ? [] : unpaidOrderIds(session);

  const tables = orderedElsewhere(readUnpaidOrders(), tableStore.getState(), currentTime());
  const orders = tables.find((table) => table.orders.some((order) => order.id === id))?.orders ?? [];
  const numbers = orders.map(numberOfDay);
  // What a note names and nobody owes is paid.
  const isSettled = orders.some(({ kitchenNote }) =>
    readTableNote(kitchenNote).formerOrders.some((number) => !numbers.includes(number)),
  );

  return isSettled || orders.some(({ discountAmount }) => discountAmount) ? [] : orders.map((order) => order.id);
}

/**
 * An order that was changed in the register, with its part of its table's deals. The table's till would have them
 * worked out a moment later, while a card is being charged here for the former sum.
 */
export async function withTableDeals(order: Order): Promise<Order> {
  // Our back end has what is open at a table paid there.
  if (knowsAdditions() || formulasStore.getState().formulas.length === 0) return order;

  try {
    const orderIds = dealtWith(order);
    const others = readUnpaidOrders().filter(({ id }) => id !== order.id && orderIds.includes(id));
    if (others.length === 0 || isAnyBeingCollected(others)) return order;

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
