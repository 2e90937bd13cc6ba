import { createRoot } from "react-dom/client";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { startDeviceHeartbeat } from "@/core/device/heartbeat";
import { reportError } from "@/core/errors/reportError";
import { authStore } from "@/core/session/authStore";
import { hydrateAuthFromDesktopShell, hydrateAuthFromNative } from "@/core/session/tokenStorage";
import { i18n } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { fetchScreenOf } from "../routes/screens";
import { AppRoot } from "./AppRoot";
import { mirrorPersistedKeys, PERSISTED_KEYS, restoreNativePreferences } from "./nativePreferences";
import { restoreSession } from "./restoreSession";

/** A till without its shell's settings or its English texts still sells. */
async function optional(context: string, work: Promise<unknown>) {
  try {
    await work;
  } catch (error) {
    reportError(context, error);
  }
}

/** Brings back what the device remembers, then shows the first screen. */
export async function bootstrap(): Promise<void> {
  if (await restoreNativePreferences(PERSISTED_KEYS)) {
    // The stores have read an emptied storage: their next write would bury what has just come back.
    globalThis.location.reload();
    return;
  }
  // Fetched while the steps below run, not after them.
  if (authStore.getState().token) fetchScreenOf(globalThis.location.hash);
  mirrorPersistedKeys();
  ConnectionStore.getState().reloadPersistedQueues();
  await hydrateAuthFromDesktopShell();
  await hydrateAuthFromNative();
  restoreSession();
  await optional("bootstrap:desktopConfig", deviceSettingsStore.getState().hydrateFromDesktopConfig());
  const { token, user } = authStore.getState();
  if (token && user?.restaurantId) startDeviceHeartbeat();
  await optional("bootstrap:texts", i18n.ready());
  const root = document.getElementById("root");
  if (root) createRoot(root).render(<AppRoot />);
}
