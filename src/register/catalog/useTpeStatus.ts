import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { getTpeStatus, type TpeStatus } from "../terminal/tpeStatus";

const POLL_MS = 30_000;

/** The card terminal's last known state, for the payment dialogs; null when nobody can tell. */
export function useTpeStatus(): [TpeStatus | null, (status: TpeStatus | null) => void] {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);
  const [status, setStatus] = useState<TpeStatus | null>(null);

  useEffect(() => {
    let isOver = false;
    const poll = async () => {
      const next = await getTpeStatus().catch(() => null);
      if (!isOver) setStatus(next);
    };
    void poll();
    const timer = setInterval(() => void poll(), POLL_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [restaurantId]);

  return [status, setStatus];
}
