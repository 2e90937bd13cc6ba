import type { JsonRecord } from "@/core/lib/json";
import type { Order } from "../order";
import { normalizeOrder } from "./normalizeOrder";
import { cachedOrder, cacheOrder, readActiveOrdersCache, readLatestOrders } from "./orderCaches";

/**
 * Orders out of answers and events, with the tip that this till knows of them: a plain server need not repeat it. A tip
 * that was taken off is named, as 0.
 */
export function ordersFromServer(serverOrders: readonly object[]): Order[] {
  const orders = serverOrders.map(normalizeOrder);
  if (orders.every(({ tip }) => tip !== undefined)) return orders;
  const tips = new Map([...readLatestOrders(), ...readActiveOrdersCache()].map(({ id, tip }) => [id, tip]));

  return orders.map((order) => {
    const tip = order.tip ?? tips.get(order.id);
    return tip === undefined ? order : { ...order, tip };
  });
}

/** The order of one answer, remembered for when the server is out of reach; `tip` is what the call has given it. */
export function takeOrder(serverOrder: JsonRecord, tip?: number): Order {
  const [order = normalizeOrder(serverOrder)] = ordersFromServer([{ ...serverOrder, tip: serverOrder.tip ?? tip }]);
  cacheOrder(order);
  return order;
}

/** This till has changed the order's tip, and no answer has the order. */
export function noteTip(orderId: string, tip: number): void {
  const order = cachedOrder(orderId);
  if (order) cacheOrder({ ...order, tip });
}

/** The tip of a waiters' bill stands on one of its orders, and a plain server need not say so of any. */
export const noteTipOfBill = (unpaid: readonly Pick<Order, "id">[], tip: number | null | undefined): void =>
  unpaid.forEach(({ id }, index) => noteTip(id, index === 0 ? (tip ?? 0) : 0));
