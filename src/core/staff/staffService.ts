import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { asList, asRecord, asText } from "@/core/lib/json";
import type { UserRole } from "@/core/permissions/catalogue";
import { getDeviceId } from "@/core/session/device";
import { parseUser, type User } from "@/core/session/user";
import { tr } from "@/i18n";

export interface StaffMember {
  id: string;
  name: string;
  role: UserRole;
  /** The member has a PIN. */
  pinSet: boolean;
  /** Another one with each new PIN. */
  pinMark?: string;
  /** False for a member who is kept to other tills. */
  isAllowedHere?: boolean;
  /** The member may approve somebody else's new PIN. */
  canResetPins: boolean;
}

/** What people call a role; a role without a name is shown as its code. */
export const STAFF_ROLE_LABELS: Readonly<Record<string, string>> = {
  get ADMIN() {
    return tr("Patron");
  },
  get MANAGER() {
    return tr("Manager");
  },
  get CASHIER() {
    return tr("Caissier");
  },
};

export const staffRoleLabel = (role: string): string => STAFF_ROLE_LABELS[role] ?? role;

export async function fetchStaff(): Promise<StaffMember[]> {
  const { data } = await getClient().get("/api/auth/staff");
  return asList(asRecord(asRecord(data).data).staff) as StaffMember[];
}

export async function pinLogin(
  userId: string,
  pin: string,
): Promise<{ token: string; user: User; pinMark: string | undefined }> {
  const { data } = await getClient().post("/api/auth/pin-login", {
    userId,
    pin,
    clientApp: "caisse-app",
    deviceId: getDeviceId(),
  });
  const { token, user, pinMark } = asRecord(data);
  if (!asText(token)) throw new Error("PIN sign-in: the answer holds no token");
  return { token: String(token), user: parseUser(user), pinMark: asText(pinMark) };
}

/** A new PIN, approved by another member with their own. */
export async function resetStaffPin(
  userId: string,
  approverId: string,
  approverPin: string,
  newPin: string,
): Promise<void> {
  await getClient().post("/api/auth/pin-reset", { userId, approverId, approverPin, newPin });
}

/** A new PIN for whoever knows the account's password. */
export async function setStaffPinWithPassword(userId: string, password: string, newPin: string): Promise<void> {
  await getClient().post("/api/auth/pin-self", { userId, password, newPin });
}

/** The server's own words, else the fallback. */
export function staffApiErrorText(error: unknown, fallback: string): string {
  const { body } = failedAnswer(error);
  return asText(body.message) || asText(body.error) || fallback;
}
