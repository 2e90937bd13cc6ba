import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { isSameJson } from "@/core/lib/json";
import { currentTime } from "@/core/time/clock";
import { listGuests } from "./listGuests";
import type { Reservation } from "./reservation";
import { watchReservations } from "./reservationsClient";

/** A plan stays on the screen all evening, while a colleague takes reservations on another till. */
const ASK_AGAIN_MS = 60_000;

/**
 * The guests who are expected today, and those who have come. Without the list no table shows as reserved: tables open
 * all the same, and the list is asked for again once the server is back, and with each other table that is opened:
 * a colleague may have noted an allergy a moment ago.
 */
export function useTodayReservations(openedTableId?: string): readonly Reservation[] {
  const isOffered = useStore(businessStore, (state) => state.features.reservations);
  const retryTick = useStore(ConnectionStore, (state) => state.retryTick);
  const [reservations, setReservations] = useState<readonly Reservation[]>([]);
  useEffect(() => {
    if (!isOffered) return;

    let latest = 0;

    const ask = () => {
      const question = ++latest;
      listGuests(currentTime()).then(
        (data) => question === latest && setReservations((current) => (isSameJson(current, data) ? current : data)),
        () => undefined,
      );
    };

    ask();
    const timer = setInterval(ask, ASK_AGAIN_MS);
    // Guests may leave in the moment in which their table is left for the plan.
    const stopWatching = watchReservations(ask);

    return () => {
      latest += 1;
      clearInterval(timer);
      stopWatching();
    };
  }, [isOffered, retryTick, openedTableId]);
  return reservations;
}
