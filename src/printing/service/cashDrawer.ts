import { reportError } from "@/core/errors/reportError";
import { recordDrawerOpen } from "@/core/cash/cashService";
import { getDesktopShell, type ShellResult } from "@/core/platform/desktopShell";
import { nativePlugin } from "@/core/platform/nativePlugins";
import { isNativePlatform } from "@/core/platform/platform";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "../settings/deviceSettingsStore";

export interface DrawerOpeningOptions {
  reason?: string;
  orderId?: string;
  source?: string;
}

/** What sends the pulse on this device; a plain browser has nothing. */
function pulseSender(): ((path: string) => Promise<ShellResult>) | undefined {
  const shell = getDesktopShell()?.printer;
  if (shell) return (path) => shell.openDrawer(path);
  const hardware = isNativePlatform() ? nativePlugin("KeloHardware") : undefined;
  return hardware && ((printerPath) => hardware.openDrawer({ printerPath }));
}

/** Opens the cash drawer and has the server note it. Does nothing on a device without a drawer; fails when the pulse does. */
export async function openCashDrawer(printerPath?: string, { reason, orderId, source }: DrawerOpeningOptions = {}): Promise<void> {
  const { cashDrawerMode, cashDrawerPath, printerCaisse } = deviceSettingsStore.getState();
  const send = pulseSender();
  if (!send || (!printerPath && cashDrawerMode === "disabled")) return;
  const path = printerPath || (cashDrawerMode === "independent" ? cashDrawerPath : printerCaisse) || "";
  try {
    if (!path) throw new Error(tr("Aucune imprimante {{p0}} configuree", { p0: "tiroir caisse" }));
    const { success, error } = await send(path);
    if (!success) throw new Error(error || tr("Ouverture tiroir caisse echouee"));
  } catch (error) {
    reportError("printer:openDrawer", error);
    throw error;
  }
  try {
    await recordDrawerOpen({ reason: reason ?? "Ouverture tiroir caisse", orderId: orderId ?? null, source: source ?? "MANUAL", printerPath: path });
  } catch (error) {
    reportError("printer:recordCashDrawerOpen", error);
  }
}
