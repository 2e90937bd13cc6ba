import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { keptKey, storage } from "@/core/lib/storage";
import { codeTries } from "./codeTries";

/**
 * The owner's code in front of the back-office areas of this till. It is set and checked on the device, so
 * that it works without a server; each restaurant keeps its own (the keys travel with the restaurant).
 */
const ENABLED = keptKey("caisse_owner_access_enabled");
const PIN_HASH = keptKey("caisse_owner_access_pin_hash");
const PIN_SALT = keptKey("caisse_owner_access_pin_salt");
const UNLOCK_UNTIL = keptKey("caisse_owner_access_unlock_until");

const tries = codeTries({
  count: keptKey("caisse_owner_access_failed_attempts"),
  lockedUntil: keptKey("caisse_owner_access_lock_until"),
});

const isCode = (code: string) => /^[0-9]{4}$/.test(code);
const digest = (salt: string, code: string) => bytesToHex(sha256(utf8ToBytes(`${salt}:${code}`)));
const closeWindow = () => storage.remove(UNLOCK_UNTIL);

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
  closeWindow();
  return false;
}

export const isOwnerAccessLocked = (): boolean => getOwnerAccessState().enabled && !isOwnerAccessUnlocked();

/** Tests the code without opening anything. Malformed codes, and codes typed during a lockout, are not counted. */
export async function verifyOwnerPin(code: string): Promise<boolean> {
  if (!isCode(code) || tries.isLockedOut()) return false;
  const salt = storage.get(PIN_SALT);
  const expected = storage.get(PIN_HASH);
  if (!salt || !expected) return false;

  if (digest(salt, code) === expected) {
    tries.reset();
    return true;
  }

  tries.wrong();
  return false;
}

export function unlockOwnerAccess(minutes = 15): void {
  storage.set(UNLOCK_UNTIL, String(Date.now() + minutes * 60_000));
}

/** Stores a new code and switches the protection on; whatever was open closes. */
export async function setOwnerPin(code: string): Promise<void> {
  if (!isCode(code)) throw new Error("OWNER_PIN_MUST_BE_4_DIGITS");
  const salt = bytesToHex(globalThis.crypto.getRandomValues(new Uint8Array(16)));
  storage.set(PIN_SALT, salt);
  storage.set(PIN_HASH, digest(salt, code));
  storage.set(ENABLED, "true");
  tries.reset();
  closeWindow();
}

export function setOwnerAccessEnabled(on: boolean): void {
  storage.set(ENABLED, String(on));
  if (!on) closeWindow();
}

/** Off, with the code kept: switching back on needs no new one. */
export const disableOwnerAccess = (): void => setOwnerAccessEnabled(false);
