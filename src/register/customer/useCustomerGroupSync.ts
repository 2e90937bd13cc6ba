import { useEffect } from "react";
import { useStore } from "zustand";
import type { CustomerGroup } from "@/customers/records";
import { CartStore } from "../cart/CartStore";

/** Keeps the cart in the group of its customer. A group chosen by hand stays only while the customer has none. */
export function useCustomerGroupSync(groups: readonly CustomerGroup[]): void {
  const wantedId = useStore(CartStore, (state) => state.customer?.customerGroupId ?? null);
  const current = useStore(CartStore, (state) => state.customerGroup);
  useEffect(() => {
    const { setCustomerGroup } = CartStore.getState();
    const wanted = groups.find((group) => group.id === wantedId && group.active);
    if (wanted && current?.id !== wanted.id) setCustomerGroup({ ...wanted, source: "customer" });
    else if (current?.source === "customer" && current.id !== wantedId) setCustomerGroup(null);
  }, [groups, wantedId, current]);
}
