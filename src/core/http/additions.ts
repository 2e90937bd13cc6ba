import { asRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { authStore, hasSession } from "@/core/session/authStore";
import { absoluteApiUrl } from "@/core/session/serverUrl";

/** By the address of each server that the till has spoken to. */
const KEY = keptKey("caisse_server_additions");

/** For a device that has no room left to write it down. */
const heardHere = new Map<string, boolean>();

function heard(apiUrl: string): boolean | undefined {
  const address = absoluteApiUrl(apiUrl);
  const said = heardHere.get(address) ?? asRecord(storage.getJson(KEY))[address];
  return typeof said === "boolean" ? said : undefined;
}

/**
 * Takes the fact from a server's answer to a sign-in or to the question of its health. One that does not say so is
 * plain.
 */
export function noteAdditions(apiUrl: string, answer: unknown): void {
  const address = absoluteApiUrl(apiUrl);
  const knows = asRecord(answer).additions === true;
  heardHere.set(address, knows);
  const kept = asRecord(storage.getJson(KEY));
  if (kept[address] !== knows) storage.setJson(KEY, { ...kept, [address]: knows });
}

/** A session that did not begin with a sign-in on this device, and whose server has not answered since. */
export const isServerUnheard = (session = authStore.getState()): boolean =>
  hasSession(session) && heard(session.apiUrl) === undefined;

/**
 * Whether the till's server knows what our own back end adds to a restaurant's server: see `docs/servers.md`.
 * While the server is unheard the till gives up nothing that waits. No call
 * leaves before it is heard, so after a call this is sure; what resumes work of an earlier page awaits `askAdditions`.
 */
export const knowsAdditions = (session = authStore.getState()): boolean =>
  heard(session.apiUrl) ?? isServerUnheard(session);
