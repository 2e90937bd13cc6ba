import { useMemo } from "react";
import { round2 } from "@/core/lib/money";
import { amountToPay, lacksDue, withDeposit } from "@/core/orders/owedFor";
import type { Order } from "@/core/orders/order";
import type { OrderedElsewhere } from "@/tables/otherTills/orderedElsewhere";
import { useOrderedElsewhere } from "@/tables/otherTills/useOrderedElsewhere";
import { useLoaded } from "@/ui/page/useLoaded";
import { type Deposits, getDeposits } from "./deposits";

export interface OwedElsewhere extends OrderedElsewhere {
  left: number;
}

/** A guest has paid all of it in cash at the table, which settles it: a deposit leaves a cent to be paid. */
const isLastCent = (order: Order): boolean => (order.due?.deposit ?? 0) > 0 && amountToPay(order) <= 0.01;

/** `deposits`: where the server does not say with its orders what was taken in advance. */
export const owedBy = (tables: readonly OrderedElsewhere[], deposits?: Deposits): OwedElsewhere[] =>
  tables.flatMap(({ orders: ordered, ...table }) => {
    const orders = ordered
      .map((order) => (deposits ? withDeposit(order, deposits[order.id] ?? 0) : order))
      .filter((order) => !isLastCent(order));

    if (orders.length === 0) return [];
    return [{ ...table, orders, left: round2(orders.reduce((sum, order) => sum + amountToPay(order), 0)) }];
  });

/** What other devices' tables owe. A server that does not say so is asked what was taken in advance. */
export function useOwedElsewhere(): readonly OwedElsewhere[] {
  const tables = useOrderedElsewhere();
  const asked = tables.flatMap(({ orders }) => orders).filter(lacksDue);
  const { value: deposits } = useLoaded(
    asked.map(({ id, updatedAt }) => `${id} ${updatedAt}`).join(),
    () => getDeposits(asked.map(({ id }) => id)),
    { keepsLast: true },
  );

  return useMemo(() => owedBy(tables, deposits), [tables, deposits]);
}
