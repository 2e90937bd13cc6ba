import { recordDrawerOpen } from "@/core/cash/cashService";
import { reportError } from "@/core/errors/reportError";
import { tr } from "@/i18n";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { openDrawerOnDevice, supportsDirectPrinting } from "./devicePrinters";
import { requirePrinterPath } from "./printerPath";

export interface DrawerOpeningOptions {
  reason?: string;
  orderId?: string;
  source?: string;
}

/** Opens the cash drawer and has the server note it. Does nothing on a device without a drawer; fails when the pulse does. */
export async function openCashDrawer(drawerPath?: string, { reason = "Ouverture tiroir caisse", orderId, source = "MANUAL" }: DrawerOpeningOptions = {}): Promise<void> {
  if (!supportsDirectPrinting()) return;
  const { cashDrawerMode, cashDrawerPath, printerCaisse } = getPrinterSettings();
  if (!drawerPath && cashDrawerMode === "disabled") return;
  const printerPath = requirePrinterPath(drawerPath || (cashDrawerMode === "independent" ? cashDrawerPath : printerCaisse), tr("tiroir caisse"));
  const { success, error } = await openDrawerOnDevice(printerPath);
  if (!success) {
    reportError("printer:openDrawer", error);
    throw new Error(error || tr("Ouverture tiroir caisse echouee"));
  }
  try {
    await recordDrawerOpen({ reason, orderId: orderId ?? null, source, printerPath });
  } catch (error) {
    reportError("printer:recordCashDrawerOpen", error);
  }
}
