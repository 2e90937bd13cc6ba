import { useMemo } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { BusinessFeatures } from "@/core/business/features";
import { hasOpenTables } from "@/tables/store/openTables";
import { tableStore } from "@/tables/store/tableStore";

const offered = (features: BusinessFeatures, hasGuests: boolean): BusinessFeatures => (hasGuests && !features.tables ? { ...features, tables: true } : features);

/** What the restaurant has. Tables that were switched off with guests at them stay until those have paid. */
export function useOfferedFeatures(): BusinessFeatures {
  const features = useStore(businessStore, (state) => state.features);
  const hasGuests = useStore(tableStore, hasOpenTables);
  return useMemo(() => offered(features, hasGuests), [features, hasGuests]);
}

/** The same for code outside the screens. */
export const getOfferedFeatures = (): BusinessFeatures => offered(businessStore.getState().features, hasOpenTables(tableStore.getState()));
