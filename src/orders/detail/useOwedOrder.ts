import { useEffect } from "react";
import type { Order } from "@/core/orders/order";
import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { lacksDue, withDeposit } from "@/core/orders/owedFor";
import { withDue } from "@/payments/credits/withDue";
import { useLoaded } from "@/ui/page/useLoaded";
import { onOrderHeard } from "../ordersStore";

/**
 * The order with what is owed for it, also where its server does not say: then with the deposit that the screen has, or
 * that is asked for here.
 */
export function useOwedOrder(order: Order, depositPaid: number | undefined) {
  const { id } = order;
  const isAsked = lacksDue(order) && depositPaid === undefined;
  const { value, error, isLoading, reload } = useLoaded(String(isAsked), async () =>
    isAsked ? (await withDue(order)).due?.deposit : undefined,
  );

  useEffect(() => (isAsked ? onOrderHeard((heard) => heard.id === id && reload()) : undefined), [isAsked, id, reload]);
  const deposit = depositPaid ?? value;
  // Deposits are taken on orders that are paid later: nobody waits to pay another one.
  const isUnknown = isAsked && deposit === undefined && isDeferredUnpaid(order);

  return {
    order: deposit === undefined ? order : withDeposit(order, deposit),
    isUnknown,
    hasFailed: isUnknown && Boolean(error),
    isLoading,
    reload,
  };
}
