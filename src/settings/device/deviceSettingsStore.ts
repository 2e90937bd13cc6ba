import { createStore } from "zustand/vanilla";
import { onConnection } from "@/core/connection/openWork";
import type { CustomerDisplayMode } from "@/core/display/displayMessages";
import { isSameJson } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { normalizeOrderNumberSettings, type OrderNumberSettings } from "@/core/orders/orderNumbers";
import { authStore } from "@/core/session/authStore";
import { onLogout } from "@/core/session/restaurantSession";
import type { User } from "@/core/session/user";
import type { KitchenReceiptCustomization, ReceiptCustomization } from "@/settings/receipts/layouts";
import { type KitchenPrinterRoute, normalizeKitchenPrinterRoutes } from "../printers/kitchenRoutes";
import { normalizeKitchenReceiptCustomization, normalizeReceiptCustomization } from "../receipts/layoutRecords";
import {
  readDesktopDeviceConfig,
  SETTING_KEYS,
  writeDesktopDeviceConfig,
  writeLegacyDeviceSettings,
} from "./deviceConfig";
import {
  addUnsentSettings,
  carryDeviceSettings,
  type DeviceContext,
  keepPlainSettings,
  readScopedDeviceSettings,
  SCOPES_KEY,
  signedInContext,
  writeScopedDeviceSettings,
} from "./deviceScopes";
import {
  type AutoPrintMode,
  buildDeviceSettingsState,
  type CashDrawerMode,
  type DeviceSettings,
  type DeviceSettingsPatch,
} from "./deviceSettings";
import { createSettingsSync } from "./settingsSync";
import {
  type CatalogLayout,
  type DisplayOptions,
  type PaymentMethodToggles,
  PREFERENCE_KEYS,
  withPaymentMethod,
} from "./tillPreferences";

export type { CashDrawerMode, DeviceSettings } from "./deviceSettings";

export interface DeviceSettingsState extends DeviceSettings {
  /** Reads the settings that belong to a restaurant and a till. */
  hydrateFromContext: (user: Pick<User, "restaurantId"> | null, posId?: string | null) => void;
  /** Takes over the printers and the drawer that the desktop shell was set up with. */
  hydrateFromDesktopConfig: () => Promise<void>;
  pullRemoteForCurrentContext: () => Promise<void>;

  setPrinters: (caisse: string | null, kitchen: string | null) => void;
  setAutoPrintMode: (mode: AutoPrintMode) => void;
  setAutoPrintKitchen: (on: boolean) => void;
  setKitchenPrinterRoutes: (routes: readonly KitchenPrinterRoute[]) => void;
  setSplitFormulaPrinting: (on: boolean) => void;
  setCashDrawerConfig: (mode: CashDrawerMode, path?: string | null) => void;
  setReceiptCustomization: (layout: ReceiptCustomization) => void;
  setKitchenReceiptCustomization: (layout: KitchenReceiptCustomization) => void;
  setOrderNumberSettings: (settings: OrderNumberSettings) => void;
  /** A layout that the server announced: it has it already. */
  applyRemoteReceiptCustomization: (layout: ReceiptCustomization) => void;
  applyRemoteKitchenReceiptCustomization: (layout: KitchenReceiptCustomization) => void;
  /** Gives the till another name, and with it the settings kept under that name, if there are any. */
  setPosId: (id: string | null) => void;

  setCatalogLayout: (layout: CatalogLayout) => void;
  setShowProductImages: (shown: boolean) => void;
  setCustomerDisplayTip: (offered: boolean) => void;
  setShowLanguageSwitcher: (shown: boolean) => void;
  setShowKeyboardButton: (shown: boolean) => void;
  setShowTrackingTab: (shown: boolean) => void;
  setShowAssistantButton: (shown: boolean) => void;
  setDisplayOption: (option: keyof DisplayOptions, on: boolean) => void;
  /** False, and nothing changes, when no way to take money would be left. */
  setPaymentMethod: (method: keyof PaymentMethodToggles, on: boolean) => boolean;
  setCustomerDisplayMode: (mode: CustomerDisplayMode) => void;
}

