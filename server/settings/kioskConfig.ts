import type { Store } from "../kernel/store";

/** How the restaurant's kiosks look, and what they show while nobody orders. The customer's screen shows the same. */
export interface KioskConfig {
  primaryColor: string | null;
  secondaryColor: string | null;
  font: string | null;
  /** Instead of the pictures. */
  attractVideo: string | null;
  attractScreens: string[];
  /** Seconds; 0 never returns to the welcome. */
  idleTimeout: number;
  attractTitle: string | null;
  attractSubtitle: string | null;
  attractButtonText: string | null;
  attractContentPosition: "top" | "center" | "bottom";
  kioskProductColumns: number;
  kioskOptionColumns: number;
  kioskOptionImageFit: "contain" | "cover";
  buttonRadius: "square" | "rounded" | "pill";
}

const NAME = "kiosk-config";

const DEFAULTS: KioskConfig = {
  primaryColor: null,
  secondaryColor: null,
  font: null,
  attractVideo: null,
  attractScreens: [],
  idleTimeout: 30,
  attractTitle: null,
  attractSubtitle: null,
  attractButtonText: null,
  attractContentPosition: "bottom",
  kioskProductColumns: 0,
  kioskOptionColumns: 5,
  kioskOptionImageFit: "contain",
  buttonRadius: "rounded",
};

export const kioskConfig = (store: Store, restaurantId: string): KioskConfig => ({
  ...DEFAULTS,
  ...store.setting<Partial<KioskConfig>>(restaurantId, NAME, {}),
});

/** Changes the given fields and keeps the others. */
export const saveKioskConfig = (store: Store, restaurantId: string, changes: Partial<KioskConfig>): KioskConfig =>
  store.saveSetting(restaurantId, NAME, { ...kioskConfig(store, restaurantId), ...changes });
