import { isRecord, type JsonRecord } from "@/core/lib/json";
import {
  DEFAULT_ORDER_NUMBER_SETTINGS,
  normalizeOrderNumberSettings,
  type OrderNumberSettings,
} from "@/core/orders/orderNumbers";
import {
  KITCHEN_LAYOUT_DEFAULTS,
  type KitchenReceiptCustomization,
  RECEIPT_LAYOUT_DEFAULTS,
  type ReceiptCustomization,
} from "@/settings/receipts/layouts";
import { type KitchenPrinterRoute, readKitchenPrinterRoutes } from "../printers/kitchenRoutes";
import { normalizeKitchenReceiptCustomization, normalizeReceiptCustomization } from "../receipts/layoutRecords";
import { readTillPreferences, type TillPreferences } from "./tillPreferences";

/** Which customer receipt prints by itself after a payment. */
export type AutoPrintMode = "detailed" | "simplified" | "both" | "none";

/** Where the drawer is wired: to the receipt printer, on a path of its own, or nowhere. */
export type CashDrawerMode = "printer" | "independent" | "disabled";

/** What a till is set up with for one restaurant: kept on the device and, but for the last field, on the server. */
export interface PrintSettings {
  printerCaisse: string | null;
  /** The main kitchen printer; `NO_PRINTER` where what no zone takes gets no paper. */
  printerKitchen: string | null;
  autoPrintMode: AutoPrintMode;
  autoPrintKitchen: boolean;
  kitchenPrinterRoutes: KitchenPrinterRoute[];
  cashDrawerMode: CashDrawerMode;
  cashDrawerPath: string | null;
  receiptCustomization: ReceiptCustomization;
  kitchenReceiptCustomization: KitchenReceiptCustomization;
  orderNumberSettings: OrderNumberSettings;
  /** The choices of a formula come out in the zones that prepare them. */
  splitFormulaPrinting: boolean;
}

/** Some of them; an absent one is not set. */
export type DeviceSettingsPatch = Partial<PrintSettings> & {
  /**
   * Somebody chose the next order number. Otherwise the server's is the right one: it has counted on since this till
   * asked.
   */
  isNextOrderNumberChosen?: boolean;
};

/** How the last saving of this till's settings went. */
export interface DeviceSettingsSync {
  /** "local": kept on the device, the server has not answered yet. */
  status: "idle" | "local" | "synced" | "error";
  message: string | null;
  updatedAt: number | null;
}

export const DEFAULT_PRINT_STATUS: Readonly<DeviceSettingsSync> = { status: "idle", message: null, updatedAt: null };

export interface DeviceSettings extends PrintSettings, TillPreferences {
  deviceSettingsSync: DeviceSettingsSync;
  /** What the owner calls this till. */
  posId: string | null;
}

export const AUTO_PRINT_MODES: readonly AutoPrintMode[] = ["detailed", "simplified", "both", "none"];

export const normalizeCashDrawerMode = (text: string | null | undefined): CashDrawerMode =>
  text === "independent" || text === "disabled" ? text : "printer";

/** Settings as they were stored or received, with their larger members brought into shape. */
export function normalizeDeviceSettingsRecord(patch: JsonRecord | DeviceSettingsPatch): DeviceSettingsPatch {
  const { receiptCustomization, kitchenReceiptCustomization, kitchenPrinterRoutes, orderNumberSettings, ...others } =
    patch as JsonRecord;

  return {
    ...others,
    ...(Array.isArray(kitchenPrinterRoutes)
      ? { kitchenPrinterRoutes: readKitchenPrinterRoutes(kitchenPrinterRoutes) }
      : {}),
    ...(isRecord(receiptCustomization)
      ? { receiptCustomization: normalizeReceiptCustomization(receiptCustomization) }
      : {}),
    ...(isRecord(kitchenReceiptCustomization)
      ? { kitchenReceiptCustomization: normalizeKitchenReceiptCustomization(kitchenReceiptCustomization) }
      : {}),
    ...(isRecord(orderNumberSettings)
      ? { orderNumberSettings: normalizeOrderNumberSettings(orderNumberSettings) }
      : {}),
  };
}

/** Whole members of the patch take the place of those of the base. */
export const mergeDeviceSettingsRecord = (base: DeviceSettingsPatch, patch: DeviceSettingsPatch): DeviceSettingsPatch =>
  normalizeDeviceSettingsRecord({ ...base, ...patch });

const NULLABLE = ["printerCaisse", "printerKitchen", "autoPrintKitchen", "cashDrawerPath"] as const;
const FILLED = [
  "autoPrintMode",
  "cashDrawerMode",
  "kitchenPrinterRoutes",
  "receiptCustomization",
  "kitchenReceiptCustomization",
] as const;

/** What the server keeps of a change. */
export function buildDeviceSettingsServerPayload(patch: DeviceSettingsPatch): Record<string, unknown> {
  const kept = [
    ...NULLABLE.filter((field) => patch[field] !== undefined),
    ...FILLED.filter((field) => patch[field]),
  ].map((field) => [field, patch[field]] as const);

  return {
    ...Object.fromEntries(kept),
    ...(patch.orderNumberSettings
      ? { orderNumberSettings: normalizeOrderNumberSettings(patch.orderNumberSettings) }
      : {}),
  };
}

/** The whole state of a till for which these settings are known. */
export function buildDeviceSettingsState(patch: DeviceSettingsPatch, posId: string | null): DeviceSettings {
  return {
    printerCaisse: patch.printerCaisse ?? null,
    printerKitchen: patch.printerKitchen ?? null,
    autoPrintMode: patch.autoPrintMode ?? "detailed",
    autoPrintKitchen: patch.autoPrintKitchen ?? true,
    kitchenPrinterRoutes: patch.kitchenPrinterRoutes ?? [],
    splitFormulaPrinting: patch.splitFormulaPrinting !== false,
    cashDrawerMode: patch.cashDrawerMode ?? "printer",
    cashDrawerPath: patch.cashDrawerPath ?? null,
    receiptCustomization: patch.receiptCustomization ?? { ...RECEIPT_LAYOUT_DEFAULTS },
    kitchenReceiptCustomization: patch.kitchenReceiptCustomization ?? { ...KITCHEN_LAYOUT_DEFAULTS },
    deviceSettingsSync: { ...DEFAULT_PRINT_STATUS },
    orderNumberSettings: patch.orderNumberSettings ?? { ...DEFAULT_ORDER_NUMBER_SETTINGS },
    posId,
    ...readTillPreferences(),
  };
}
