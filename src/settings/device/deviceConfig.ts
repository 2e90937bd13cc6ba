import { keptKey, storage } from "@/core/lib/storage";
import { parseOrderNumberSettings } from "@/core/orders/orderNumbers";
import { getDesktopShell, type ShellConfig } from "@/core/platform/desktopShell";
import { parseKitchenPrinterRoutes } from "../printers/kitchenRoutes";
import { parseKitchenReceiptCustomization, parseReceiptCustomization } from "../receipts/layoutRecords";
import {
  AUTO_PRINT_MODES,
  type AutoPrintMode,
  type DeviceSettingsPatch,
  normalizeCashDrawerMode,
} from "./deviceSettings";

/*
 * Two more places hold the till's printers. One is a key for each setting: tills of earlier versions had nothing else,
 * and a till at which nobody has signed in yet still goes by them. The other is the configuration of the desktop shell.
 */

export const SETTING_KEYS = {
  printerCaisse: keptKey("caisse_printer_caisse"),
  printerKitchen: keptKey("caisse_printer_kitchen"),
  autoPrintMode: keptKey("caisse_auto_print_mode"),
  autoPrintKitchen: keptKey("caisse_auto_print_kitchen"),
  kitchenPrinterRoutes: keptKey("caisse_kitchen_printer_routes"),
  cashDrawerMode: keptKey("caisse_cash_drawer_mode"),
  cashDrawerPath: keptKey("caisse_cash_drawer_path"),
  receiptCustomization: keptKey("caisse_receipt_customization"),
  kitchenReceiptCustomization: "caisse_kitchen_receipt_customization",
  orderNumberSettings: "caisse_order_number_settings",
} as const;

const PATHS = ["printerCaisse", "printerKitchen", "cashDrawerPath"] as const;

export function readLegacyDeviceSettings(): DeviceSettingsPatch {
  const text = (field: keyof typeof SETTING_KEYS) => storage.get(SETTING_KEYS[field]);
  const paths = PATHS.map((field) => [field, text(field)] as const).filter(([, path]) => path !== null);

  return {
    ...Object.fromEntries(paths),
    autoPrintMode: (text("autoPrintMode") || "detailed") as AutoPrintMode,
    autoPrintKitchen: text("autoPrintKitchen") !== "false",
    kitchenPrinterRoutes: parseKitchenPrinterRoutes(text("kitchenPrinterRoutes")),
    cashDrawerMode: normalizeCashDrawerMode(text("cashDrawerMode")),
    receiptCustomization: parseReceiptCustomization(text("receiptCustomization")),
    kitchenReceiptCustomization: parseKitchenReceiptCustomization(text("kitchenReceiptCustomization")),
    orderNumberSettings: parseOrderNumberSettings(text("orderNumberSettings")),
  };
}

/** Writes the plain keys. The layouts, zones and numbers are written where they are set. */
export function writeLegacyDeviceSettings(patch: DeviceSettingsPatch): void {
  for (const field of PATHS) {
    const path = patch[field];
    if (typeof path === "string") storage.set(SETTING_KEYS[field], path);
    else if (path === null) storage.remove(SETTING_KEYS[field]);
  }

  if (patch.autoPrintMode) storage.set(SETTING_KEYS.autoPrintMode, patch.autoPrintMode);
  if (patch.cashDrawerMode) storage.set(SETTING_KEYS.cashDrawerMode, patch.cashDrawerMode);
  if (patch.autoPrintKitchen !== undefined) storage.set(SETTING_KEYS.autoPrintKitchen, String(patch.autoPrintKitchen));
}

const isPath = (value: unknown): value is string | null => value === null || typeof value === "string";

/** What the desktop shell was set up with; nothing outside the shell, or when it says nothing about printing. */
export async function readDesktopDeviceConfig(): Promise<DeviceSettingsPatch | undefined> {
  const config = await getDesktopShell()?.config?.read();
  if (!config) return undefined;

  const { printerKitchen, autoPrintMode, autoPrintKitchen, cashDrawerMode, cashDrawerPath } = config;
  // Older configurations know one printer only.
  const printerCaisse = config.printerCaisse ?? config.printerPath;
  const patch: DeviceSettingsPatch = {
    ...(isPath(printerCaisse) ? { printerCaisse } : {}),
    ...(isPath(printerKitchen) ? { printerKitchen } : {}),
    ...(AUTO_PRINT_MODES.some((mode) => mode === autoPrintMode)
      ? { autoPrintMode: autoPrintMode as AutoPrintMode }
      : {}),
    ...(typeof autoPrintKitchen === "boolean" ? { autoPrintKitchen } : {}),
    ...(cashDrawerMode && normalizeCashDrawerMode(cashDrawerMode) === cashDrawerMode ? { cashDrawerMode } : {}),
    ...(isPath(cashDrawerPath) ? { cashDrawerPath } : {}),
  };

  return Object.keys(patch).length > 0 ? patch : undefined;
}

/** Tells the shell, which opens with these printers next time. Nobody waits for it, and it may fail. */
export function writeDesktopDeviceConfig(patch: DeviceSettingsPatch): void {
  const area = getDesktopShell()?.config;
  if (!area) return;

  const { printerCaisse, printerKitchen, autoPrintKitchen, cashDrawerPath, autoPrintMode, cashDrawerMode } = patch;
  const config: ShellConfig = {
    ...(printerCaisse === undefined ? {} : { printerCaisse }),
    ...(printerKitchen === undefined ? {} : { printerKitchen }),
    ...(autoPrintKitchen === undefined ? {} : { autoPrintKitchen }),
    ...(cashDrawerPath === undefined ? {} : { cashDrawerPath }),
    ...(autoPrintMode ? { autoPrintMode } : {}),
    ...(cashDrawerMode ? { cashDrawerMode } : {}),
  };

  if (Object.keys(config).length > 0) void Promise.resolve(area.write(config)).catch(() => undefined);
}
