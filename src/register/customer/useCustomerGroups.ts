import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { asRecords } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { customerApiAdapter } from "@/customers/client/customerApiAdapter";
import { listCustomerGroups } from "@/customers/customerService";
import type { CustomerGroup } from "@/customers/records";

/** A register that is opened without its server offers the groups that it knew. */
const CACHE_KEY = "caisse_customer_groups_cache";

function readKnown(): readonly CustomerGroup[] | undefined {
  const known = storage.getJson(CACHE_KEY);
  return Array.isArray(known) ? (asRecords(known) as unknown as CustomerGroup[]) : undefined;
}

/**
 * The restaurant's customer groups: undefined until they could be read once. Read again whenever prices may have
 * changed on the server, or the till would ask for another total than the back end.
 */
export function useCustomerGroups(): readonly CustomerGroup[] | undefined {
  const [groups, setGroups] = useState(readKnown);
  const tick = useStore(ConnectionStore, (state) => state.menuRefreshTick);
  useEffect(() => {
    let isGone = false;
    listCustomerGroups(customerApiAdapter)
      .then((loaded) => {
        if (isGone) return;
        setGroups(loaded);
        storage.setJson(CACHE_KEY, loaded);
      })
      // The counter can sell without the newest groups: it keeps the ones it has.
      .catch(() => undefined);

    return () => {
      isGone = true;
    };
  }, [tick]);
  return groups;
}
