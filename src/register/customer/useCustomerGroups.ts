import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { customerApiAdapter } from "@/customers/client/customerApiAdapter";
import { listCustomerGroups } from "@/customers/customerService";
import type { CustomerGroup } from "@/customers/records";

/**
 * The restaurant's customer groups: undefined until they could be read. Read again whenever prices may have changed on
 * the server, or the till would ask for another total than the back end.
 */
export function useCustomerGroups(): readonly CustomerGroup[] | undefined {
  const [groups, setGroups] = useState<readonly CustomerGroup[]>();
  const tick = useStore(ConnectionStore, (state) => state.menuRefreshTick);
  useEffect(() => {
    let isGone = false;
    listCustomerGroups(customerApiAdapter)
      .then((loaded) => {
        if (!isGone) setGroups(loaded);
      })
      // The counter can sell without the newest groups: it keeps the ones it has.
      .catch(() => undefined);

    return () => {
      isGone = true;
    };
  }, [tick]);
  return groups;
}
