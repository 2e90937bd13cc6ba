import { useEffect } from "react";
import { useStore } from "zustand";
import type { CustomerGroup } from "@/customers/records";
import { CartStore } from "../cart/CartStore";
import { chosen } from "../cart/soldCart";

/**
 * Keeps the cart in the group of its customer, and that group as it is now. A group chosen by hand stays only while the
 * customer has none. An order that is changed keeps the discount that it was taken with.
 */
export function useCustomerGroupSync(groups: readonly CustomerGroup[] | undefined): void {
  const wantedId = useStore(CartStore, (state) => state.customer?.customerGroupId ?? null);
  const current = useStore(CartStore, (state) => state.customerGroup);
  const isEditing = useStore(CartStore, (state) => state.editedOrder !== null);
  useEffect(() => {
    const { setCustomerGroup } = CartStore.getState();
    const find = (id: string | null) => groups?.find((group) => group.id === id && group.active);
    const wanted = find(wantedId);
    if (wanted && current?.id !== wanted.id) return setCustomerGroup(chosen({ ...wanted, source: "customer" }));
    if (current?.source === "customer" && current.id !== wantedId) return setCustomerGroup(null);
    if (!groups || !current || isEditing) return undefined;

    const group = find(current.id);
    const now = group ? { ...group, source: current.source } : null;
    if (JSON.stringify(now) !== JSON.stringify(current)) setCustomerGroup(now);
    return undefined;
  }, [groups, wantedId, current, isEditing]);
}
