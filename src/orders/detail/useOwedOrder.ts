import { useEffect } from "react";
import type { Order } from "@/core/orders/order";
import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { lacksDue, leftToPay, withPayPlace } from "@/core/orders/owedFor";
import { useOwed } from "@/payments/credits/useOwed";
import { withDueAndPlace } from "@/payments/credits/withDue";
import { keepAim } from "@/ui/keyboard";
import { useLoaded } from "@/ui/page/useLoaded";
import { onOrderHeard } from "../ordersStore";

/** The order with what is owed for it and where, for whoever takes its money. */
export function useOwedOrder(order: Order) {
  const { id } = order;
  const isAsked = lacksDue(order);
  const [known = order] = useOwed([order]);
  const {
    value: due,
    error,
    isLoading,
    reload,
  } = useLoaded(String(isAsked), async () => {
    if (!isAsked) return undefined;
    const owed = await withDueAndPlace(order);
    // The ways to pay come in above the other buttons now: who reaches for one of those books no payment.
    if (lacksDue(known) && isDeferredUnpaid(order)) keepAim(document.body);
    return owed.due;
  });

  useEffect(() => (isAsked ? onOrderHeard((heard) => heard.id === id && reload()) : undefined), [isAsked, id, reload]);
  const owed = withPayPlace(known, due);
  const isUnknown = leftToPay(owed) === undefined;

  return {
    order: owed,
    isUnknown,
    hasFailed: isUnknown && Boolean(error),
    isLoading,
    reload,
  };
}
