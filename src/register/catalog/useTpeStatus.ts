import { useEffect } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { authStore } from "@/core/session/authStore";
import { refreshTpeStatus, type TpeStatus, tpeStatusStore } from "@/payments/terminal/tpeStatus";

const POLL_MS = 30_000;

const setStatus = (status: TpeStatus | null) => tpeStatusStore.setState({ status });

/** The card terminal's last known state, for the payment dialogs; null when nobody can tell. */
export function useTpeStatus(): [TpeStatus | null, (status: TpeStatus | null) => void] {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);
  // Once the server answers again, nobody waits half a minute to pay by card.
  const isReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  const status = useStore(tpeStatusStore, (state) => state.status);

  useEffect(() => {
    void refreshTpeStatus();
    const timer = setInterval(() => void refreshTpeStatus(), POLL_MS);
    return () => clearInterval(timer);
  }, [restaurantId, isReachable]);

  return [status, setStatus];
}
