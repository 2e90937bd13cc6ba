import { reportError } from "@/core/errors/reportError";
import { asRecord, isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { timeLeft } from "@/core/lib/wait";
import { signedInRestaurant } from "@/core/session/authStore";
import { isSameRestaurant } from "@/core/session/restaurantSession";
import { numberSince, ordersOfTicket } from "@/kitchen/tickets/cooksOfOrder";
import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";

/** A copy that a printer was given, and that it has not answered for: it may be out. */
export interface HandedCopy {
  /** The copy's key. */
  copy: string;
  printerPath: string;
  /** Its number at the shell, which prints none twice. */
  number: string;
  handedOverAt: number;
}

/** What a page has in hand while it prints a ticket. When it is closed, the next one goes on from there. */
interface InHand {
  /** The server's permission, for a ticket that any till may print. */
  token?: string | undefined;
  copy?: HandedCopy | undefined;
}

/** How far a ticket is. It leaves the queue once it is out, or once a person has to see to it (`ticketsToCheck`). */
export type TicketState =
  /** A page prints it for the first time. Nobody has been told that it is late. */
  | ({ step: "first try" } & InHand)
  /** It did not come out whole, and waits for its next try. */
  | { step: "late" }
  | ({ step: "next try" } & InHand)
  /** The device had lost it, and its copy may be a moment old: it may be out. The next pass leaves it to a person. */
  | { step: "doubted" };

/** What each step allows. */
const TICKET_ACTS = {
  /** The staff sees that it is missing, and what changes its order comes out after it. */
  beMissed: ["late", "next try", "doubted"],
  /** Its order was changed, or a printer is back: it is tried at once. */
  hurry: ["late"],
  /** Dishes that are cancelled meanwhile leave it. */
  loseDishes: ["first try", "late"],
  /** Whoever asks for the order's ticket gets what is missing of this one. */
  beAskedFor: ["first try", "late", "next try"],
} satisfies Record<string, ReadonlyArray<TicketState["step"]>>;

/** A ticket that is being printed, or did not come out whole. It outlives a restart of the till. */
export interface KitchenRetryEntry {
  /** Names the ticket: the order's id, or one of its own where an order has several. */
  orderId: string;
  /** What messages call the order. */
  label: string;
  /** The order as it is to be printed. */
  order: KitchenOrder;
  /** The restaurant whose staff is told of it. */
  restaurantId: string | undefined;
  state: TicketState;
  /** Only this till prints it. Any other ticket is printed by the till that the server chooses. */
  owned: boolean;
  /** The keys of the copies that are out. */
  printedRoutes: string[];
  /** The zones by which those copies were told apart: somebody may change them while the others wait. */
  zones?: KitchenZones | undefined;
  firstFailedAt: number;
  /** How often it was tried again. */
  attempts: number;
  /** No page begins with it before. */
  nextAttemptAt: number;
}

export const allows = (act: keyof typeof TICKET_ACTS, { state }: KitchenRetryEntry): boolean =>
  (TICKET_ACTS[act] as ReadonlyArray<TicketState["step"]>).includes(state.step);

export const inHand = ({ state }: KitchenRetryEntry): InHand =>
  state.step === "first try" || state.step === "next try" ? state : {};

/** Whether another till may print it: nothing of it is out here, nor may be. */
export const isAnybodys = (entry: KitchenRetryEntry): boolean =>
  !entry.owned && entry.printedRoutes.length === 0 && !inHand(entry).copy;

const LONGEST_DELAY_MS = 120_000;
const RETRY_DELAYS_MS: readonly number[] = [20_000, 30_000, 60_000, LONGEST_DELAY_MS];
const EXPIRY_MS = 45 * 60_000;
/** Longer than a printer takes to answer for one copy. */
const SILENCE_MS = 60_000;

const isEntry = (value: unknown): value is KitchenRetryEntry =>
  isRecord(value) &&
  typeof value.orderId === "string" &&
  isRecord(value.state) &&
  isRecord(value.order) &&
  Array.isArray(value.order.items) &&
  Array.isArray(value.printedRoutes);
const queue = storedRecords("caisse_kitchen_retry_queue", isEntry, ({ orderId }) => orderId, {
  // Of a ticket that any till may print, the server knows whether it is out.
  doubted: (entry): KitchenRetryEntry => (isAnybodys(entry) ? entry : { ...entry, state: { step: "doubted" } }),
  completed: (entry) => ({ state: { step: "late" }, owned: false, ...asRecord(entry) }),
});

/** In the order in which they come out. On paper an outage's sale keeps the number that the customer was given. */
export const readKitchenRetryQueue = (): KitchenRetryEntry[] =>
  queue.read().map((entry) => ({ ...entry, label: numberSince(entry.orderId) ?? entry.label }));

export const watchKitchenRetryQueue = queue.watch;
export const removeKitchenRetry = queue.drop;

export const findKitchenRetry = (orderId: string): KitchenRetryEntry | undefined =>
  readKitchenRetryQueue().find((entry) => entry.orderId === orderId);

const reportFull = () =>
  reportError("externalOrderPrinting:retryQueue", new Error("The device's storage refused the list"));

/** Each ticket becomes what this gives for it; one for which it gives nothing leaves the queue. */
export function changeKitchenRetries(update: (entry: KitchenRetryEntry) => KitchenRetryEntry | undefined): void {
  if (!queue.write(queue.read().flatMap((entry) => update(entry) ?? []))) reportFull();
}

const change = (orderId: string, update: (entry: KitchenRetryEntry) => KitchenRetryEntry) =>
  changeKitchenRetries((entry) => (entry.orderId === orderId ? update(entry) : entry));

/** A ticket before its first try. Without the server's permission it is this till's own. */
export const newTicket = (order: KitchenOrder, label: string, token?: string): KitchenRetryEntry => ({
  orderId: order.id,
  label,
  order,
  restaurantId: signedInRestaurant(),
  state: { step: "first try", token },
  owned: !token,
  printedRoutes: [],
  firstFailedAt: Date.now(),
  attempts: 0,
  nextAttemptAt: Date.now() + SILENCE_MS,
});

/** Writes a ticket down before anything is tried: a page that closes from here on leaves it to the next one. */
export function keepTicket(ticket: KitchenRetryEntry): void {
  if (!queue.put(ticket)) reportFull();
}

/** A page is at it, with this in hand. After a minute without a note that page was closed: another one goes on. */
export const notePrinting = (
  orderId: string,
  held: InHand = {},
  progress: Partial<Pick<KitchenRetryEntry, "order" | "printedRoutes" | "zones">> = {},
): void =>
  change(orderId, (entry) => {
    const step = entry.state.step === "first try" ? "first try" : "next try";
    const state = { ...inHand(entry), ...held, step } as const;
    return { ...entry, ...progress, state, nextAttemptAt: Date.now() + SILENCE_MS };
  });

/** A try did not bring all of it out. `owned`: from now on no other till may print it. */
export const noteFailure = (orderId: string, owned: boolean): void =>
  change(orderId, (entry) => {
    const attempts = entry.state.step === "first try" ? 0 : entry.attempts + 1;
    const delay = RETRY_DELAYS_MS[Math.min(attempts, RETRY_DELAYS_MS.length - 1)] ?? 0;
    return { ...entry, state: { step: "late" }, owned, attempts, nextAttemptAt: Date.now() + delay };
  });

/**
 * Lets the next pass try the ticket at once, because the page that was printing it closes or somebody has repaired the
 * printer.
 */
export const retryKitchenPrintNow = (orderId: string): void =>
  change(orderId, (entry) => ({ ...entry, nextAttemptAt: 0 }));

/**
 * A printer is back. What waits longest is tried least often: it would come out minutes after younger orders, and be
 * cooked after them.
 */
export const retryLateTicketsNow = (): void =>
  changeKitchenRetries((entry) => (allows("hurry", entry) ? { ...entry, nextAttemptAt: 0 } : entry));

/**
 * The order was changed, perhaps at another till, which prints the change and may not know of this ticket: the cook
 * should read both together, not the first ticket minutes later. Gives whether anything waits.
 */
export function retryKitchenPrintsOf(changedId: string): boolean {
  // Some servers may change an outside order when a till asks to print it: that must not lead to the next try.
  const isChange = ({ owned, attempts }: KitchenRetryEntry) => owned || attempts > 0;
  const waiting = queue
    .read()
    .filter((entry) => allows("hurry", entry) && isChange(entry) && ordersOfTicket(entry.order).includes(changedId));

  // Where the printer still does not answer, they are tried on at the same pace as the change.
  for (const { orderId } of waiting) change(orderId, (entry) => ({ ...entry, attempts: -1, nextAttemptAt: 0 }));
  return waiting.length > 0;
}

/**
 * Another restaurant on the same device has other printers, and other cooks. With nobody signed in the printers are
 * still those of the last.
 */
export const isTicketOfRestaurant = (
  { restaurantId }: Pick<KitchenRetryEntry, "restaurantId">,
  current: string | null | undefined,
): boolean => !restaurantId || isSameRestaurant(restaurantId, current ?? null);

/** The late tickets of an order, or of the table that its messages name. */
export const lateTicketsOf = (
  label: string,
  orderIds: readonly string[],
  entries: readonly KitchenRetryEntry[] = readKitchenRetryQueue(),
): KitchenRetryEntry[] =>
  entries.filter(
    (entry) =>
      allows("beMissed", entry) &&
      (entry.label === label || ordersOfTicket(entry.order).some((id) => orderIds.includes(id))),
  );

/**
 * The tickets of the same order or table that wait since before this one. They come out first: a cook who reads that a
 * dish is cancelled, and then its first ticket, makes it all the same. Its guests may have changed tables in between.
 */
export function waitingBefore({ orderId }: Pick<KitchenRetryEntry, "orderId">): KitchenRetryEntry[] {
  const entries = readKitchenRetryQueue();
  const index = entries.findIndex((entry) => entry.orderId === orderId);
  const ticket = entries[index];
  if (!ticket) return [];

  const { label, order, restaurantId } = ticket;
  const earlier = entries.slice(0, index).filter((entry) => entry.restaurantId === restaurantId);
  return lateTicketsOf(label, ordersOfTicket(order), earlier);
}

/**
 * Takes out the restaurant's tickets that nobody waits for any more, and says which ones may be tried now, and those
 * that come before them.
 */
export function takeDueKitchenRetries(
  now: number,
  restaurantId: string | undefined,
): { expired: KitchenRetryEntry[]; due: KitchenRetryEntry[] } {
  const entries = readKitchenRetryQueue().filter((entry) => isTicketOfRestaurant(entry, restaurantId));
  const isExpired = ({ firstFailedAt }: KitchenRetryEntry) => now - firstFailedAt > EXPIRY_MS;
  const expired = entries.filter(isExpired);
  for (const { orderId } of expired) removeKitchenRetry(orderId);
  const waiting = entries.filter((entry) => !isExpired(entry));
  const due = waiting
    .filter(({ nextAttemptAt }) => timeLeft(nextAttemptAt, LONGEST_DELAY_MS, now) === 0)
    .flatMap((entry) => [...waitingBefore(entry), entry].map(({ orderId }) => orderId));

  return { expired, due: waiting.filter(({ orderId }) => due.includes(orderId)) };
}
