import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { knowsAdditions } from "@/core/http/additions";
import { heardOrders, readUnpaidOrders } from "@/core/orders/service/orderCaches";
import { fetchOrders } from "@/core/orders/service/orderService";
import { onLogout } from "@/core/session/restaurantSession";
import { currentTime } from "@/core/time/clock";
import { tableStore } from "@/tables/store/tableStore";
import { type OrderedElsewhere, orderedElsewhere } from "./orderedElsewhere";

const SERVED_ORDERS = 100;
const READ_AGAIN_MS = 10 * 60_000;
let readAt = -Infinity;
onLogout(() => (readAt = -Infinity));

/**
 * What was handed over is among the open orders no more: a till that was off, or without a network, would not know of
 * it, or take it for unpaid still.
 */
async function readServedOrders(): Promise<void> {
  if (knowsAdditions() || !businessStore.getState().features.tables || Date.now() - readAt < READ_AGAIN_MS) return;
  readAt = Date.now();
  // Not everybody may read them: then this till goes by what it has heard.
  await fetchOrders(1, SERVED_ORDERS, undefined, undefined, { status: "COMPLETED" }).catch(() => undefined);
}

/** Follows every order that this till hears of. */
export function useOrderedElsewhere(): readonly OrderedElsewhere[] {
  const tables = useStore(tableStore, (state) => state.tables);
  const sessions = useStore(tableStore, (state) => state.sessions);
  const { count } = useStore(heardOrders);
  useEffect(() => void readServedOrders(), []);

  return useMemo(
    () => orderedElsewhere(readUnpaidOrders(), { tables, sessions }, currentTime()),
    // oxlint-disable-next-line react/exhaustive-deps -- the orders are read anew when there is news of one
    [tables, sessions, count],
  );
}
