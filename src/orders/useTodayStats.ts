import { useEffect, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { computeTodayStats } from "@/core/orders/classifyOrders";
import { OFFLINE_ORDER_PREFIX, type Order } from "@/core/orders/order";
import { fetchOrder, fetchOrders } from "@/core/orders/service/orderService";
import { onLogout } from "@/core/session/restaurantSession";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { onOrderHeard, ordersStore } from "./ordersStore";

const PAGE_SIZE = 100;
/** Several orders change at once when the kitchen clears a table. */
const QUIET_MS = 400;
/** So many orders are read again one by one; after more of them, the whole day is. */
const MAX_SINGLE = 5;

const midnight = () => new Date(currentTime().setHours(0, 0, 0, 0));

/** Every order of today that the server knows, or this till while the server is away. The newest come first. */
async function fetchTodayOrders(signal: AbortSignal): Promise<Order[]> {
  const start = midnight();
  const found: Order[] = [];

  for (let page = 1; ; page += 1) {
    const { orders, totalPages } = await fetchOrders(page, PAGE_SIZE, undefined, signal, {
      extra: { from: start.toISOString() },
    });

    found.push(...orders);
    const oldest = orders.at(-1);
    if (!oldest || page >= totalPages || Date.parse(oldest.createdAt) < start.getTime()) return found;
  }
}

type Context = "more:todayStats" | "dashboard:todayStats" | "history:todayStats";

type Show = (orders: readonly Order[]) => void;

/**
 * Follows the orders of today, also between two screens that show them: the next one has its sums at once. A live order
 * is known from the event channel; one that leaves is read once more, to see whether it was handed over or cancelled.
 * The whole day is read for each screen, and after each time without the channel.
 */
function followTodayOrders() {
  const abort = new AbortController();
  const screens = new Map<Show, Context>();
  const known = new Map<string, Order>();
  const left = new Set<string>();
  let isWholeWanted = true;
  let isReading = false;
  // The live orders alone are a part of the day, and no sum of it.
  let isDayKnown = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const latest = () => (isDayKnown ? [...known.values()] : undefined);

  const tell = () => {
    const orders = screens.size > 0 && latest();
    if (orders) for (const show of screens.keys()) show(orders);
  };

  const takeLive = () => {
    for (const order of ordersStore.getState().orders) known.set(order.id, order);
    tell();
  };

  const read = async () => {
    const isWhole = isWholeWanted || left.size > MAX_SINGLE;
    const ids = [...left];
    left.clear();
    isWholeWanted = false;
    isReading = true;

    try {
      const orders = isWhole ? await fetchTodayOrders(abort.signal) : await Promise.all(ids.map(fetchOrder));
      if (abort.signal.aborted) return;

      if (isWhole) known.clear();
      isDayKnown ||= isWhole;
      for (const order of orders) known.set(order.id, order);
      takeLive();
    } catch (error) {
      if (abort.signal.aborted) return;

      isWholeWanted = true;

      for (const context of screens.values()) {
        reportError(context, error);
        if (context === "dashboard:todayStats") toast(tr("Erreur de chargement des statistiques"), "error");
      }

      return;
    } finally {
      isReading = false;
    }

    plan();
  };

  const plan = () => {
    clearTimeout(timer);
    if (screens.size > 0 && !isReading && (isWholeWanted || left.size > 0))
      timer = setTimeout(() => void read(), QUIET_MS);
  };

  const stop = ordersStore.subscribe(({ orders, isLoading }, before) => {
    if (before.isLoading && !isLoading) {
      isWholeWanted = true;
      // Orders may have come and gone without the channel.
      isDayKnown &&= screens.size > 0;
    }

    if (orders !== before.orders) {
      const live = new Set(orders.map(({ id }) => id));

      for (const { id } of before.orders) {
        if (live.has(id)) continue;
        // The stand-in of an offline sale gives way to the server's order.
        if (id.startsWith(OFFLINE_ORDER_PREFIX)) known.delete(id);
        else left.add(id);
      }

      takeLive();
    }

    plan();
  });

  // One that has left may be paid or given back still.
  const stopHearing = onOrderHeard((order) => {
    if (!known.has(order.id)) return;
    known.set(order.id, order);
    tell();
  });

  return {
    latest,
    tellTo: (show: Show, context: Context) => {
      screens.set(show, context);
      isWholeWanted = true;
      tell();
      plan();
      return () => void screens.delete(show);
    },
    end: () => {
      stop();
      stopHearing();
      clearTimeout(timer);
      abort.abort();
    },
  };
}

let today: ReturnType<typeof followTodayOrders> | undefined;
onLogout(() => {
  today?.end();
  today = undefined;
});

/**
 * Every order of today, each once, whether it is still live or already in the history. Undefined until that was read.
 */
export function useTodayOrders(context: Context): readonly Order[] | undefined {
  const [orders, setOrders] = useState<readonly Order[] | undefined>(() => today?.latest());
  useEffect(() => {
    today ??= followTodayOrders();
    return today.tellTo(setOrders, context);
  }, [context]);
  return orders;
}

/** Today's count and takings, as soon as they are known. */
export function useTodayStats(context: Context): { orders: number; revenue: number } | undefined {
  const orders = useTodayOrders(context);
  return orders && computeTodayStats(orders);
}
