import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { isSameJson } from "@/core/lib/json";
import { todayKey } from "@/ui/date";
import type { Reservation } from "../reservations/reservation";
import { listReservations } from "../reservations/reservationsClient";

/** A plan stays on the screen all evening, while a colleague takes reservations on another till. */
const ASK_AGAIN_MS = 60_000;

/**
 * The guests who are expected today. Without the list no table shows as reserved: tables open all the same, and the
 * list is asked for again once the server is back.
 */
export function useTodayReservations(): readonly Reservation[] {
  const isOffered = useStore(businessStore, (state) => state.features.reservations);
  const isServerReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  const [reservations, setReservations] = useState<readonly Reservation[]>([]);
  useEffect(() => {
    if (!isOffered) return;
    let latest = 0;

    const ask = () => {
      const question = ++latest;
      listReservations({ date: todayKey(), status: "CONFIRMED" }).then(
        ({ data }) => question === latest && setReservations((current) => (isSameJson(current, data) ? current : data)),
        () => undefined,
      );
    };

    ask();
    const timer = setInterval(ask, ASK_AGAIN_MS);

    return () => {
      latest += 1;
      clearInterval(timer);
    };
  }, [isOffered, isServerReachable]);
  return reservations;
}
