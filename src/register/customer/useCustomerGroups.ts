import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { customerApiAdapter } from "@/customers/client/customerApiAdapter";
import { listCustomerGroups } from "@/customers/customerService";
import type { CustomerGroup } from "@/customers/records";

const NONE: readonly CustomerGroup[] = [];

/** The restaurant's customer groups, loaded once while the screen is shown: at its start, or when the server is back. */
export function useCustomerGroups(): readonly CustomerGroup[] {
  const [groups, setGroups] = useState<readonly CustomerGroup[]>();
  const isWanted = useStore(ConnectionStore, (state) => state.isServerReachable) && groups === undefined;
  useEffect(() => {
    if (!isWanted) return;
    let isGone = false;
    listCustomerGroups(customerApiAdapter)
      .then((loaded) => {
        if (!isGone) setGroups(loaded);
      })
      // Groups are a convenience of the counter: selling goes on without them.
      .catch(() => undefined);
    return () => {
      isGone = true;
    };
  }, [isWanted]);
  return groups ?? NONE;
}
