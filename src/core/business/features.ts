import { isRecord } from "@/core/lib/json";

export type ServiceType = "dine_in" | "takeaway" | "counter" | "delivery";

/** Which parts of the till exist for a restaurant. */
export interface BusinessFeatures {
  tables: boolean;
  queue: boolean;
  delivery: boolean;
  kds: boolean;
  kiosk: boolean;
  customerDisplay: boolean;
  loyalty: boolean;
  combos: boolean;
  splitBill: boolean;
  upsell: boolean;
  reservations: boolean;
  autoPreparation: boolean;
  serviceTypes: readonly ServiceType[];
  sharedFloorPlan: boolean;
}

export const DEFAULT_BUSINESS_FEATURES: Readonly<BusinessFeatures> = {
  tables: true,
  queue: false,
  delivery: true,
  kds: true,
  kiosk: false,
  customerDisplay: false,
  loyalty: true,
  combos: true,
  splitBill: true,
  upsell: true,
  reservations: true,
  autoPreparation: false,
  serviceTypes: ["dine_in", "takeaway", "delivery"],
  sharedFloorPlan: false,
};

/** The given flags over the defaults. Flags this till does not know pass through: another till may. */
export function normalizeFeatures(value: unknown): BusinessFeatures {
  const given: Partial<BusinessFeatures> = isRecord(value) ? value : {};

  return {
    ...DEFAULT_BUSINESS_FEATURES,
    ...given,
    serviceTypes: given.serviceTypes ?? DEFAULT_BUSINESS_FEATURES.serviceTypes,
    autoPreparation: given.autoPreparation ?? DEFAULT_BUSINESS_FEATURES.autoPreparation,
  };
}
