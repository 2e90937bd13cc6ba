import { useEffect } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { onLogout } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import { useIsPaymentOpen } from "@/payments/collect/taking";
import { cashSessionStore } from "@/payments/session/cashSessionStore";

const RETRY_MS = 10_000;

/**
 * Whether the server has said, since the application started, which cash session this till has. Until then nobody
 * is asked for an opening float: the question would cover a till that can sell offline, and no answer could pass it.
 */
const readinessStore = createStore<{ isKnown: boolean }>()(() => ({ isKnown: false }));

onLogout(() => readinessStore.setState({ isKnown: false }));

async function askServer() {
  try {
    await cashSessionStore.getState().syncCurrentSession();
    readinessStore.setState({ isKnown: true });
  } catch {
    // Asked again, for as long as the server can be reached.
  }
}

/** Whoever takes no money and counts no drawer serves tables at a till whose drawer is closed. */
function useMayOpenCash(): boolean {
  const { can } = usePermissions();
  return can("process_payment") || can("close_cash_session");
}

/**
 * Whether the opening float may be asked for now. The question gives way when the server goes: it could not be
 * answered, and the till sells offline meanwhile. It comes back with the server, but not between a customer and
 * their payment. Nor is it asked in training: the drawer would open with whatever was typed for practice.
 */
export function useMayAskForFloat(): boolean {
  const isKnown = useStore(readinessStore, (state) => state.isKnown);
  const isServerReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  const isTraining = useStore(trainingModeStore, (state) => state.isTraining);
  const mayOpen = useMayOpenCash();
  return !useIsPaymentOpen() && mayOpen && isKnown && isServerReachable && !isTraining;
}

/** Puts the question to the server until it has answered. */
export function useCashSessionQuestion(): void {
  const isKnown = useStore(readinessStore, (state) => state.isKnown);
  const isServerReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  useEffect(() => {
    if (isKnown || !isServerReachable) return;
    void askServer();
    const timer = setInterval(() => void askServer(), RETRY_MS);
    return () => clearInterval(timer);
  }, [isKnown, isServerReachable]);
}
