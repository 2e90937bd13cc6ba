import { useEffect, useState } from "react";
import { useStore } from "zustand";
import type { Order } from "@/core/orders/order";
import {
  integratedCardStatusLabel,
  isIntegratedCardReady,
  refreshTpeStatus,
  tpeStatusStore,
} from "@/payments/terminal/tpeStatus";
import { retryCard } from "./retryCard";

const STATUS_INTERVAL_MS = 30_000;

/** The card terminal, for the orders of the board. `inFlight` holds every order that something is being done to. */
export function useCardRetry(selected: Order | undefined, inFlight: Set<string>, closeSelected: () => void) {
  const status = useStore(tpeStatusStore, (state) => state.status);
  const [retryingId, setRetryingId] = useState<string>();
  useEffect(() => {
    void refreshTpeStatus();
    const timer = setInterval(() => void refreshTpeStatus(), STATUS_INTERVAL_MS);
    return () => clearInterval(timer);
  }, []);

  const retry = async (order: Order): Promise<boolean> => {
    if (order.status !== "AWAITING_PAYMENT" || inFlight.has(order.id)) return false;
    inFlight.add(order.id);
    setRetryingId(order.id);
    try {
      return await retryCard(order);
    } finally {
      inFlight.delete(order.id);
      setRetryingId((current) => (current === order.id ? undefined : current));
    }
  };
  return {
    status,
    retryingId,
    integratedCardReady: isIntegratedCardReady(status),
    integratedCardLabel: integratedCardStatusLabel(status),
    retrySelected: async () => {
      if (selected && (await retry(selected))) closeSelected();
    },
    retryQuickly: async (order: Order) => void (await retry(order)),
  };
}
