import { getDesktopShell } from "./desktopShell";
import { getNativeBridge } from "./nativePlugins";

export type RuntimePlatform = "desktop" | "native" | "pwa" | "web";

/** True inside the phone and tablet app, whose plugins may then be called. */
export function isNativePlatform(): boolean {
  try {
    return getNativeBridge()?.isNative() === true;
  } catch {
    return false;
  }
}

/** "android", "ios" or "web". */
export function getNativePlatformName(): string {
  try {
    return getNativeBridge()?.getPlatform() ?? "web";
  } catch {
    return "web";
  }
}

const isHomeScreenApp = (): boolean =>
  globalThis.matchMedia?.("(display-mode: standalone)").matches === true ||
  (globalThis.navigator as { standalone?: boolean } | undefined)?.standalone === true;

export function getPlatform(): RuntimePlatform {
  if (getDesktopShell()) return "desktop";
  if (isNativePlatform() || ["android", "ios"].includes(getNativePlatformName())) return "native";
  return isHomeScreenApp() ? "pwa" : "web";
}

export const isNativeShell = (): boolean => ["desktop", "native"].includes(getPlatform());

/** The app on an Android phone or tablet: the till renders its tickets itself there, and a plugin writes them out. */
export const isAndroidPhoneShell = (): boolean => getPlatform() === "native" && getNativePlatformName() === "android";

/** Whether this device reaches printers itself; a plain browser does not. */
export const supportsDirectPrinting = (): boolean => getPlatform() === "desktop" || isAndroidPhoneShell();
