import { isOwnerRole, type PermissionKey } from "@/core/permissions/catalogue";
import type { Permissions } from "@/core/permissions/usePermissions";

/**
 * Whether the signed-in member may switch a right on for others: an owner every one, anybody else those that they
 * hold, and none for themselves. The server holds the same rule.
 */
export const mayGive = ({ role, can }: Permissions, key: PermissionKey, isForOneself: boolean): boolean =>
  isOwnerRole(role) || (can(key) && !isForOneself);
