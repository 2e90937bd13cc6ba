import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { todayKey } from "@/ui/date";
import type { Reservation } from "../reservations/reservation";
import { listReservations } from "../reservations/reservationsClient";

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
    let isShown = true;
    listReservations({ date: todayKey(), status: "CONFIRMED" }).then(
      ({ data }) => isShown && setReservations(data),
      () => undefined,
    );
    return () => {
      isShown = false;
    };
  }, [isOffered, isServerReachable]);
  return reservations;
}
