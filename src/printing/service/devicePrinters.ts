import { getDesktopShell, type PrinterSearch, type ShellPrinter } from "@/core/platform/desktopShell";
import { nativePlugin } from "@/core/platform/nativePlugins";
import { getNativePlatformName, isNativePlatform } from "@/core/platform/platform";

const androidHardware = () => (isNativePlatform() && getNativePlatformName() === "android" ? nativePlugin("KeloHardware") : undefined);

/** Whether this device reaches printers itself; a plain browser does not. */
export const supportsDirectPrinting = (): boolean => getDesktopShell() !== undefined || androidHardware() !== undefined;

/** The printers that this device finds, by cable and on the network. */
export async function detectPrinters(search?: PrinterSearch): Promise<ShellPrinter[]> {
  const shell = getDesktopShell()?.printer;
  if (shell) return shell.detect(search);
  return (await androidHardware()?.detect(search))?.printers ?? [];
}
