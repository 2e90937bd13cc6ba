import { useEffect, useEffectEvent } from "react";
import { ordersStore } from "./ordersStore";

/**
 * What happened while the connection was lost was told to nobody, and afterwards only the orders in progress are read
 * again: a screen that shows others reads them itself.
 */
export function useMissedOrders(reload: () => void): void {
  const readAgain = useEffectEvent(reload);
  useEffect(
    () =>
      ordersStore.subscribe(
        ({ isLoading, loadError }, before) =>
          before.isInitialized && before.isLoading && !isLoading && !loadError && readAgain(),
      ),
    [],
  );
}
