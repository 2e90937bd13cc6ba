import { useEffect } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { authStore } from "@/core/session/authStore";
import { catalogStore } from "./catalogStore";

const REFRESH_MS = 60_000;

/** Keeps the menu fresh while the register is open. */
export function useCatalogRefresh(): void {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);

  useEffect(() => {
    const { loadMenu, tick, categories } = catalogStore.getState();
    // A register that is opened again has its products on screen: they are renewed in place.
    tick();
    void loadMenu({ silent: categories.length > 0 });
    const reload = () => void loadMenu({ silent: true });

    const reloadWhenVisible = () => {
      if (document.visibilityState === "visible") reload();
    };

    const minute = setInterval(() => {
      tick();
      reload();
    }, REFRESH_MS);

    globalThis.addEventListener("focus", reload);
    document.addEventListener("visibilitychange", reloadWhenVisible);
    const stopListening = ConnectionStore.subscribe((state, previous) => {
      if (state.menuRefreshTick !== previous.menuRefreshTick) reload();
    });

    return () => {
      stopListening();
      clearInterval(minute);
      globalThis.removeEventListener("focus", reload);
      document.removeEventListener("visibilitychange", reloadWhenVisible);
    };
  }, [restaurantId]);
}
