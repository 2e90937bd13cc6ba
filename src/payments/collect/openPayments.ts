import { useEffect } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { setPaymentProbe } from "@/core/http/client";

const openPaymentsStore = createStore<{ count: number }>()(() => ({ count: 0 }));

setPaymentProbe(() => openPaymentsStore.getState().count > 0);

const changeBy = (difference: number) => openPaymentsStore.setState(({ count }) => ({ count: count + difference }));

/** Says that a customer is paying on this screen: nothing else may come between. */
export function useOpenPayment(isOpen = true): void {
  useEffect(() => {
    if (!isOpen) return;
    changeBy(1);
    return () => changeBy(-1);
  }, [isOpen]);
}

export const useIsPaymentOpen = (): boolean => useStore(openPaymentsStore, ({ count }) => count > 0);

/** The same for money that is taken without a dialog: the card of an order on the board. */
export async function whilePaying<T>(work: () => Promise<T>): Promise<T> {
  changeBy(1);

  try {
    return await work();
  } finally {
    changeBy(-1);
  }
}