type BooleanPreference =
  | "showProductImages"
  | "customerDisplayTip"
  | "showLanguageSwitcher"
  | "showKeyboardButton"
  | "showTrackingTab"
  | "showAssistantButton";

const readState = (context: DeviceContext): DeviceSettings =>
  buildDeviceSettingsState(readScopedDeviceSettings(context), context.posId);

/** Until the shell's configuration has been read, it may hold a change that this till does not know yet. */
let isShellConfigRead = false;

/** How this till is set up: its printers, its drawer, its receipts and what its screens show. */
export const deviceSettingsStore = createStore<DeviceSettingsState>()((set, get) => {
  /** Changes a synchronised setting: on the device at once, in the shell and on the server as soon as they answer. */
  const change = (patch: DeviceSettingsPatch, jsonKey?: string) => {
    const context = signedInContext();
    keepPlainSettings(context);
    writeScopedDeviceSettings(context, patch);
    writeLegacyDeviceSettings(patch);
    if (jsonKey) storage.setJson(jsonKey, Object.values(patch)[0]);
    writeDesktopDeviceConfig(patch);
    settingsSync.save(patch);
    set(patch);
  };

  const preference = (field: BooleanPreference) => (on: boolean) => {
    storage.set(PREFERENCE_KEYS[field], String(on));
    set({ [field]: on });
  };

  return {
    ...readState(signedInContext()),

    hydrateFromContext: (user, posId = get().posId) => {
      set(readState({ restaurantId: user?.restaurantId, posId }));
      if (isShellConfigRead) writeDesktopDeviceConfig(get());
    },

    hydrateFromDesktopConfig: async () => {
      const config = await readDesktopDeviceConfig();
      isShellConfigRead = true;
      if (!config) return;

      const context = signedInContext();
      const known = readScopedDeviceSettings(context);
      // Somebody set the shell up anew: the server's older copy must not undo it.
      const news = Object.entries(config).filter(
        ([field, value]) => !isSameJson(value, known[field as keyof DeviceSettingsPatch]),
      );

      if (news.length > 0) addUnsentSettings(context, Object.fromEntries(news));
      keepPlainSettings(context);
      writeScopedDeviceSettings(context, config);
      writeLegacyDeviceSettings(config);
      set(readState(context));
    },

    pullRemoteForCurrentContext: () => settingsSync.pull(),

    setPrinters: (printerCaisse, printerKitchen) => change({ printerCaisse, printerKitchen }),
    setAutoPrintMode: (autoPrintMode) => change({ autoPrintMode }),
    setAutoPrintKitchen: (autoPrintKitchen) => change({ autoPrintKitchen }),
    setKitchenPrinterRoutes: (routes) =>
      change({ kitchenPrinterRoutes: normalizeKitchenPrinterRoutes(routes) }, SETTING_KEYS.kitchenPrinterRoutes),
    setSplitFormulaPrinting: (splitFormulaPrinting) => change({ splitFormulaPrinting }),
    setCashDrawerConfig: (cashDrawerMode, path) => change({ cashDrawerMode, cashDrawerPath: path?.trim() || null }),
    setReceiptCustomization: (layout) =>
      change({ receiptCustomization: normalizeReceiptCustomization(layout) }, SETTING_KEYS.receiptCustomization),
    setKitchenReceiptCustomization: (layout) =>
      change(
        { kitchenReceiptCustomization: normalizeKitchenReceiptCustomization(layout) },
        SETTING_KEYS.kitchenReceiptCustomization,
      ),
    setOrderNumberSettings: (settings) => {
      const orderNumberSettings = normalizeOrderNumberSettings(settings);
      const isChosen = orderNumberSettings.next !== get().orderNumberSettings.next;
      change(
        { orderNumberSettings, ...(isChosen ? { isNextOrderNumberChosen: true } : {}) },
        SETTING_KEYS.orderNumberSettings,
      );
    },

    applyRemoteReceiptCustomization: (layout) => {
      const receiptCustomization = normalizeReceiptCustomization(layout);
      storage.setJson(SETTING_KEYS.receiptCustomization, receiptCustomization);
      set({ receiptCustomization });
    },
    applyRemoteKitchenReceiptCustomization: (layout) => {
      const kitchenReceiptCustomization = normalizeKitchenReceiptCustomization(layout);
      storage.setJson(SETTING_KEYS.kitchenReceiptCustomization, kitchenReceiptCustomization);
      set({ kitchenReceiptCustomization });
    },

    setPosId: (id) => {
      const context = signedInContext();
      carryDeviceSettings(context, { ...context, posId: id });
      // This reads the settings of the new name, and brings them in step with the server's.
      authStore.getState().setPosId(id);
    },

    setCatalogLayout: (catalogLayout) => {
      storage.set(PREFERENCE_KEYS.catalogLayout, catalogLayout);
      set({ catalogLayout });
    },
    setShowProductImages: preference("showProductImages"),
    setCustomerDisplayTip: preference("customerDisplayTip"),
    setShowLanguageSwitcher: preference("showLanguageSwitcher"),
    setShowKeyboardButton: preference("showKeyboardButton"),
    setShowTrackingTab: preference("showTrackingTab"),
    setShowAssistantButton: preference("showAssistantButton"),
    setDisplayOption: (option, on) => {
      const displayOptions = { ...get().displayOptions, [option]: on };
      storage.setJson(PREFERENCE_KEYS.displayOptions, displayOptions);
      set({ displayOptions });
    },
    setPaymentMethod: (method, on) => {
      const paymentMethods = withPaymentMethod(get().paymentMethods, method, on);
      if (!paymentMethods) return false;

      storage.setJson(PREFERENCE_KEYS.paymentMethods, paymentMethods);
      set({ paymentMethods });
      return true;
    },
    setCustomerDisplayMode: (customerDisplayMode) => {
      storage.set(PREFERENCE_KEYS.customerDisplayMode, customerDisplayMode);
      set({ customerDisplayMode });
    },
  };
});

