import { createStore } from "zustand/vanilla";
import type { CustomerDisplayMode } from "@/core/display/displayMessages";
import { setDisplayMode } from "@/core/display/displayTransport";
import { asText } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { getDesktopShell } from "@/core/platform/desktopShell";

export type CashDrawerMode = "printer" | "independent" | "disabled";

const KEYS = {
  printerCaisse: "caisse_printer_caisse",
  printerKitchen: "caisse_printer_kitchen",
  autoPrintMode: "caisse_auto_print_mode",
  autoPrintKitchen: "caisse_auto_print_kitchen",
  cashDrawerMode: "caisse_cash_drawer_mode",
  cashDrawerPath: "caisse_cash_drawer_path",
  showLanguageSwitcher: "caisse_language_switcher",
  showKeyboardButton: "caisse_keyboard_button",
  showTrackingTab: "caisse_tracking_tab",
  customerDisplayMode: "caisse_customer_display_mode",
} as const;

interface DeviceSettings {
  printerCaisse: string | null;
  printerKitchen: string | null;
  autoPrintKitchen: boolean;
  cashDrawerMode: CashDrawerMode;
  cashDrawerPath: string | null;
  showLanguageSwitcher: boolean;
  showKeyboardButton: boolean;
  showTrackingTab: boolean;
  customerDisplayMode: CustomerDisplayMode;
}

interface DeviceSettingsState extends DeviceSettings {
  setPrinters: (caisse: string | null, kitchen: string | null) => void;
  setShowLanguageSwitcher: (shown: boolean) => void;
  setShowKeyboardButton: (shown: boolean) => void;
  setShowTrackingTab: (shown: boolean) => void;
  setCustomerDisplayMode: (mode: CustomerDisplayMode) => void;
  /** Takes over the printers and the drawer that the desktop shell was set up with. */
  hydrateFromDesktopConfig: () => Promise<void>;
}

const isOn = (key: string) => storage.get(key) !== "false";

function readSettings(): DeviceSettings {
  const drawer = storage.get(KEYS.cashDrawerMode);
  return {
    printerCaisse: storage.get(KEYS.printerCaisse),
    printerKitchen: storage.get(KEYS.printerKitchen),
    autoPrintKitchen: storage.get(KEYS.autoPrintKitchen) === "true",
    cashDrawerMode: drawer === "independent" || drawer === "disabled" ? drawer : "printer",
    cashDrawerPath: storage.get(KEYS.cashDrawerPath),
    showLanguageSwitcher: isOn(KEYS.showLanguageSwitcher),
    showKeyboardButton: isOn(KEYS.showKeyboardButton),
    showTrackingTab: isOn(KEYS.showTrackingTab),
    customerDisplayMode: storage.get(KEYS.customerDisplayMode) === "interactive" ? "interactive" : "display",
  };
}

function keep(key: string, value: string | null) {
  if (value === null) storage.remove(key);
  else storage.set(key, value);
}

/** How this till is set up: its printers, its drawer and what its screens show. */
export const deviceSettingsStore = createStore<DeviceSettingsState>()((set) => {
  const preference = (field: "showLanguageSwitcher" | "showKeyboardButton" | "showTrackingTab") => (shown: boolean) => {
    storage.set(KEYS[field], String(shown));
    set({ [field]: shown });
  };
  return {
    ...readSettings(),
    setPrinters: (printerCaisse, printerKitchen) => {
      keep(KEYS.printerCaisse, printerCaisse);
      keep(KEYS.printerKitchen, printerKitchen);
      set({ printerCaisse, printerKitchen });
    },
    setShowLanguageSwitcher: preference("showLanguageSwitcher"),
    setShowKeyboardButton: preference("showKeyboardButton"),
    setShowTrackingTab: preference("showTrackingTab"),
    setCustomerDisplayMode: (customerDisplayMode) => {
      storage.set(KEYS.customerDisplayMode, customerDisplayMode);
      set({ customerDisplayMode });
      setDisplayMode(customerDisplayMode);
    },
    hydrateFromDesktopConfig: async () => {
      const config = await getDesktopShell()?.config?.read();
      if (!config) return;
      const { printerCaisse = config.printerPath, printerKitchen, autoPrintMode, autoPrintKitchen, cashDrawerMode, cashDrawerPath } = config;
      const found = { printerCaisse, printerKitchen, autoPrintMode, cashDrawerMode, cashDrawerPath };
      for (const [field, value] of Object.entries(found)) {
        const text = asText(value);
        if (text) storage.set(KEYS[field as keyof typeof found], text);
      }
      if (typeof autoPrintKitchen === "boolean") storage.set(KEYS.autoPrintKitchen, String(autoPrintKitchen));
      set(readSettings());
    },
  };
});

setDisplayMode(deviceSettingsStore.getState().customerDisplayMode);
