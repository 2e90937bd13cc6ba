import { supportsDirectPrinting } from "@/core/platform/platform";
import { useEffect } from "react";
import { useStore } from "zustand";
import { reportError } from "@/core/errors/reportError";
import { nextIdleMoment } from "@/core/lib/idle";
import { wait } from "@/core/lib/wait";
import { authStore } from "@/core/session/authStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { getPrinterSettings, hasKitchenPrinter } from "@/settings/printers/printerRoles";

type Channel = typeof import("./channel");

const FETCH_AGAIN_MS = 5000;

let loaded: Channel | undefined;

/** Its code comes after the first screen, which a slow tablet then shows sooner. */
async function fetchChannel(): Promise<Channel> {
  await nextIdleMoment();

  while (!loaded) {
    // Without the channel a till hears of no order from outside: whatever the network does, it is asked for until it is
    // there.
    loaded = await import("./channel").catch(() => undefined);
    if (!loaded) await wait(FETCH_AGAIN_MS);
  }

  return loaded;
}

/** Whether this till brings out the kitchen's tickets of orders that it has not taken itself. */
const printsForKitchen = (): boolean =>
  supportsDirectPrinting() && getPrinterSettings().autoPrintKitchen && hasKitchenPrinter();

/**
 * Keeps the till up to date while somebody is at it. While it is locked, customers and waiters go on ordering: a till
 * that prints for the kitchen still does.
 */
export function useSocket({ isLocked = false } = {}): void {
  const isWanted = useStore(deviceSettingsStore, () => !isLocked || printsForKitchen());
  const token = useStore(authStore, (state) => state.token);
  const apiUrl = useStore(authStore, (state) => state.apiUrl);
  useEffect(() => {
    if (!token || !isWanted) return;
    let close: (() => void) | undefined;
    let isOver = false;

    const open = ({ openRealtimeChannel }: Channel) => {
      if (!isOver) close = openRealtimeChannel(token, apiUrl, isLocked).close;
    };

    if (loaded) open(loaded);
    else
      fetchChannel()
        .then(open)
        .catch((error: unknown) => reportError("useSocket:open", error));

    return () => {
      isOver = true;
      close?.();
    };
  }, [token, apiUrl, isLocked, isWanted]);
}
