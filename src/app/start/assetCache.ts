import { getDesktopShell } from "@/core/platform/desktopShell";

/**
 * Keeps the application's files on the device. The desktop shell has them already; the development server changes them.
 */
export function registerAssetCache(): void {
  if (!import.meta.env.PROD || getDesktopShell() || !("serviceWorker" in navigator)) return;
  const register = () => void navigator.serviceWorker.register("./sw.js").catch(() => undefined);
  if (document.readyState === "complete") register();
  else globalThis.addEventListener("load", register, { once: true });
}
