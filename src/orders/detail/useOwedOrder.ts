import { useEffect } from "react";
import type { Order } from "@/core/orders/order";
import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { lacksDue, withDeposit, withPayPlace } from "@/core/orders/owedFor";
import { withDueAndPlace } from "@/payments/credits/withDue";
import { keepAim } from "@/ui/keyboard";
import { useLoaded } from "@/ui/page/useLoaded";
import { onOrderHeard } from "../ordersStore";

/**
 * The order with what is owed for it and where, also where its server does not say: then with what is asked for here,
 * and the deposit that the screen has.
 */
export function useOwedOrder(order: Order, depositPaid: number | undefined) {
  const { id } = order;
  const isAsked = lacksDue(order);
  const { value, error, isLoading, reload } = useLoaded(String(isAsked), async () => {
    if (!isAsked) return undefined;
    const { due } = await withDueAndPlace(order, depositPaid);
    // The ways to pay come in above the other buttons now: who reaches for one of those books no payment.
    if (isDeferredUnpaid(order)) keepAim(document.body);
    return due;
  });

  useEffect(() => (isAsked ? onOrderHeard((heard) => heard.id === id && reload()) : undefined), [isAsked, id, reload]);
  const deposit = depositPaid ?? value?.deposit;
  // Deposits are taken on orders that are paid later: nobody waits to pay another one.
  const isUnknown = isAsked && deposit === undefined && isDeferredUnpaid(order);

  return {
    order: deposit === undefined ? order : withPayPlace(withDeposit(order, deposit), value),
    isUnknown,
    hasFailed: isUnknown && Boolean(error),
    isLoading,
    reload,
  };
}
