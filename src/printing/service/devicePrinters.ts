import {
  getDesktopShell,
  type PrinterNetworks,
  type PrinterSearch,
  type ShellPrinter,
} from "@/core/platform/desktopShell";
import { requireNativePlugin } from "@/core/platform/nativePlugins";
import { isAndroidPhoneShell } from "@/core/platform/platform";
import { tr } from "@/i18n";
import { asPrintResult, type PrintResult } from "./printResult";

/** The printers that this device finds, by cable and on the network. */
export async function detectPrinters(search?: PrinterSearch): Promise<ShellPrinter[]> {
  const shell = getDesktopShell()?.printer;
  if (shell) return shell.detect(search);
  return isAndroidPhoneShell() ? ((await requireNativePlugin("KeloHardware").detect(search)).printers ?? []) : [];
}

/** The local networks in which a search looks. */
export async function scanPrinterNetworks(): Promise<PrinterNetworks> {
  const none = { networks: [], addresses: [] };
  const shell = getDesktopShell()?.printer;
  if (shell) return (await shell.scanInfo?.()) ?? none;
  if (!isAndroidPhoneShell()) return none;

  try {
    return await requireNativePlugin("KeloHardware").scanInfo();
  } catch {
    return none;
  }
}

/** Sends the pulse that opens a drawer. */
export async function openDrawerOnDevice(path: string): Promise<PrintResult> {
  const shell = getDesktopShell()?.printer;
  if (shell) return asPrintResult(() => shell.openDrawer(path));
  if (isAndroidPhoneShell())
    return asPrintResult(async () => requireNativePlugin("KeloHardware").openDrawer({ printerPath: path }));
  return { success: false, error: tr("Tiroir-caisse indisponible sur cette plateforme") };
}
