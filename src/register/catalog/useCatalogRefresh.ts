import { useEffect } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { authStore } from "@/core/session/authStore";
import { currentTime, serverTime } from "@/core/time/clock";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "./catalogStore";

const MINUTE_MS = 60_000;
/** So much later a server may reach the same minute. */
const SERVER_BEHIND_MS = 2000;

/**
 * Timed menus and offers begin and end with a minute. Whoever sold at the prices of the minute before would be stopped
 * at the payment: the server charges those of now. Menus begin by this device's clock and offers by the server's: the
 * one that is behind decides. It is known to the second only, so a minute that has just begun may seem to be to come:
 * `least` passes over it.
 */
function untilNewPrices(least: number): number {
  const now = Math.min(currentTime().getTime(), serverTime()) - SERVER_BEHIND_MS;
  const left = MINUTE_MS - (now % MINUTE_MS);
  return left < least ? left + MINUTE_MS : left;
}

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

    let minute: ReturnType<typeof setTimeout>;

    const waitForMinute = (least = 0) => {
      minute = setTimeout(() => {
        waitForMinute(MINUTE_MS / 2);
        tick();
        reload();
        // Deals have their hours too: the cart shows what its payment will ask for.
        CartStore.setState({});
      }, untilNewPrices(least));
    };

    waitForMinute();

    globalThis.addEventListener("focus", reload);
    document.addEventListener("visibilitychange", reloadWhenVisible);
    const stopListening = ConnectionStore.subscribe((state, previous) => {
      if (state.menuRefreshTick !== previous.menuRefreshTick) reload();
    });

    return () => {
      stopListening();
      clearTimeout(minute);
      globalThis.removeEventListener("focus", reload);
      document.removeEventListener("visibilitychange", reloadWhenVisible);
    };
  }, [restaurantId]);
}
