import { useEffect, useState } from "react";
import { isOlder, OFFLINE_ORDER_PREFIX, type Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { useLoaded } from "@/ui/page/useLoaded";
import { onOrderHeard } from "../ordersStore";
import { useMissedOrders } from "../useMissedOrders";

const laterOf = (order: Order, other: Order | undefined): Order =>
  other?.id === order.id && !isOlder(other, order) ? other : order;

/** The order as it is now, whatever list it was chosen from: a colleague may change it while it is looked at. */
export function useLiveOrder(shown: Order): Order {
  const isLocal = shown.id.startsWith(OFFLINE_ORDER_PREFIX);
  // Without an answer the list's own copy stays: the server refuses what no longer fits it.
  const { value: read, reload } = useLoaded(shown.id, async () => (isLocal ? undefined : fetchOrder(shown.id)));
  useMissedOrders(reload);
  const [heard, setHeard] = useState<Order>();
  useEffect(() => onOrderHeard((order) => order.id === shown.id && setHeard(order)), [shown.id]);
  return laterOf(laterOf(shown, read), heard);
}