const settingsSync = createSettingsSync({
  showStatus: (deviceSettingsSync) => deviceSettingsStore.setState({ deviceSettingsSync }),
  replace: (record, posId) => {
    keepPlainSettings(signedInContext());
    writeLegacyDeviceSettings(record);
    deviceSettingsStore.setState(buildDeviceSettingsState(record, posId));
    if (isShellConfigRead) writeDesktopDeviceConfig(deviceSettingsStore.getState());
  },
});

/** Whether the server still lacks a change of this till's settings. Only tests ask: the queue sends it by itself. */
export const hasPendingDeviceSettingsSave = (): boolean => settingsSync.hasPendingSave();

// The till's windows are one till: what is set in one of them must not print on an old printer from another.
const SHARED_KEYS: ReadonlySet<string | null> = new Set([SCOPES_KEY, ...Object.values(PREFERENCE_KEYS)]);
globalThis.addEventListener?.("storage", ({ key }) => {
  if (!SHARED_KEYS.has(key)) return;
  const { deviceSettingsSync: _status, ...settings } = readState(signedInContext());
  deviceSettingsStore.setState(settings);
});

let lastContext = "";
authStore.subscribe(({ user, posId, token, apiUrl }) => {
  const context = [user?.restaurantId, posId, token, apiUrl].map((part) => part ?? "").join(":");
  if (context === lastContext) return;

  lastContext = context;
  const { hydrateFromContext, pullRemoteForCurrentContext } = deviceSettingsStore.getState();
  hydrateFromContext(user, posId);
  void pullRemoteForCurrentContext();
});

onLogout(() => keepPlainSettings(signedInContext()));
onConnection(() => settingsSync.sendUnsent());
