import { z } from "zod";
import { isOwnerRole, PERMISSION_KEYS, type PermissionKey } from "@/core/permissions/catalogue";
import { ApiError } from "../kernel/errors";
import { digestToken } from "../kernel/secrets";
import type { Account, Sessions } from "../kernel/sessions";

export const pin = z.string().regex(/^[0-9]{4}$/, "Le code PIN fait 4 chiffres.");

/** The account as the till keeps it for its session. */
export const userAnswer = (account: Account, restaurantId: string) => ({
  id: account.id,
  email: account.email,
  name: account.name,
  role: account.role,
  restaurantId,
});

/** Everything a member may do; the owner has no list and gets them all. */
export const effectivePermissions = (
  sessions: Sessions,
  restaurantId: string,
  account: Account,
): readonly PermissionKey[] =>
  isOwnerRole(account.role) ? PERMISSION_KEYS : sessions.permissions(restaurantId, account);

/** Another one with each new PIN, so that a till forgets the PIN before. It says nothing of the PIN itself. */
export const pinMark = ({ pinDigest }: Account): string | undefined => pinDigest && digestToken(pinDigest).slice(0, 16);

/**
 * A member may be kept to some tills. An empty list means every till. Nobody could lift that from the only owner, who
 * may have been kept to a till that is broken by now.
 */
export const isAllowedDevice = ({ role, allowedDeviceIds: allowed }: Account, deviceId: string | undefined): boolean =>
  isOwnerRole(role) || !Array.isArray(allowed) || allowed.length === 0 || allowed.includes(deviceId);

export function requireAllowedDevice(account: Account, deviceId: string | undefined): void {
  if (isAllowedDevice(account, deviceId)) return;
  throw new ApiError(403, "DEVICE_NOT_ALLOWED", "Ce membre ne peut pas se connecter sur cette caisse.");
}
