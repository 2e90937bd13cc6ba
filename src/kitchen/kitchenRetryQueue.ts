import { reportError } from "@/core/errors/reportError";
import { asList, asText, isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";

/** A ticket that is being printed, or did not come out whole. It outlives a restart of the till. */
export interface KitchenRetryEntry {
  orderId: string;
  /** What messages call the order. */
  label: string;
  /** The order as it is to be printed. */
  order: KitchenOrder;
  /** The keys of the copies that are out. */
  printedRoutes: string[];
  /** The server knows the ticket as printed: the missing copies are this till's alone. */
  owned?: boolean;
  /** The first try has not ended: if it never does, the page that made it has gone away. */
  isFirstTry?: boolean;
  /** The server's leave to print, as long as some page has it. */
  token?: string;
  /** The copy that the printer has been given and not answered for: it may be out. */
  sending?: string | undefined;
  firstFailedAt: number;
  attempts: number;
  nextAttemptAt: number;
}

const QUEUE_KEY = "caisse_kitchen_retry_queue";
const DONE_KEY = "caisse_kitchen_done_pending";
const MAX_DONE = 200;
const RETRY_DELAYS_MS: readonly number[] = [20_000, 30_000, 60_000, 120_000];
const EXPIRY_MS = 45 * 60_000;

const nextAttempt = (attempts: number, now: number) => now + (RETRY_DELAYS_MS[Math.min(attempts, RETRY_DELAYS_MS.length - 1)] ?? 0);

function write(key: string, list: readonly unknown[], context: string) {
  if (list.length === 0) storage.remove(key);
  else if (!storage.setJson(key, list)) reportError(`externalOrderPrinting:${context}`, new Error("The device's storage refused the list"));
}

const isEntry = (value: unknown): boolean => isRecord(value) && typeof value.orderId === "string" && isRecord(value.order) && Array.isArray(value.order.items);

export const readKitchenRetryQueue = (): KitchenRetryEntry[] => asList(storage.getJson(QUEUE_KEY)).filter(isEntry) as KitchenRetryEntry[];

const writeQueue = (queue: readonly KitchenRetryEntry[]) => write(QUEUE_KEY, queue, "retryQueue");

export const removeKitchenRetry = (orderId: string): void => writeQueue(readKitchenRetryQueue().filter((entry) => entry.orderId !== orderId));

export type NewKitchenRetry = Omit<KitchenRetryEntry, "firstFailedAt" | "attempts" | "nextAttemptAt" | "sending">;

/** Puts a ticket at the end of the queue. One that waited already goes on with its own age. */
export function addKitchenRetry(entry: NewKitchenRetry, now = Date.now()): void {
  const queue = readKitchenRetryQueue();
  const { firstFailedAt = now, attempts = 0 } = queue.find(({ orderId }) => orderId === entry.orderId) ?? {};
  writeQueue([...queue.filter(({ orderId }) => orderId !== entry.orderId), { ...entry, firstFailedAt, attempts, nextAttemptAt: nextAttempt(attempts, now) }]);
}

const change = (orderId: string, update: (entry: KitchenRetryEntry) => KitchenRetryEntry) => writeQueue(readKitchenRetryQueue().map((entry) => (entry.orderId === orderId ? update(entry) : entry)));

/** Longer than a printer takes to answer for one copy. */
const SILENCE_MS = 60_000;

/** Notes how far the printing is. A page of which nothing is heard for a while has gone away: another one goes on. */
export const noteKitchenPrint = (orderId: string, progress: Partial<Pick<KitchenRetryEntry, "order" | "printedRoutes" | "token" | "sending" | "isFirstTry">>, now = Date.now()): void =>
  change(orderId, (entry) => ({ ...entry, ...progress, nextAttemptAt: now + SILENCE_MS }));

/** The page that was printing it goes away: nobody need wait for it. */
export const abandonKitchenPrint = (orderId: string): void => change(orderId, (entry) => ({ ...entry, nextAttemptAt: 0 }));

/** Notes another failed try, with the copies that came out of it. */
export function bumpKitchenRetry(orderId: string, printed: Iterable<string> = [], owned?: boolean, now = Date.now()): void {
  change(orderId, (entry) => {
    const attempts = entry.attempts + 1;
    return { ...entry, printedRoutes: [...new Set([...entry.printedRoutes, ...printed])], attempts, nextAttemptAt: nextAttempt(attempts, now), ...(owned ? { owned } : {}) };
  });
}

/** Takes out the tickets that nobody waits for any more, and says which ones may be tried now. */
export function takeDueKitchenRetries(now: number): { expired: KitchenRetryEntry[]; due: KitchenRetryEntry[] } {
  const queue = readKitchenRetryQueue();
  const isExpired = ({ firstFailedAt }: KitchenRetryEntry) => now - firstFailedAt > EXPIRY_MS;
  const expired = queue.filter(isExpired);
  const left = queue.filter((entry) => !isExpired(entry));
  if (expired.length > 0) writeQueue(left);
  return { expired, due: left.filter(({ nextAttemptAt }) => nextAttemptAt <= now) };
}

/** Calls back when another window leaves a ticket here. */
export const onKitchenRetryElsewhere = (callback: () => void): void =>
  globalThis.addEventListener?.("storage", ({ key, newValue }) => {
    if (key === QUEUE_KEY && newValue) callback();
  });

/** Orders whose ticket is out, which the server has not heard yet. */
export const readDonePending = (): string[] => asList(storage.getJson(DONE_KEY)).flatMap((id) => asText(id) ?? []);

const writeDonePending = (ids: readonly string[]) => write(DONE_KEY, [...new Set(ids)].slice(-MAX_DONE), "donePending");

export const addDonePending = (orderId: string): void => writeDonePending([...readDonePending(), orderId]);

export const removeDonePending = (orderId: string): void => writeDonePending(readDonePending().filter((id) => id !== orderId));
