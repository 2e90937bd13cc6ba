import { hkdf } from "@noble/hashes/hkdf.js";
import { scryptAsync } from "@noble/hashes/scrypt.js";
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import { codeTries } from "@/core/access/codeTries";
import { asRecord, isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { onLogout } from "@/core/session/restaurantSession";
import type { User } from "@/core/session/user";

/**
 * What lets the team go on when the server cannot be asked: for each member who has used a PIN on this device, a
 * digest of it, and the member's session, which only that PIN unseals. Without it, pulling the network cable would open
 * the till, or a cashier would go on with the rights of whoever was there before.
 */
const KEY = keptKey("caisse_staff_pin_checks");

/** A third of a second on a slow tablet, in slices that leave the screen alive. */
const COST = 2 ** 14;
const HALF = 32;

const tries = codeTries({
  count: keptKey("caisse_staff_pin_failed_attempts"),
  lockedUntil: keptKey("caisse_staff_pin_lock_until"),
});

interface PinCheck {
  salt: string;
  digest: string;
  cost: number;
  user: User;
  /** The server's mark of this PIN. */
  mark?: string | undefined;
  /** The member's token, until a logout. */
  sealed?: string;
}

/** Derived from a PIN: one half is stored to recognise the PIN, the other half encrypts the session. */
export interface PinDigest {
  salt: string;
  cost: number;
  known: string;
  key: Uint8Array;
}

async function derive(pin: string, salt: string, cost: number): Promise<PinDigest> {
  const bytes = await scryptAsync(pin, salt, { N: cost, r: 8, p: 1, dkLen: 2 * HALF });
  return { salt, cost, known: bytesToHex(bytes.subarray(0, HALF)), key: bytes.subarray(HALF) };
}

/**
 * The same PIN and salt give the same key, which decrypts. Each encryption gets a new salt, so that no key is used
 * twice.
 */
function seal(key: Uint8Array, bytes: Uint8Array): Uint8Array {
  const pad = hkdf(sha256, key, undefined, undefined, bytes.length);
  return bytes.map((byte, index) => byte ^ (pad[index] ?? 0));
}

const isCheck = (value: unknown): value is PinCheck =>
  isRecord(value) && typeof value.digest === "string" && isRecord(value.user);

/** By member. */
function checksOf(restaurantId: string): Record<string, PinCheck> {
  const stored = asRecord(asRecord(storage.getJson(KEY))[restaurantId]);
  return Object.fromEntries(Object.entries(stored).flatMap(([id, check]) => (isCheck(check) ? [[id, check]] : [])));
}

const keepChecks = (restaurantId: string, checks: Record<string, PinCheck>) =>
  storage.setJson(KEY, { ...asRecord(storage.getJson(KEY)), [restaurantId]: checks });

/** Work that gives way to everything else the page has to do. All its later slices inherit that. */
function inBackground<T>(work: () => Promise<T>): Promise<T> {
  const { scheduler } = globalThis as {
    scheduler?: { postTask?: (task: () => Promise<T>, options: { priority: "background" }) => Promise<T> };
  };

  return scheduler?.postTask ? scheduler.postTask(work, { priority: "background" }) : work();
}

/** Computed while the server checks the same PIN. Nothing waits for it. */
export const digestPin = (pin: string): Promise<PinDigest> =>
  inBackground(() => derive(pin, bytesToHex(globalThis.crypto.getRandomValues(new Uint8Array(16))), COST));

/** Restaurants for which a PIN was used since the start: a digest still being made must not leave the till open. */
const usedNow = new Set<string>();

/** To be called only for a PIN that the server has just accepted, with the session that it gave. */
export async function keepPinCheck(
  { user, token, pinMark: mark }: { user: User; token: string; pinMark: string | undefined },
  digesting: Promise<PinDigest>,
): Promise<void> {
  const { id, restaurantId } = user;
  usedNow.add(restaurantId);
  const { salt, cost, known, key } = await digesting;
  const sealed = bytesToHex(seal(key, new TextEncoder().encode(token)));
  keepChecks(restaurantId, { ...checksOf(restaurantId), [id]: { salt, cost, digest: known, user, mark, sealed } });
  tries.reset();
}

/**
 * Who has left the team, or has no PIN any more, opens nothing; nor does a PIN that was changed since. `marks`: of the
 * present PINs, by member.
 */
export function keepPinChecksOf(
  restaurantId: string | undefined,
  marks: ReadonlyMap<string, string | undefined>,
): void {
  if (!restaurantId) return;
  const checks = Object.entries(checksOf(restaurantId));
  const kept = checks.filter(([id, { mark }]) => marks.has(id) && (!mark || mark === marks.get(id)));
  if (kept.length < checks.length) keepChecks(restaurantId, Object.fromEntries(kept));
}

/**
 * The server has refused this PIN. If it is the one that is known here, it was changed since: it would open the till
 * again as soon as the server cannot be asked.
 */
export async function forgetRefusedPin(restaurantId: string, memberId: string, pin: string): Promise<void> {
  const check = checksOf(restaurantId)[memberId];
  if (!check) return;

  const { known } = await inBackground(() => derive(pin, check.salt, check.cost));
  // As it is by now: the member may have typed the new PIN meanwhile.
  const { [memberId]: latest, ...others } = checksOf(restaurantId);
  if (latest?.digest === known) keepChecks(restaurantId, others);
}

/** False only where no PIN was ever used for the restaurant on this device. */
export const wasPinUsed = (restaurantId: string | undefined): boolean =>
  restaurantId !== undefined &&
  (usedNow.has(restaurantId) || asRecord(storage.getJson(KEY))[restaurantId] !== undefined);

/** Who can open the till without the server: whoever is signed in, and everybody with a session of their own. */
export const membersWithPinHere = (signedIn: User | null): User[] =>
  signedIn === null
    ? []
    : Object.values(checksOf(signedIn.restaurantId)).flatMap(({ user, sealed }) =>
        sealed || user.id === signedIn.id ? [user] : [],
      );

export type OfflinePin = "wrong" | "lockedOut" | { user: User; token?: string };

/** The member with this PIN, and the session to go on with unless it is the one in force. */
export async function checkPinOffline(signedIn: User, memberId: string, pin: string): Promise<OfflinePin> {
  const check = checksOf(signedIn.restaurantId)[memberId];
  if (!check) return "wrong";
  if (tries.isLockedOut()) return "lockedOut";

  const { known, key } = await derive(pin, check.salt, check.cost);

  if (known !== check.digest) {
    tries.wrong();
    return "wrong";
  }

  tries.reset();
  if (memberId === signedIn.id) return { user: signedIn };

  return check.sealed
    ? { user: check.user, token: new TextDecoder().decode(seal(key, hexToBytes(check.sealed))) }
    : "wrong";
}

// Whoever signs the device out leaves no session on it.
onLogout(() => {
  const all = asRecord(storage.getJson(KEY));

  for (const restaurantId of Object.keys(all)) {
    keepChecks(
      restaurantId,
      Object.fromEntries(
        Object.entries(checksOf(restaurantId)).map(([id, { sealed: _sealed, ...check }]) => [id, check]),
      ),
    );
  }
});
