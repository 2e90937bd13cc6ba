import { useMemo } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { ConnectionStore } from "@/core/connection/connectionStore";
import type { Order } from "@/core/orders/order";
import { lacksDue } from "@/core/orders/owedFor";
import { useLoaded } from "@/ui/page/useLoaded";
import { depositsStore } from "./deposits";
import { asKnown, askDues } from "./withDue";

/**
 * The orders with what is owed for each, as every screen shows it: asked for again when a screen opens, an order
 * changes or the server is back, and known meanwhile from before.
 */
export function useOwed(orders: readonly Order[]): readonly Order[] {
  const asked = orders.filter(lacksDue);
  const retryTick = useStore(ConnectionStore, (state) => state.retryTick);
  useLoaded([retryTick, ...asked.map(({ id, updatedAt }) => `${id} ${updatedAt}`)].join(), () => askDues(asked));
  const deposits = useStore(
    depositsStore,
    useShallow((known) => orders.map(({ id }) => known[id])),
  );

  // oxlint-disable-next-line react/exhaustive-deps -- the deposits are what `asKnown` goes by
  return useMemo(() => orders.map(asKnown), [orders, deposits]);
}
