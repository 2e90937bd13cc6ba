import { isClosedStatus, isOlder, type Order } from "@/core/orders/order";

/** What the event channel said about an order. */
export interface OrderEvent {
  type: "created" | "updated";
  order: Order;
}

export const replaceOrder = (orders: readonly Order[], order: Order): Order[] =>
  orders.map((known) => (known.id === order.id ? order : known));

export const withoutOrder = (orders: readonly Order[], id: string): Order[] =>
  orders.filter((order) => order.id !== id);

/** The orders with the newest state of one of them. What arrives late changes nothing. */
export function withNews(orders: Order[], order: Order): Order[] {
  const known = orders.find(({ id }) => id === order.id);
  return known && !isOlder(order, known) ? replaceOrder(orders, order) : orders;
}

/** The live orders after an event. Events may arrive late and twice: the newest state of an order wins. */
export function applyOrderEvent(orders: Order[], { type, order }: OrderEvent): Order[] {
  const known = orders.find(({ id }) => id === order.id);
  if (type === "created") return known ? orders : [order, ...orders];
  if (isClosedStatus(order.status)) return known ? withoutOrder(orders, order.id) : orders;
  return known ? withNews(orders, order) : [order, ...orders];
}
