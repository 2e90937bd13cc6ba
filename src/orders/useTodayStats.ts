import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { startOfToday } from "@/core/business/today";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { computeTodayStats } from "@/core/orders/classifyOrders";
import type { Order } from "@/core/orders/order";
import { heardOrders } from "@/core/orders/service/orderCaches";
import { tr } from "@/i18n";
import { readToday, todayStore, withLatestOrders } from "./todayOrders";
import { useMissedOrders } from "./useMissedOrders";

/** The board reads its own orders as it opens, which asks for the day once more. */
const QUIET_MS = 400;

type Context = "more:todayStats" | "dashboard:todayStats" | "history:todayStats";

/**
 * Every order of today, each once, whether it is still live or already in the history. Undefined until that was read.
 * Each screen reads the day anew, and shows meanwhile what is known of it.
 */
export function useTodayOrders(context: Context): readonly Order[] | undefined {
  const read = useStore(todayStore, (state) => state.read);
  const [shown, setShown] = useState(read);
  // After a time without the server an open screen keeps its sum until the day is read again.
  if (read && read !== shown) setShown(read);

  const [turn, setTurn] = useState(0);
  useMissedOrders(() => setTurn((last) => last + 1));
  useEffect(() => {
    const reading = new AbortController();

    const readNow = () =>
      readToday(reading.signal).catch((error: unknown) => {
        if (reading.signal.aborted) return;
        reportError(context, error);
        if (context === "dashboard:todayStats") toast(tr("Erreur de chargement des statistiques"), "error");
      });

    const timer = setTimeout(() => void readNow(), QUIET_MS);

    return () => {
      clearTimeout(timer);
      reading.abort();
    };
  }, [context, turn]);

  useStore(heardOrders);
  return shown && withLatestOrders(shown);
}

/** Today's count and takings, as soon as they are known. */
export function useTodayStats(context: Context): { orders: number; revenue: number } | undefined {
  const orders = useTodayOrders(context);
  return orders && computeTodayStats(orders, startOfToday());
}
