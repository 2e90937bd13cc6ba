import { reportError } from "@/core/errors/reportError";
import { asList, asText, isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { KitchenOrder } from "./kitchenPrinter";

/** A ticket that did not come out, or not whole. It outlives a restart of the till. */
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

/** Puts a ticket at the end of the queue. One that waited already goes on with its own age. */
export function addKitchenRetry(entry: Pick<KitchenRetryEntry, "orderId" | "label" | "order" | "printedRoutes" | "owned">, now = Date.now()): void {
  const queue = readKitchenRetryQueue();
  const { firstFailedAt = now, attempts = 0 } = queue.find(({ orderId }) => orderId === entry.orderId) ?? {};
  writeQueue([...queue.filter(({ orderId }) => orderId !== entry.orderId), { ...entry, firstFailedAt, attempts, nextAttemptAt: nextAttempt(attempts, now) }]);
}

/** Notes another failed try, with the copies that came out of it. */
export function bumpKitchenRetry(orderId: string, printed: Iterable<string> = [], owned?: boolean, now = Date.now()): void {
  writeQueue(
    readKitchenRetryQueue().map((entry) => {
      if (entry.orderId !== orderId) return entry;
      const attempts = entry.attempts + 1;
      return { ...entry, printedRoutes: [...new Set([...entry.printedRoutes, ...printed])], attempts, nextAttemptAt: nextAttempt(attempts, now), ...(owned ? { owned } : {}) };
    }),
  );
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

/** Orders whose ticket is out, which the server has not heard yet. */
export const readDonePending = (): string[] => asList(storage.getJson(DONE_KEY)).flatMap((id) => asText(id) ?? []);

const writeDonePending = (ids: readonly string[]) => write(DONE_KEY, [...new Set(ids)].slice(-MAX_DONE), "donePending");

export const addDonePending = (orderId: string): void => writeDonePending([...readDonePending(), orderId]);

export const removeDonePending = (orderId: string): void => writeDonePending(readDonePending().filter((id) => id !== orderId));
