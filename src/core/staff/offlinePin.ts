import { scryptAsync } from "@noble/hashes/scrypt.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { codeTries } from "@/core/access/codeTries";
import { asRecord, isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { User } from "@/core/session/user";

/**
 * What lets the signed-in member go on when the server cannot be asked: a digest of the PIN last used on this
 * device, one for each restaurant. Without it, pulling the network cable would open the till.
 */
const KEY = "caisse_staff_pin_checks";

/** A third of a second on a slow tablet, in slices that leave the screen alive. */
const COST = 2 ** 14;

const tries = codeTries({ count: "caisse_staff_pin_failed_attempts", lockedUntil: "caisse_staff_pin_lock_until" });

export interface PinDigest {
  salt: string;
  digest: string;
  cost: number;
}

type PinCheck = PinDigest & { userId: string };

const digest = async (pin: string, salt: string, cost: number) => bytesToHex(await scryptAsync(pin, salt, { N: cost, r: 8, p: 1, dkLen: 32 }));

function checkOf(restaurantId: string): PinCheck | undefined {
  const check = asRecord(storage.getJson(KEY))[restaurantId];
  return isRecord(check) ? (check as unknown as PinCheck) : undefined;
}

/** Work that gives way to everything else the page has to do. All its later slices inherit that. */
function inBackground<T>(work: () => Promise<T>): Promise<T> {
  const { scheduler } = globalThis as { scheduler?: { postTask?: (task: () => Promise<T>, options: { priority: "background" }) => Promise<T> } };
  return scheduler?.postTask ? scheduler.postTask(work, { priority: "background" }) : work();
}

/** Made while the server checks the same PIN; neither the question nor the screen that follows waits for it. */
export async function digestPin(pin: string): Promise<PinDigest> {
  const salt = bytesToHex(globalThis.crypto.getRandomValues(new Uint8Array(16)));
  return { salt, digest: await inBackground(() => digest(pin, salt, COST)), cost: COST };
}

/** Restaurants for which a PIN was used since the start: a digest still being made must not leave the till open. */
const usedNow = new Set<string>();

/** To be called only for a PIN that the server has just accepted. */
export async function keepPinCheck({ id, restaurantId }: User, digesting: Promise<PinDigest>): Promise<void> {
  usedNow.add(restaurantId);
  const made = await digesting;
  storage.setJson(KEY, { ...asRecord(storage.getJson(KEY)), [restaurantId]: { ...made, userId: id } });
  tries.reset();
}

/** False only where no PIN was ever used for the restaurant on this device. */
export const wasPinUsed = (restaurantId: string | undefined): boolean => restaurantId !== undefined && (usedNow.has(restaurantId) || checkOf(restaurantId) !== undefined);

/** The member signed in last with a PIN here, so it can be checked without the server. */
export const canCheckPinOffline = (user: User | null): boolean => user !== null && checkOf(user.restaurantId)?.userId === user.id;

export async function checkPinOffline(user: User, pin: string): Promise<"right" | "wrong" | "lockedOut"> {
  const check = checkOf(user.restaurantId);
  if (check?.userId !== user.id) return "wrong";
  if (tries.isLockedOut()) return "lockedOut";
  if ((await digest(pin, check.salt, check.cost)) === check.digest) {
    tries.reset();
    return "right";
  }
  tries.wrong();
  return "wrong";
}
