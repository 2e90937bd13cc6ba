import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { knowsAdditions } from "@/core/http/additions";
import { heardOrders, readUnpaidOrders } from "@/core/orders/service/orderCaches";
import { fetchOrders } from "@/core/orders/service/orderService";
import { onLogout } from "@/core/session/restaurantSession";
import { currentTime } from "@/core/time/clock";
import { tableStore } from "@/tables/store/tableStore";
import type { Floor } from "@/tables/tableOfOrder";
import { type OrderedElsewhere, orderedElsewhere } from "./orderedElsewhere";
import { otherTillsStore } from "./otherTills";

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

/** The orders of each table here. A dish that is keyed in there, at every tap, changes nothing elsewhere. */
const servedHere = ({ sessions }: Floor): string =>
  Object.values(sessions)
    .map(({ tableId, orders }) => [tableId, ...orders.map(({ id }) => id)].join(" "))
    .join();

/** Follows every order that this till hears of. */
export function useOrderedElsewhere(): readonly OrderedElsewhere[] {
  const tables = useStore(tableStore, (state) => state.tables);
  const served = useStore(tableStore, servedHere);
  const { count } = useStore(heardOrders);
  const open = useStore(otherTillsStore, (state) => state.tables);
  useEffect(() => void readServedOrders(), []);

  return useMemo(
    () => {
      // An order is announced before its till has told at which table it is paid: it would be asked for beside that.
      const told = new Set(open.flatMap(({ orderIds }) => orderIds));
      const others = readUnpaidOrders().filter(({ id }) => !told.has(id));
      return orderedElsewhere(others, tableStore.getState(), currentTime());
    },
    // oxlint-disable-next-line react/exhaustive-deps -- all is read anew when there is news of an order or a table
    [tables, served, count, open],
  );
}
