import { useMemo } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { BusinessFeatures } from "@/core/business/features";
import { hasOpenTables } from "@/tables/store/openTables";
import { tableStore } from "@/tables/store/tableStore";

/** What the restaurant has. Tables that were switched off with guests at them stay until those have paid. */
export function useOfferedFeatures(): BusinessFeatures {
  const features = useStore(businessStore, (state) => state.features);
  const hasGuests = useStore(tableStore, hasOpenTables);

  return useMemo(
    () => (hasGuests && !features.tables ? { ...features, tables: true } : features),
    [features, hasGuests],
  );
}
