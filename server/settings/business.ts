import { type BusinessFeatures, normalizeFeatures } from "@/core/business/features";
import type { Call } from "../kernel/api";
import type { Store } from "../kernel/store";

/** What the restaurant is: its features, money, taxes, hours and business day. */
export interface BusinessSettings {
  businessType: string;
  label: string;
  features: BusinessFeatures;
  currency: string;
  taxIdLabel: string;
  /** Two capital letters, or null where the currency decides. */
  taxCountry: string | null;
  timeZone: string;
  /** Minute after midnight at which the business day starts. */
  dayStartMinutes: number;
  openingHours: Record<string, { open: string; close: string; closed: boolean }> | null;
}

const NAME = "business";

const DEFAULTS: Omit<BusinessSettings, "features"> = {
  businessType: "RESTAURANT",
  label: "Restaurant",
  currency: "EUR",
  taxIdLabel: "TVA",
  taxCountry: "FR",
  timeZone: "Europe/Paris",
  dayStartMinutes: 0,
  openingHours: null,
};

export function businessSettings(store: Store, restaurantId: string): BusinessSettings {
  const stored = store.setting<Partial<BusinessSettings>>(restaurantId, NAME, {});
  return { ...DEFAULTS, ...stored, features: normalizeFeatures(stored.features) };
}

/** Changes the given settings and keeps the others; features likewise, flag by flag. */
export function saveBusinessSettings(
  store: Store,
  restaurantId: string,
  changes: Partial<Omit<BusinessSettings, "features">> & { features?: Partial<BusinessFeatures> },
): BusinessSettings {
  const current = businessSettings(store, restaurantId);

  return store.saveSetting(restaurantId, NAME, {
    ...current,
    ...changes,
    features: normalizeFeatures({ ...current.features, ...changes.features }),
  });
}

/**
 * Tells every till how the restaurant now counts its days and its money. The features are left out: a till may have
 * made its own choice of some.
 */
export function tellConfig(emit: Call["emit"], { features: _features, ...config }: BusinessSettings): void {
  emit("config:updated", { config });
}
