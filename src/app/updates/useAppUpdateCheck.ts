/*
 * Checks for an update at sign-in and then every hour, and moves the store's clock every minute.
 * Each answer goes through the store, which accepts or refuses it, and an accepted version is
 * announced once. Signing out or changing the token ends both timers.
 */
import { useEffect } from "react";
import { useStore } from "zustand";
import { keptKey, storage } from "@/core/lib/storage";
import { notifStore } from "@/core/notify/notifStore";
import { notifyUpdateAvailable } from "@/core/platform/notifications";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { appUpdateStore } from "./appUpdateStore";
import type { AppUpdateCheckResult } from "./updateOffer";
import { checkAppUpdate } from "./updateService";

const CHECK_EVERY_MS = 3_600_000;
const TICK_MS = 60_000;
const ANNOUNCED_KEY = keptKey("caisse_update_last_notified_version");

function announceOnce({ version }: AppUpdateCheckResult) {
  // The announced version is kept in storage, so neither the hourly checks nor a restart repeat
  // it; a different version is announced again.
  if (storage.get(ANNOUNCED_KEY) === version) return;
  storage.set(ANNOUNCED_KEY, version);
  notifStore.getState().addNotif(tr("Mise a jour {{p0}} disponible", { p0: version }), "info");
  void notifyUpdateAvailable(version);
}

/** Asks once an hour, while somebody is signed in, whether there is a newer version. */
export function useAppUpdateCheck(): void {
  const token = useStore(authStore, (state) => state.token);
  useEffect(() => {
    if (!token) return;

    let isOver = false;

    const check = async () => {
      try {
        const result = await checkAppUpdate();
        // An answer that arrives after the token changed must not write into the store.
        if (isOver) return;

        appUpdateStore.getState().applyCheck(result);
        // Read back from the store, not from the answer: a refused offer leaves null there and
        // must not be announced.
        const { update } = appUpdateStore.getState();
        if (update) announceOnce(update);
      } catch {
        // The next hour asks again.
      }
    };

    void check();
    const checks = setInterval(() => void check(), CHECK_EVERY_MS);
    const ticks = setInterval(() => appUpdateStore.getState().tick(), TICK_MS);

    return () => {
      isOver = true;
      clearInterval(checks);
      clearInterval(ticks);
    };
  }, [token]);
}
