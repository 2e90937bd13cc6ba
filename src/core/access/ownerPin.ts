import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { keptKey, storage } from "@/core/lib/storage";
import { codeTries } from "./codeTries";
import { closeOwnerAccess, PIN_HASH, PIN_SALT, setOwnerAccessEnabled } from "./ownerAccess";

const tries = codeTries({
  count: keptKey("caisse_owner_access_failed_attempts"),
  lockedUntil: keptKey("caisse_owner_access_lock_until"),
});

const isCode = (code: string) => /^[0-9]{4}$/.test(code);
const digest = (salt: string, code: string) => bytesToHex(sha256(utf8ToBytes(`${salt}:${code}`)));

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

/** Stores a new code and switches the protection on; whatever was open closes. */
export async function setOwnerPin(code: string): Promise<void> {
  if (!isCode(code)) throw new Error("OWNER_PIN_MUST_BE_4_DIGITS");

  const salt = bytesToHex(globalThis.crypto.getRandomValues(new Uint8Array(16)));
  storage.set(PIN_SALT, salt);
  storage.set(PIN_HASH, digest(salt, code));
  setOwnerAccessEnabled(true);
  tries.reset();
  closeOwnerAccess();
}
