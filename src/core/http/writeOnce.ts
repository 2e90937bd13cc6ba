import { uuid } from "@/core/lib/ids";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { notifStore, toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { knowsAdditions } from "./additions";
import type { OurHeaders } from "./call";
import { getClient } from "./client";
import { doOnce, OutcomeUnknown } from "./doOnce";
import { isUnreadable, mayHaveBeenDone } from "./failures";

interface UnansweredWrite {
  /** What was written, word for word. */
  write: string;
  key: string;
  since: number;
  entry?: MoneyEntry;
  /** What a plain server had before it: see `WritePlan`. */
  before?: unknown;
}

/** What a person was entering when the answer was lost. */
export interface MoneyEntry {
  /** The thing that the money is for. */
  about: string;
  /** The amount or number that the screen showed of it then: another one tells that something has come of the entry. */
  shown?: number;
}

/**
 * How a write whose answer was lost is found at a plain server, which would do it twice. With neither `read` nor
 * `isRepeatRefused` the person is asked to look, and until then the same write fails with `OutcomeUnknown`.
 */
export interface WritePlan<Before> {
  /** How often our back end is sent it, and a plain server is read, before the failure is told. */
  attempts?: number;
  /**
   * What is there before the first try, as plain data: it is written down with the write. Our back end is not asked.
   */
  before?: () => Before | Promise<Before>;
  /**
   * The answer that the write would have got, or `undefined` when it was not done. Throws `OutcomeUnknown` when it
   * cannot tell.
   */
  read?: (before: Before) => Promise<unknown>;
  /** Every server refuses to do it a second time. */
  isRepeatRefused?: boolean;
  /** It was sent before in other words, and got no answer. */
  isResumed?: boolean;
  /** Whoever gives it up has got no answer: what came of it is found as after a lost one. */
  signal?: AbortSignal;
}

const MAX_KEPT = 200;
/** A person tries again at once. The same edit some minutes later is a new one: another coffee on the same order. */
const EDIT_WINDOW_MS = 120_000;
/** The server knows its answers for longer than this. */
const MONEY_WINDOW_MS = 60 * 86_400_000;

const isWrite = (value: unknown): value is UnansweredWrite =>
  isRecord(value) &&
  typeof value.write === "string" &&
  typeof value.key === "string" &&
  typeof value.since === "number";

/** The writes whose outcome this till does not know, on the device: whoever reloads the page tries again too. */
const unanswered = storedRecords("caisse_unanswered_writes", isWrite, ({ write }) => write, { most: MAX_KEPT });

const writeOf = (path: string, body: unknown) => `post ${path} ${JSON.stringify(body)}`;

/**
 * Leaves it to the person. Until they have looked, the same write is not sent, however often a loop or a reload asks
 * for it.
 */
function askToCheck(write: string): void {
  toast(new OutcomeUnknown().message, "warning", {
    about: write,
    action: { label: tr("J'ai vérifié"), run: () => unanswered.drop(write) },
  });
}

function forget(write: string): void {
  unanswered.drop(write);
  notifStore.getState().settleNotif(write);
}

/** At a plain server, what is still on its way cannot be read yet. */
const underWay = new Map<string, Promise<unknown>>();

interface Write {
  path: string;
  body: unknown;
  entry?: MoneyEntry | undefined;
  windowMs: number;
}

function sendOnce<Before>(what: Write, plan: WritePlan<Before>): Promise<unknown> {
  const write = writeOf(what.path, what.body);
  if (knowsAdditions()) return sendWrite(write, what, plan);

  const sending = underWay.get(write) ?? sendWrite(write, what, plan).finally(() => underWay.delete(write));
  underWay.set(write, sending);
  return sending;
}

async function lookBefore<Before>(before: () => Before | Promise<Before>): Promise<{ before?: Before }> {
  try {
    return { before: await before() };
  } catch (error) {
    if (isUnreadable(error)) return {};
    throw error;
  }
}

function finderOf<Before>(
  attempt: UnansweredWrite,
  { before, read }: WritePlan<Before>,
): (() => Promise<unknown>) | undefined {
  // Nothing to compare with: it could not be read.
  if (!read || (before && !("before" in attempt))) return undefined;

  return () =>
    read(attempt.before as Before).catch((error: unknown) =>
      Promise.reject(isUnreadable(error) ? new OutcomeUnknown() : error),
    );
}

async function sendWrite<Before>(
  write: string,
  { path, body, entry, windowMs }: Write,
  plan: WritePlan<Before>,
): Promise<unknown> {
  const { attempts = 1, before, isRepeatRefused, isResumed = false, signal } = plan;
  const earlier = unanswered
    .read()
    .find((each) => each.write === write && Math.abs(Date.now() - each.since) < windowMs);
  const attempt = earlier ?? {
    write,
    key: uuid(),
    since: Date.now(),
    ...(entry ? { entry } : {}),
    ...(before && !knowsAdditions() ? await lookBefore(before) : {}),
  };

  if (!earlier) unanswered.put(attempt);
  const find = finderOf(attempt, plan);
  let tries = 0;

  const send = async () => {
    tries += 1;
    const headers = { ours: { "idempotency-key": attempt.key } };
    return (await getClient().post<unknown>(path, body, { headers, ...(signal ? { signal } : {}) })).data;
  };

  try {
    const answer = await doOnce(send, {
      attempts,
      isResumed: isResumed || (Boolean(earlier) && !isRepeatRefused),
      ...(find ? { read: find } : {}),
    });

    forget(write);
    return answer;
  } catch (error) {
    // A refusal does not tell whether the attempt before it was carried out: this member may simply lack the right.
    if (!earlier && tries === 1 && !mayHaveBeenDone(error)) unanswered.drop(write);
    else if (error instanceof OutcomeUnknown || !(knowsAdditions() || find || isRepeatRefused)) askToCheck(write);
    throw error;
  }
}

/**
 * A write that has a key of its own for good: however late it is made again, our back end knows it. A plain server does
 * it each time, so whoever calls this repeats it through `doOnce` only.
 */
export async function sendKeyed(
  method: "post" | "patch",
  path: string,
  body: unknown,
  key: string,
  headers: OurHeaders = {},
): Promise<unknown> {
  const ours = { ...headers, "idempotency-key": key };
  return (await getClient()[method]<unknown>(path, body, { headers: { ours } })).data;
}

/**
 * An edit that must not be done twice, because it adds to what is there. The same again within two minutes is the same
 * edit, whose answer was lost.
 */
export const editOnce = <Before = undefined>(
  path: string,
  body: unknown,
  plan: WritePlan<Before> = {},
): Promise<unknown> => sendOnce({ path, body, windowMs: EDIT_WINDOW_MS }, plan);

/**
 * Moves money. Until the server has answered, the same again is the same payment, an hour later and after a reload too.
 */
export const bookOnce = <Before = undefined>(
  path: string,
  body: unknown,
  entry?: MoneyEntry,
  plan: WritePlan<Before> = {},
): Promise<unknown> => sendOnce({ path, body, entry, windowMs: MONEY_WINDOW_MS }, plan);

/**
 * Whether money for this was booked in other words, and nobody knows whether it was. The same words again need no
 * question: they are the same booking.
 */
export const isBookedOtherwise = (about: string, path: string, body: unknown): boolean =>
  unanswered.read().some(({ write, entry }) => entry?.about === about && write !== writeOf(path, body));

/**
 * The screen shows by now what became of an entry: the same amount once more is a new payment. With `shown`, only when
 * that differs from what it showed at the entry.
 */
export function endEntry(about: string, shown?: number): void {
  for (const { write, entry } of unanswered.read())
    if (entry?.about === about && (shown === undefined || entry.shown !== shown)) forget(write);
}

/**
 * What was posted to such addresses and never answered: the first match of the address, the body, what a plain server
 * had before, and how to forget it.
 */
export const unansweredPosts = (
  address: RegExp,
): Array<{ about: string; body: unknown; before: unknown; forget: () => void }> =>
  unanswered.read().flatMap(({ write, before }) => {
    const [, path = "", body = ""] = /^post (\S+) (.*)$/s.exec(write) ?? [];
    const about = address.exec(path)?.[1];

    return about === undefined
      ? []
      : [{ about, body: JSON.parse(body) as unknown, before, forget: () => forget(write) }];
  });
