import { createRoot } from "react-dom/client";
import { startDeviceHeartbeat } from "@/core/device/heartbeat";
import { reportError } from "@/core/errors/reportError";
import { leaveOutdated } from "@/core/lib/storage";
import { wait } from "@/core/lib/wait";
import { endSessionsAtLogout } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { hydrateAuthFromDesktopShell, hydrateAuthFromNative } from "@/core/session/tokenStorage";
import { i18n } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { fetchScreenOf } from "../routes/screens";
import { AppRoot } from "./AppRoot";
import { askWhoIsThere } from "./askWhoIsThere";
import { mirrorKeptValues, restoreKeptCopies } from "./keptCopies";
import { restoreSession } from "./restoreSession";

const SCREEN_PATIENCE_MS = 400;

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
  const { user } = authStore.getState();

  if (await restoreKeptCopies()) {
    if (user) askWhoIsThere(user);
    // The stores have read a storage that had lost something: what they write now would bury what has just come back.
    leaveOutdated();
    globalThis.location.reload();
    return;
  }

  // Fetched while the steps below run, not after them.
  const screen = authStore.getState().token ? fetchScreenOf(globalThis.location.hash) : undefined;
  mirrorKeptValues();
  await hydrateAuthFromDesktopShell();
  await hydrateAuthFromNative();
  restoreSession();
  endSessionsAtLogout();
  await optional("bootstrap:desktopConfig", deviceSettingsStore.getState().hydrateFromDesktopConfig());
  await optional("bootstrap:texts", i18n.ready());
  // Mostly it is there by now: drawn at once, the screen costs a slow tablet less than a sign of waiting before it.
  if (screen) await Promise.race([screen, wait(SCREEN_PATIENCE_MS)]);
  const root = document.getElementById("root");
  if (root) createRoot(root).render(<AppRoot />);
  // The first screen goes before it.
  setTimeout(() => {
    const { token, user } = authStore.getState();
    if (token && user?.restaurantId) startDeviceHeartbeat();
  });
}
