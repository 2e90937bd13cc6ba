import { createHash, randomBytes, scryptSync, timingSafeEqual } from "node:crypto";

const COST = 16384;

/** Passwords and PINs are kept only as slow salted digests: four digits would fall in a blink otherwise. */
export function digestSecret(secret: string, cost = COST): string {
  const salt = randomBytes(16);
  return `scrypt$${cost}$${salt.toString("base64url")}$${scryptSync(secret, salt, 32, { N: cost }).toString("base64url")}`;
}

export function secretMatches(secret: string, digest: string | null | undefined): boolean {
  const [scheme, cost, salt, expected] = (digest ?? "").split("$");
  if (scheme !== "scrypt" || !cost || !salt || !expected) return false;
  const wanted = Buffer.from(expected, "base64url");
  return timingSafeEqual(wanted, scryptSync(secret, Buffer.from(salt, "base64url"), wanted.length, { N: Number(cost) }));
}

export const newToken = (): string => randomBytes(32).toString("base64url");

/** Tokens have enough chance in them for a fast digest; the file alone must not open a session. */
export const digestToken = (token: string): string => createHash("sha256").update(token).digest("base64url");
