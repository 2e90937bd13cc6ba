/*
 * Asks the server for a newer version and opens its download, but only from listed hosts. The host
 * list is built once, when the module loads, and the store uses the same host test to refuse an
 * offer before it is shown. A failed request rejects and is left to the caller.
 */
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { getNativePlatformName } from "@/core/platform/platform";
import { MAKER_WEB_DOMAIN, PRODUCT_WEB_DOMAIN } from "@/core/session/serverUrl";
import { type AppUpdateCheckResult, isTrustedDownload, UPDATE_VERSION } from "./updateOffer";

/**
 * Blank entries must go: an empty host would turn the subdomain test into "ends with a dot". The
 * text "A.example, ,b.example" yields a.example and b.example.
 */
const namedHosts = [
  ...String(import.meta.env.VITE_TRUSTED_UPDATE_HOSTS ?? "").split(","),
  PRODUCT_WEB_DOMAIN,
  MAKER_WEB_DOMAIN,
]
  .map((host) => host.trim().toLowerCase())
  .filter((host) => host !== "");

/** The only hosts from which a download may be opened: set per build, besides the product's own domains. */
export const trustedUpdateHosts: readonly string[] = namedHosts.length > 0 ? namedHosts : ["varno.example"];

/**
 * The native name wins, then the absence of a desktop shell means web; the browser's platform text
 * is consulted only inside the shell, where "MacIntel" becomes darwin and an unknown system falls
 * back to web.
 */
export function updateCheckPlatform(): string {
  const native = getNativePlatformName();
  if (native === "android" || native === "ios") return native;
  if (!getDesktopShell()) return "web";

  const system = (globalThis.navigator?.platform ?? "").toLowerCase();
  if (system.includes("mac")) return "darwin";
  if (system.includes("win")) return "win32";
  return system.includes("linux") ? "linux" : "web";
}

export async function checkAppUpdate(): Promise<AppUpdateCheckResult> {
  const { data } = await getClient().get<AppUpdateCheckResult>("/api/admin/app-update/check", {
    params: { currentVersion: UPDATE_VERSION, platform: updateCheckPlatform() },
  });

  return data;
}

export const canDownload = ({ downloadUrl }: AppUpdateCheckResult): boolean =>
  isTrustedDownload(downloadUrl, trustedUpdateHosts);

/**
 * Tests the link again at the click, so no caller has to have done it.
 */
export function openUpdateDownload(update: AppUpdateCheckResult): void {
  if (canDownload(update)) globalThis.open(update.downloadUrl, "_blank", "noopener,noreferrer");
  else reportError("appUpdate:untrustedUrl", new Error(`Lien de mise a jour refuse : ${update.downloadUrl ?? ""}`));
}
