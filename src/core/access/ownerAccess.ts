import { keptKey, storage } from "@/core/lib/storage";

/**
 * The owner's code in front of the back-office areas of this till. It is set and checked on the device (`ownerPin.ts`),
 * so that it works without a server; each restaurant keeps its own (the keys travel with the restaurant).
 */
const ENABLED = keptKey("caisse_owner_access_enabled");
export const PIN_HASH = keptKey("caisse_owner_access_pin_hash");
export const PIN_SALT = keptKey("caisse_owner_access_pin_salt");
const UNLOCK_UNTIL = keptKey("caisse_owner_access_unlock_until");

export const closeOwnerAccess = (): void => storage.remove(UNLOCK_UNTIL);

export interface OwnerAccessState {
  enabled: boolean;
  hasPin: boolean;
}

export function getOwnerAccessState(): OwnerAccessState {
  const hasPin = Boolean(storage.get(PIN_HASH) && storage.get(PIN_SALT));
  return { enabled: hasPin && storage.get(ENABLED) === "true", hasPin };
}

export function isOwnerAccessUnlocked(): boolean {
  if (Number(storage.get(UNLOCK_UNTIL)) > Date.now()) return true;
  closeOwnerAccess();
  return false;
}

export const isOwnerAccessLocked = (): boolean => getOwnerAccessState().enabled && !isOwnerAccessUnlocked();

export function unlockOwnerAccess(minutes = 15): void {
  storage.set(UNLOCK_UNTIL, String(Date.now() + minutes * 60_000));
}

export function setOwnerAccessEnabled(on: boolean): void {
  storage.set(ENABLED, String(on));
  if (!on) closeOwnerAccess();
}

/** Off, with the code kept: switching back on needs no new one. */
export const disableOwnerAccess = (): void => setOwnerAccessEnabled(false);
