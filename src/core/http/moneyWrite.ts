import { uuid } from "@/core/lib/ids";
import { asRecord } from "@/core/lib/json";
import { getClient } from "./client";

/** The key of every write of money whose outcome this till does not know, by what was written. */
const unanswered = new Map<string, string>();

/** No answer, "too early", "slow down" and a broken server leave open whether the write was done. */
function mayHaveBeenDone(error: unknown): boolean {
  const status = Number(asRecord(asRecord(error).response).status) || 0;
  return status === 0 || status === 408 || status === 429 || status >= 500;
}

/**
 * A POST that moves money. The same write made again after a lost answer carries the same key, and the server
 * answers it with what it did the first time instead of doing it twice. An answer, good or bad, ends the key:
 * the next equal write is a new one.
 */
export async function postMoney(path: string, body: unknown): Promise<unknown> {
  const write = `${path} ${JSON.stringify(body)}`;
  const key = unanswered.get(write) ?? uuid();
  unanswered.set(write, key);
  try {
    const { data } = await getClient().post<unknown>(path, body, { headers: { "idempotency-key": key } });
    unanswered.delete(write);
    return data;
  } catch (error) {
    if (!mayHaveBeenDone(error)) unanswered.delete(write);
    throw error;
  }
}
