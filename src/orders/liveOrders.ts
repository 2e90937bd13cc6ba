import { isClosedStatus, type Order } from "@/core/orders/order";

/** What the event channel said about an order. */
export interface OrderEvent {
  type: "created" | "updated";
  order: Order;
}

const isOlder = (order: Order, than: Order): boolean => Boolean(order.updatedAt && than.updatedAt) && Date.parse(order.updatedAt) < Date.parse(than.updatedAt);

export const replaceOrder = (orders: readonly Order[], order: Order): Order[] => orders.map((held) => (held.id === order.id ? order : held));

export const withoutOrder = (orders: readonly Order[], id: string): Order[] => orders.filter((order) => order.id !== id);

/** The live orders after an event. Events may arrive late and twice: the newest state of an order wins. */
export function applyOrderEvent(orders: Order[], { type, order }: OrderEvent): Order[] {
  const held = orders.find(({ id }) => id === order.id);
  if (type === "created") return held ? orders : [order, ...orders];
  if (isClosedStatus(order.status)) return held ? withoutOrder(orders, order.id) : orders;
  if (!held) return [order, ...orders];
  return isOlder(order, held) ? orders : replaceOrder(orders, order);
}
