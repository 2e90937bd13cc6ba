import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { reportError } from "@/core/errors/reportError";
import type { Order } from "@/core/orders/order";
import { fetchOrders } from "@/core/orders/orderService";
import { computeTodayStats } from "@/core/orders/classifyOrders";
import { ordersStore } from "./ordersStore";

const PAGE_SIZE = 100;
/** Several orders change at once when the kitchen clears a table. */
const QUIET_MS = 400;

const midnight = () => new Date(new Date().setHours(0, 0, 0, 0));

/** Every order of today that the server knows, or this till while the server is away. The newest come first. */
async function fetchTodayOrders(signal: AbortSignal): Promise<Order[]> {
  const start = midnight();
  const found: Order[] = [];
  for (let page = 1; ; page += 1) {
    const { orders, totalPages } = await fetchOrders(page, PAGE_SIZE, undefined, signal, { extra: { from: start.toISOString() } });
    found.push(...orders);
    const oldest = orders.at(-1);
    if (!oldest || page >= totalPages || Date.parse(oldest.createdAt) < start.getTime()) return found;
  }
}

/** Today's count and takings: each order once, whether it is still live or already in the history. */
export function useTodayStats(): { orders: number; revenue: number } {
  const live = useStore(ordersStore, (state) => state.orders);
  const [known, setKnown] = useState<readonly Order[]>([]);
  useEffect(() => {
    const abort = new AbortController();
    const load = async () => {
      try {
        const orders = await fetchTodayOrders(abort.signal);
        if (!abort.signal.aborted) setKnown(orders);
      } catch (error) {
        if (!abort.signal.aborted) reportError("more:todayStats", error);
      }
    };
    const timer = setTimeout(() => void load(), QUIET_MS);
    return () => {
      clearTimeout(timer);
      abort.abort();
    };
  }, [live]);
  // The live copy is the newer one of an order that stands in both.
  return computeTodayStats([...new Map([...known, ...live].map((order) => [order.id, order])).values()]);
}
