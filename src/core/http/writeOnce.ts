import { uuid } from "@/core/lib/ids";
import { getClient } from "./client";
import { mayHaveBeenDone } from "./failures";

/** A person tries again at once. The same write some minutes later is a new one: another coffee on the same order. */
const RETRY_WINDOW_MS = 120_000;

/** The writes whose outcome this till does not know, by what was written. */
const unanswered = new Map<string, { key: string; since: number }>();

/**
 * A write that must not be done twice: it moves money, or adds to what is there. Made again after a lost answer
 * it carries the same key, and the server answers with what it did the first time. Any real answer ends the key.
 * Whoever can name the write for good gives the key: then it is known however late it is made again.
 */
export async function writeOnce(method: "post" | "patch", path: string, body: unknown, key?: string): Promise<unknown> {
  if (key) return (await getClient()[method]<unknown>(path, body, { headers: { "idempotency-key": key } })).data;
  const write = `${method} ${path} ${JSON.stringify(body)}`;
  const earlier = unanswered.get(write);
  const attempt = earlier && Date.now() - earlier.since < RETRY_WINDOW_MS ? earlier : { key: uuid(), since: Date.now() };
  unanswered.set(write, attempt);
  try {
    const { data } = await getClient()[method]<unknown>(path, body, { headers: { "idempotency-key": attempt.key } });
    unanswered.delete(write);
    return data;
  } catch (error) {
    if (!mayHaveBeenDone(error)) unanswered.delete(write);
    throw error;
  }
}
