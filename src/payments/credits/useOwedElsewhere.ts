import { useMemo } from "react";
import { isLastCent, leftOfAll } from "@/core/orders/owedFor";
import type { OrderedElsewhere } from "@/tables/otherTills/orderedElsewhere";
import { useOrderedElsewhere } from "@/tables/otherTills/useOrderedElsewhere";
import { useOwed } from "./useOwed";
import { asKnown } from "./withDue";

export interface OwedElsewhere extends OrderedElsewhere {
  /** Undefined as long as it is not known of each of its orders. */
  left: number | undefined;
}

export const owedBy = (tables: readonly OrderedElsewhere[]): OwedElsewhere[] =>
  tables.flatMap(({ orders: ordered, ...table }) => {
    const orders = ordered.map(asKnown).filter((order) => !isLastCent(order));
    return orders.length > 0 ? [{ ...table, orders, left: leftOfAll(orders) }] : [];
  });

/** What other devices' tables owe. */
export function useOwedElsewhere(): readonly OwedElsewhere[] {
  const tables = useOrderedElsewhere();
  const owed = useOwed(useMemo(() => tables.flatMap(({ orders }) => orders), [tables]));
  // oxlint-disable-next-line react/exhaustive-deps -- what is owed is what `owedBy` goes by
  return useMemo(() => owedBy(tables), [tables, owed]);
}
