import { defaultVatRateAmong } from "@/pricing/vatCountries";
import type { Store } from "../kernel/store";

const MENU_SETTINGS = "menu";
const DEFAULTS = { vatRates: [5.5, 10, 20], defaultVatRate: 10, country: "FR", autoRestock: "OFF" as "OFF" | "DAILY" };

export type MenuSettings = typeof DEFAULTS;

export const menuSettings = (store: Store, restaurantId: string): MenuSettings =>
  store.setting(restaurantId, MENU_SETTINGS, DEFAULTS);

export function saveMenuSettings(store: Store, restaurantId: string, changes: Partial<MenuSettings>): MenuSettings {
  const settings = { ...menuSettings(store, restaurantId), ...changes };

  return store.saveSetting(restaurantId, MENU_SETTINGS, {
    ...settings,
    defaultVatRate: defaultVatRateAmong(settings.vatRates, settings.defaultVatRate),
  });
}
