import { useEffect } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { authStore } from "@/core/session/authStore";
import { currentTime, serverTime } from "@/core/time/clock";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "./catalogStore";
import { followPrices } from "./followPrices";

const MINUTE_MS = 60_000;
/** So much later a server may reach the same minute. */
const SERVER_BEHIND_MS = 2000;

/** Acts whenever a minute of that clock begins. Gives back what ends it. */
function everyMinute(clock: () => number, act: () => void): () => void {
  let minute: ReturnType<typeof setTimeout>;

  const wait = (least = 0) => {
    const left = MINUTE_MS - (clock() % MINUTE_MS);

    minute = setTimeout(
      () => {
        // The server's clock is known to the second only: a minute that has just begun may seem to be to come.
        wait(MINUTE_MS / 2);
        act();
      },
      left < least ? left + MINUTE_MS : left,
    );
  };

  wait();
  return () => clearTimeout(minute);
}

/**
 * Timed menus and offers begin and end with a minute. Whoever sold at the prices of the minute before would be stopped
 * at the payment: the server charges those of now. Menus begin by this device's clock and offers by the server's: the
 * one that is behind decides.
 */
const priceClock = (): number => Math.min(currentTime().getTime(), serverTime()) - SERVER_BEHIND_MS;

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

    const stopPrices = everyMinute(priceClock, () => {
      tick();
      reload();
    });
    // Deals have their hours too, by this device's clock alone: the cart shows what its payment will ask for.
    const stopDeals = everyMinute(
      () => currentTime().getTime(),
      () => {
        followPrices();
        CartStore.setState({});
      },
    );

    globalThis.addEventListener("focus", reload);
    document.addEventListener("visibilitychange", reloadWhenVisible);
    const stopListening = ConnectionStore.subscribe((state, previous) => {
      if (state.menuRefreshTick !== previous.menuRefreshTick) reload();
    });

    return () => {
      stopListening();
      stopPrices();
      stopDeals();
      globalThis.removeEventListener("focus", reload);
      document.removeEventListener("visibilitychange", reloadWhenVisible);
    };
  }, [restaurantId]);
}
