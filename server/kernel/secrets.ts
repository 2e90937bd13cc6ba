import { createHash, randomBytes, scrypt, scryptSync, timingSafeEqual } from "node:crypto";

const COST = 16384;
const LENGTH = 32;

const written = (cost: number, salt: Buffer, key: Buffer) =>
  `scrypt$${cost}$${salt.toString("base64url")}$${key.toString("base64url")}`;

interface Digest {
  cost: number;
  salt: Buffer;
  key: Buffer;
}

function readDigest(digest: string | null | undefined): Digest | undefined {
  const [scheme, cost, salt, key] = (digest ?? "").split("$");

  return scheme === "scrypt" && cost && salt && key
    ? { cost: Number(cost), salt: Buffer.from(salt, "base64url"), key: Buffer.from(key, "base64url") }
    : undefined;
}

const derive = (secret: string, salt: Buffer, cost: number): Promise<Buffer> =>
  new Promise((resolve, reject) =>
    scrypt(secret, salt, LENGTH, { N: cost }, (error, key) => (error ? reject(error) : resolve(key))),
  );

/**
 * Passwords and PINs are kept only as slow salted digests: four digits would fall in a blink otherwise. What is slow
 * is done beside the main thread, on which every till waits for its answers.
 */
export async function digestInBackground(secret: string): Promise<string> {
  const salt = randomBytes(16);
  return written(COST, salt, await derive(secret, salt, COST));
}

export async function matchesInBackground(secret: string, digest: string | null | undefined): Promise<boolean> {
  const known = readDigest(digest);
  return known !== undefined && timingSafeEqual(known.key, await derive(secret, known.salt, known.cost));
}

/** The same while nobody waits for an answer: when a restaurant is made, and in tests. */
export function digestSecret(secret: string, cost = COST): string {
  const salt = randomBytes(16);
  return written(cost, salt, scryptSync(secret, salt, LENGTH, { N: cost }));
}

export function secretMatches(secret: string, digest: string | null | undefined): boolean {
  const known = readDigest(digest);
  return known !== undefined && timingSafeEqual(known.key, scryptSync(secret, known.salt, LENGTH, { N: known.cost }));
}

export const newToken = (): string => randomBytes(32).toString("base64url");

/** Tokens have enough chance in them for a fast digest; the file alone must not open a session. */
export const digestToken = (token: string): string => createHash("sha256").update(token).digest("base64url");
