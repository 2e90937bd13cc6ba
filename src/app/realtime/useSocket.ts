import { useEffect } from "react";
import { useStore } from "zustand";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { authStore } from "@/core/session/authStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { getPrinterSettings, hasKitchenPrinter } from "@/settings/printers/printerRoles";
import { startInBackground } from "./startInBackground";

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
    return startInBackground(({ openRealtimeChannel }) => openRealtimeChannel(token, apiUrl, isLocked).close);
  }, [token, apiUrl, isLocked, isWanted]);
}
