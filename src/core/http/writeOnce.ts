import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { getClient } from "./client";
import { mayHaveBeenDone } from "./failures";

interface UnansweredWrite {
  /** What was written, word for word. */
  write: string;
  key: string;
  since: number;
  entry?: MoneyEntry;
}

/** What a person was entering when the answer was lost. */
export interface MoneyEntry {
  /** The thing that the money is for. */
  about: string;
  /** The amount that was held for it then: another one tells that something has come of the entry. */
  held?: number;
}

const MAX_KEPT = 200;
/** A person tries again at once. The same edit some minutes later is a new one: another coffee on the same order. */
const EDIT_WINDOW_MS = 120_000;
/** The server knows its answers for longer than this. */
const MONEY_WINDOW_MS = 60 * 86_400_000;

const isWrite = (value: unknown): value is UnansweredWrite => isRecord(value) && typeof value.write === "string" && typeof value.key === "string" && typeof value.since === "number";

/** The writes whose outcome this till does not know, on the device: whoever reloads the page tries again too. */
const unanswered = storedRecords("caisse_unanswered_writes", isWrite, ({ write }) => write, { most: MAX_KEPT });

const writeOf = (method: "post" | "patch", path: string, body: unknown) => `${method} ${path} ${JSON.stringify(body)}`;

async function sendOnce(method: "post" | "patch", path: string, body: unknown, windowMs: number, { entry, headers }: { entry?: MoneyEntry | undefined; headers?: Readonly<Record<string, string>> } = {}): Promise<unknown> {
  const write = writeOf(method, path, body);
  const earlier = unanswered.read().find((each) => each.write === write && Math.abs(Date.now() - each.since) < windowMs);
  const attempt = earlier ?? { write, key: uuid(), since: Date.now(), ...(entry ? { entry } : {}) };
  if (!earlier) unanswered.put(attempt);
  try {
    const { data } = await getClient()[method]<unknown>(path, body, { headers: { ...headers, "idempotency-key": attempt.key } });
    unanswered.drop(write);
    return data;
  } catch (error) {
    // A refusal does not tell whether the attempt before it was carried out: this member may simply lack the right.
    if (!earlier && !mayHaveBeenDone(error)) unanswered.drop(write);
    throw error;
  }
}

/**
 * An edit that must not be done twice, because it adds to what is there. Made again after a lost answer it carries the
 * same key, and the server answers with what it did the first time. Whoever can name the write for good gives the key:
 * then it is known however late it is made again.
 */
export async function writeOnce(method: "post" | "patch", path: string, body: unknown, key?: string, headers: Readonly<Record<string, string>> = {}): Promise<unknown> {
  if (!key) return sendOnce(method, path, body, EDIT_WINDOW_MS, { headers });
  return (await getClient()[method]<unknown>(path, body, { headers: { ...headers, "idempotency-key": key } })).data;
}

/** Moves money. Until the server has answered, the same again is the same payment, an hour later and after a reload too. */
export const bookOnce = (path: string, body: unknown, entry?: MoneyEntry): Promise<unknown> => sendOnce("post", path, body, MONEY_WINDOW_MS, { entry });

/** Whether money for this was booked in other words, and nobody knows whether it was. The same words again need no question: they are the same booking. */
export const isBookedOtherwise = (about: string, path: string, body: unknown): boolean =>
  unanswered.read().some(({ write, entry }) => entry?.about === about && write !== writeOf("post", path, body));

/**
 * The screen shows by now what became of an entry: the same amount once more is a new payment. With `held`, only when
 * that differs from what was held at the entry.
 */
export function endEntry(about: string, held?: number): void {
  for (const { write, entry } of unanswered.read()) if (entry?.about === about && (held === undefined || entry.held !== held)) unanswered.drop(write);
}

/** What was posted to such addresses and never answered: the first match of the address, the body, and how to forget it. */
export const unansweredPosts = (address: RegExp): Array<{ about: string; body: unknown; forget: () => void }> =>
  unanswered.read().flatMap(({ write }) => {
    const [, path = "", body = ""] = /^post (\S+) (.*)$/s.exec(write) ?? [];
    const about = address.exec(path)?.[1];
    return about === undefined ? [] : [{ about, body: JSON.parse(body) as unknown, forget: () => unanswered.drop(write) }];
  });
