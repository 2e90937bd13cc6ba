import { recordDrawerOpen } from "@/core/cash/cashService";
import { reportError } from "@/core/errors/reportError";
import { readFailure } from "@/core/http/failures";
import { getPermissions } from "@/core/permissions/usePermissions";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { tr } from "@/i18n";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { openDrawerOnDevice } from "./devicePrinters";
import { requirePrinterPath } from "./printerPath";

export interface DrawerOpeningOptions {
  reason?: string;
  orderId?: string;
  source?: string;
}

/** By hand the drawer opens for who may: the server says so, and the till itself while the server is away. */
async function askToOpen(note: Parameters<typeof recordDrawerOpen>[0]): Promise<void> {
  if (!getPermissions().can("open_drawer")) throw new Error(tr("Vous n'avez pas le droit de faire cette action"));

  try {
    await recordDrawerOpen(note);
  } catch (error) {
    if (readFailure(error).status === 403)
      throw new Error(tr("Vous n'avez pas le droit de faire cette action"), { cause: error });
    reportError("printer:recordCashDrawerOpen", error);
  }
}

/**
 * Opens the cash drawer and has the server note it. Does nothing on a device without a drawer; fails when the pulse
 * does.
 */
export async function openCashDrawer(
  drawerPath?: string,
  { reason = "Ouverture tiroir caisse", orderId, source = "MANUAL" }: DrawerOpeningOptions = {},
): Promise<void> {
  if (!supportsDirectPrinting()) return;

  const { cashDrawerMode, cashDrawerPath, printerCaisse } = getPrinterSettings();
  if (!drawerPath && cashDrawerMode === "disabled") return;

  const isByHand = source === "MANUAL";
  // The drawer hangs on the receipt printer. Without one a sale has none to open; by hand the till says why nothing
  // happens.
  if (!drawerPath && !isByHand && cashDrawerMode === "printer" && !printerCaisse?.trim()) return;

  const printerPath = requirePrinterPath(
    drawerPath || (cashDrawerMode === "independent" ? cashDrawerPath : printerCaisse),
    tr("tiroir caisse"),
  );
  const note = { reason, orderId: orderId ?? null, source, printerPath };
  if (isByHand) await askToOpen(note);
  const { success, error } = await openDrawerOnDevice(printerPath);

  if (!success) {
    reportError("printer:openDrawer", error);
    throw new Error(error || tr("Ouverture tiroir caisse echouee"));
  }

  if (isByHand) return;

  try {
    await recordDrawerOpen(note);
  } catch (error) {
    reportError("printer:recordCashDrawerOpen", error);
  }
}
