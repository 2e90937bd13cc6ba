import { useMemo } from "react";
import { round2 } from "@/core/lib/money";
import { amountToPay, lacksDue, withDeposit } from "@/core/orders/owedFor";
import type { OrderedElsewhere } from "@/tables/otherTills/orderedElsewhere";
import { useOrderedElsewhere } from "@/tables/otherTills/useOrderedElsewhere";
import { useLoaded } from "@/ui/page/useLoaded";
import { getDeposits } from "./deposits";

export interface OwedElsewhere extends OrderedElsewhere {
  left: number;
}

/** What other devices' tables owe. A server that does not say so is asked what was taken in advance. */
export function useOwedElsewhere(): readonly OwedElsewhere[] {
  const tables = useOrderedElsewhere();
  const asked = tables.flatMap(({ orders }) => orders).filter(lacksDue);
  const { value: deposits } = useLoaded(
    asked.map(({ id, updatedAt }) => `${id} ${updatedAt}`).join(),
    () => getDeposits(asked.map(({ id }) => id)),
    { keepsLast: true },
  );

  return useMemo(
    () =>
      tables.map(({ orders: ordered, ...table }) => {
        const orders = ordered.map((order) => (deposits ? withDeposit(order, deposits[order.id] ?? 0) : order));
        return { ...table, orders, left: round2(orders.reduce((sum, order) => sum + amountToPay(order), 0)) };
      }),
    [tables, deposits],
  );
}
