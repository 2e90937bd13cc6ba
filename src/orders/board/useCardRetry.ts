import { useEffect } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { Order } from "@/core/orders/order";
import {
  integratedCardStatusLabel,
  isIntegratedCardReady,
  refreshTpeStatus,
  tpeStatusStore,
} from "@/payments/terminal/tpeStatus";
import { onlyOnce } from "../ordersUnderWay";
import { retryCard } from "./retryCard";

const STATUS_INTERVAL_MS = 30_000;

/** The order whose card the terminal is charging: it goes on while its screen is left. */
const retryStore = createStore<{ retryingId: string | undefined }>()(() => ({ retryingId: undefined }));

/** The card terminal, for the orders of the board and of the history. */
export function useCardRetry(selected: Order | undefined, closeSelected: () => void) {
  const status = useStore(tpeStatusStore, (state) => state.status);
  const retryingId = useStore(retryStore, (state) => state.retryingId);
  useEffect(() => {
    void refreshTpeStatus();
    const timer = setInterval(() => void refreshTpeStatus(), STATUS_INTERVAL_MS);
    return () => clearInterval(timer);
  }, []);

  const retry = async (order: Order): Promise<boolean> => {
    if (order.status !== "AWAITING_PAYMENT") return false;
    const isPaid = await onlyOnce(order.id, async () => {
      retryStore.setState({ retryingId: order.id });

      try {
        return await retryCard(order);
      } finally {
        if (retryStore.getState().retryingId === order.id) retryStore.setState({ retryingId: undefined });
      }
    });

    return isPaid === true;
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
