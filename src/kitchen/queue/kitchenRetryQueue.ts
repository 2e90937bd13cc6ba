import { reportError } from "@/core/errors/reportError";
import { asList, asText, isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { storedRecords } from "@/core/lib/storedRecords";
import { timeLeft } from "@/core/lib/wait";
import { isSameRestaurant } from "@/core/session/restaurantSession";
import { numberSince, ordersOfTicket } from "@/kitchen/tickets/cooksOfOrder";
import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";

/** A copy on its way to a printer. */
export interface HandedCopy {
  printerPath: string;
  /** Its number at the shell, which prints none twice. */
  number: string;
  handedOverAt: number;
}

/** A ticket that is being printed, or did not come out whole. It outlives a restart of the till. */
export interface KitchenRetryEntry {
  /** Names the ticket: the order's id, or one of its own where an order has several. */
  orderId: string;
  /** What messages call the order. */
  label: string;
  /** The order as it is to be printed. */
  order: KitchenOrder;
  /** The restaurant whose staff is told of it. */
  restaurantId?: string | undefined;
  /** The keys of the copies that are out. */
  printedRoutes: string[];
  /** The zones by which those copies were told apart: somebody may change them while the others wait. */
  zones?: KitchenZones | undefined;
  /** Only this till prints it. Any other ticket is printed by the till that the server chooses. */
  owned?: boolean;
  /** The first try is still running. When it does not end, the page that started it was closed. */
  isFirstTry?: boolean;
  /** The server's permission to print, while a page of this till has claimed it. */
  token?: string;
  /** The copy that was sent to the printer without an answer so far: it may have been printed. */
  sending?: string | undefined;
  /** By which the printer's program knows that copy again. */
  sendingPaper?: HandedCopy | undefined;
  /** The device had lost it, and its copy may be a moment old: copies that it does not know of may be out. */
  isDoubted?: boolean;
  firstFailedAt: number;
  attempts: number;
  nextAttemptAt: number;
}

const DONE_KEY = keptKey("caisse_kitchen_done_pending");
const MAX_DONE = 200;
const LONGEST_DELAY_MS = 120_000;
const RETRY_DELAYS_MS: readonly number[] = [20_000, 30_000, 60_000, LONGEST_DELAY_MS];
const EXPIRY_MS = 45 * 60_000;

const nextAttempt = (attempts: number, now: number) =>
  now + (RETRY_DELAYS_MS[Math.min(attempts, RETRY_DELAYS_MS.length - 1)] ?? 0);

const reportFull = (context: string) =>
  reportError(`externalOrderPrinting:${context}`, new Error("The device's storage refused the list"));

const isEntry = (value: unknown): value is KitchenRetryEntry =>
  isRecord(value) &&
  typeof value.orderId === "string" &&
  isRecord(value.order) &&
  Array.isArray(value.order.items) &&
  Array.isArray(value.printedRoutes);
const queue = storedRecords("caisse_kitchen_retry_queue", isEntry, ({ orderId }) => orderId, {
  doubted: (entry) => ({ ...entry, isDoubted: true, isFirstTry: false }),
});

/** On paper an outage's sale keeps the number that the customer was given. */
export const readKitchenRetryQueue = (): KitchenRetryEntry[] =>
  queue.read().map((entry) => ({ ...entry, label: numberSince(entry.orderId) ?? entry.label }));
export const watchKitchenRetryQueue = queue.watch;

export function writeQueue(entries: readonly KitchenRetryEntry[]): void {
  if (!queue.write(entries)) reportFull("retryQueue");
}

export const removeKitchenRetry = (orderId: string): void =>
  writeQueue(queue.read().filter((entry) => entry.orderId !== orderId));

export type NewKitchenRetry = Omit<
  KitchenRetryEntry,
  "firstFailedAt" | "attempts" | "nextAttemptAt" | "sending" | "sendingPaper"
>;

/** Puts a ticket at the end of the queue. One that waited already goes on with its own age. */
export function addKitchenRetry(entry: NewKitchenRetry, now = Date.now()): void {
  const entries = queue.read();
  const { firstFailedAt = now, attempts = 0, zones } = entries.find(({ orderId }) => orderId === entry.orderId) ?? {};
  writeQueue([
    ...entries.filter(({ orderId }) => orderId !== entry.orderId),
    { zones, ...entry, firstFailedAt, attempts, nextAttemptAt: nextAttempt(attempts, now) },
  ]);
}

const change = (orderId: string, update: (entry: KitchenRetryEntry) => KitchenRetryEntry) =>
  writeQueue(queue.read().map((entry) => (entry.orderId === orderId ? update(entry) : entry)));

/** Longer than a printer takes to answer for one copy. */
const SILENCE_MS = 60_000;

/**
 * Notes how far the printing is. After a minute without a note the page that printed was closed: another one goes on.
 */
export const noteKitchenPrint = (
  orderId: string,
  progress: Partial<
    Pick<KitchenRetryEntry, "order" | "printedRoutes" | "zones" | "token" | "sending" | "sendingPaper" | "isFirstTry">
  >,
  now = Date.now(),
): void => change(orderId, (entry) => ({ ...entry, ...progress, nextAttemptAt: now + SILENCE_MS }));

export const forgetKitchenToken = (orderId: string): void => change(orderId, ({ token: _token, ...entry }) => entry);

/**
 * Lets the next pass try the ticket at once, because the page that was printing it closes or somebody has repaired the
 * printer.
 */
export const retryKitchenPrintNow = (orderId: string): void =>
  change(orderId, (entry) => ({ ...entry, nextAttemptAt: 0 }));

/**
 * The order was changed, perhaps at another till, which prints the change and may not know of this ticket: the cook
 * should read both together, not the first ticket minutes later. Gives whether anything waits.
 */
export function retryKitchenPrintsOf(changedId: string): boolean {
  // Some servers may change an outside order when a till asks to print it: that must not lead to the next try.
  const isChange = ({ owned, attempts }: KitchenRetryEntry) => owned === true || attempts > 0;
  const isWaiting = ({ isFirstTry, sending }: KitchenRetryEntry) => !isFirstTry && !sending;
  const waiting = queue
    .read()
    .filter((entry) => isWaiting(entry) && isChange(entry) && ordersOfTicket(entry.order).includes(changedId));

  // Where the printer still does not answer, they are tried on at the same pace as the change.
  for (const { orderId } of waiting) change(orderId, (entry) => ({ ...entry, attempts: -1, nextAttemptAt: 0 }));
  return waiting.length > 0;
}

/** Notes another failed try, with the copies that came out of it. */
export function bumpKitchenRetry(
  orderId: string,
  printed: Iterable<string> = [],
  owned?: boolean,
  now = Date.now(),
): void {
  change(orderId, (entry) => {
    const attempts = entry.attempts + 1;

    return {
      ...entry,
      printedRoutes: [...new Set([...entry.printedRoutes, ...printed])],
      attempts,
      nextAttemptAt: nextAttempt(attempts, now),
      ...(owned ? { owned } : {}),
    };
  });
}

/**
 * Another restaurant on the same device has other printers, and other cooks. With nobody signed in the printers are
 * still those of the last.
 */
export const isTicketOfRestaurant = (
  { restaurantId }: { restaurantId?: string | undefined },
  current: string | null | undefined,
): boolean => !restaurantId || isSameRestaurant(restaurantId, current ?? null);

/**
 * The tickets of the same order or table that wait since before this one. They come out first: a cook who reads that a
 * dish is cancelled, and then its first ticket, makes it all the same. Its guests may have changed tables in between.
 */
export function waitingBefore(ticket: KitchenRetryEntry, entries = readKitchenRetryQueue()): KitchenRetryEntry[] {
  const orderIds = ordersOfTicket(ticket.order);
  const isOfSamePlace = (entry: KitchenRetryEntry) =>
    entry.restaurantId === ticket.restaurantId &&
    (entry.label === ticket.label || ordersOfTicket(entry.order).some((id) => orderIds.includes(id)));
  const isEarlier = ({ firstFailedAt, isFirstTry }: KitchenRetryEntry) =>
    firstFailedAt <= ticket.firstFailedAt && !isFirstTry;

  return entries.filter((entry) => entry.orderId !== ticket.orderId && isOfSamePlace(entry) && isEarlier(entry));
}

/** Whether another till could print it before what this one still has to print of the same order. */
export const isAfterOthers = (orderId: string): boolean =>
  readKitchenRetryQueue().some((entry) => entry.orderId === orderId && waitingBefore(entry).length > 0);

/**
 * Takes out the restaurant's tickets that nobody waits for any more, and says which ones may be tried now, the oldest
 * first.
 */
export function takeDueKitchenRetries(
  now: number,
  restaurantId: string | undefined,
): { expired: KitchenRetryEntry[]; due: KitchenRetryEntry[] } {
  const entries = readKitchenRetryQueue();
  const isExpired = (entry: KitchenRetryEntry) =>
    now - entry.firstFailedAt > EXPIRY_MS && isTicketOfRestaurant(entry, restaurantId);
  const expired = entries.filter(isExpired);
  const left = entries.filter((entry) => !isExpired(entry));
  if (expired.length > 0) writeQueue(left);
  const due = new Set(
    left
      .filter(({ nextAttemptAt }) => timeLeft(nextAttemptAt, LONGEST_DELAY_MS, now) === 0)
      .flatMap((entry) => [entry, ...waitingBefore(entry, left)]),
  );

  return {
    expired,
    due: [...due]
      .filter((entry) => isTicketOfRestaurant(entry, restaurantId))
      .sort((a, b) => a.firstFailedAt - b.firstFailedAt),
  };
}

/** Orders whose ticket is out, which the server has not heard yet. */
export const readDonePending = (): string[] => asList(storage.getJson(DONE_KEY)).flatMap((id) => asText(id) ?? []);

function writeDonePending(ids: readonly string[]) {
  if (ids.length === 0) storage.remove(DONE_KEY);
  else if (!storage.setJson(DONE_KEY, [...new Set(ids)].slice(-MAX_DONE))) reportFull("donePending");
}

export const addDonePending = (orderId: string): void => writeDonePending([...readDonePending(), orderId]);

export const removeDonePending = (orderId: string): void =>
  writeDonePending(readDonePending().filter((id) => id !== orderId));
