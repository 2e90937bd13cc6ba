import { useMemo } from "react";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { isManagerRole, isOwnerRole, type PermissionKey, roleHasPermission, type UserRole } from "./catalogue";
import { permissionsStore } from "./permissionsStore";

export interface Permissions {
  can: (key: PermissionKey) => boolean;
  isManager: boolean;
  isCashier: boolean;
  role: UserRole | undefined;
}

const describe = (role: UserRole | undefined, mine: readonly PermissionKey[] | null): Permissions => ({
  can: (key) => isOwnerRole(role) || (mine ? mine.includes(key) : roleHasPermission(role, key)),
  isManager: isManagerRole(role),
  isCashier: role === "CASHIER",
  role,
});

/** What the signed-in member may do, for code outside the screens. */
export const getPermissions = (): Permissions =>
  describe(authStore.getState().user?.role, permissionsStore.getState().mine);

/** What the signed-in member may do. */
export function usePermissions(): Permissions {
  const role = useStore(authStore, (state) => state.user?.role);
  const mine = useStore(permissionsStore, (state) => state.mine);
  return useMemo(() => describe(role, mine), [role, mine]);
}
