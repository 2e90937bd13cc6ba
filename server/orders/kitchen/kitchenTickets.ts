import { numberWithDay } from "@/core/business/displayOrderNumber";
import type { PaperLine } from "@/core/kitchen/changePaper";
import { onTicketOf } from "@/core/kitchen/ticketTable";
import type { Call } from "../../kernel/api";
import type { Kind, Store } from "../../kernel/store";
import type { OrderRecord } from "../../model";
import { businessDate } from "../numbers";
import type { Desk } from "../rights/desk";
import { leavesChanges } from "../saidByTill";
import { ticketTableOf, whereEaten } from "../whereEaten";
import { kitchenPaper } from "./kitchenPaper";
import { CLAIM_MS, mayEnd } from "./kitchenPrints";

/** A ticket that no till prints by itself: what a waiter ordered, and every change of what the kitchen has. */
export interface KitchenTicketRecord {
  id: string;
  ticket: {
    /** What stands on top: the table, or the number of the order. */
    label: string;
    covers?: number;
    kind: string;
    reason?: string;
    /** Of an order without a table. */
    orderNumber?: string;
    serviceMode?: OrderRecord["serviceMode"];
    source?: string;
    /** Of the whole order. A ticket of a table may be of several. */
    kitchenNote?: string;
    lines: Array<{
      productId?: string;
      categoryId: string | null;
      name: string;
      quantity: number;
      options?: unknown[];
      orderNumber?: string;
      calls?: string;
      orderId?: string;
    }>;
  };
  /** The till that prints it, or has. */
  claimedBy: string | null;
  /** Absent: the till does not say when the ticket is out, and counts as having printed it. */
  claimedAt?: string;
  /** When such a till took it. It gives back at once what none of its printers takes. */
  presumedAt?: string;
  printedAt?: string;
  returnedBy?: string[];
  /** A change: others of the same table or order that come at once go on the same ticket. */
  about?: string;
  grownAt?: string;
  createdAt: string;
}

const WAITING = "waiting";
/** Nobody cooks this morning what was ordered last night: older tickets are for people to look up. */
const PRINTABLE_MS = 2 * 3_600_000;
/**
 * After this time, the till that has the ticket may take it again: its page was closed, or the answer was lost. Before,
 * it is a second window of that till that asks, and the first one is printing.
 */
const SAME_TILL_MS = 10_000;
/** What a waiter changes at a table reaches the back end dish by dish, each within this time of the last. */
const TOGETHER_MS = 2000;
const LONGEST_MS = 30_000;

const isPrinted = ({ claimedBy, claimedAt, printedAt }: KitchenTicketRecord): boolean =>
  printedAt !== undefined || (claimedBy !== null && claimedAt === undefined);

const ago = (now: Date, ms: number): string => new Date(now.getTime() - ms).toISOString();

export class KitchenTickets {
  private readonly kind: Kind<KitchenTicketRecord>;

  constructor(store: Store) {
    this.kind = store.kind<KitchenTicketRecord>("waiter-ticket", {
      state: (ticket) => (isPrinted(ticket) ? null : WAITING),
      label: "Bon cuisine",
    });
  }

  add(restaurantId: string, now: Date, ticket: KitchenTicketRecord["ticket"], about?: string): KitchenTicketRecord {
    return this.kind.create(restaurantId, {
      ticket,
      claimedBy: null,
      ...(about ? { about } : {}),
      createdAt: now.toISOString(),
    });
  }

  /** Puts lines on the ticket of the same moment, before any till has it: one that gave it back asks no more. */
  extend(restaurantId: string, now: Date, about: string, lines: readonly PaperLine[]): KitchenTicketRecord | undefined {
    const recent = this.kind.list(restaurantId, { state: WAITING, from: ago(now, LONGEST_MS) });
    const open = recent.find(
      (ticket) =>
        ticket.about === about &&
        ticket.claimedBy === null &&
        ticket.returnedBy === undefined &&
        (ticket.grownAt ?? ticket.createdAt) >= ago(now, TOGETHER_MS),
    );

    return (
      open &&
      this.kind.patch(restaurantId, open.id, {
        grownAt: now.toISOString(),
        ticket: { ...open.ticket, lines: [...open.ticket.lines, ...lines] },
      })
    );
  }

  /**
   * A till has printed the call for this held line itself: it leaves the ticket that no till has taken. Whether there
   * was one.
   */
  withdrawCall(restaurantId: string, now: Date, lineId: string): boolean {
    const waiting = this.kind.list(restaurantId, { state: WAITING, from: ago(now, PRINTABLE_MS) });
    const open = waiting.find(
      ({ claimedBy, ticket }) => claimedBy === null && ticket.lines.some(({ calls }) => calls === lineId),
    );

    if (!open) return false;

    const lines = open.ticket.lines.filter(({ calls }) => calls !== lineId);
    this.kind.patch(
      restaurantId,
      open.id,
      lines.length > 0 ? { ticket: { ...open.ticket, lines } } : { printedAt: now.toISOString() },
    );
    return true;
  }

  /**
   * What still has to be printed. A till may be printing some of it now: `claim` says so, and whoever asks again later
   * learns whether it came out.
   */
  waiting(restaurantId: string, now: Date): string[] {
    return this.kind.list(restaurantId, { state: WAITING, from: ago(now, PRINTABLE_MS) }).map(({ id }) => id);
  }

  /** Those that no till has taken: nobody in the kitchen knows of them, and somebody has to say what they say. */
  untaken(restaurantId: string, now: Date): Array<{ id: string; lines: KitchenTicketRecord["ticket"]["lines"] }> {
    return this.kind
      .list(restaurantId, { state: WAITING, from: ago(now, PRINTABLE_MS) })
      .flatMap(({ id, claimedBy, ticket: { lines } }) => (claimedBy === null ? [{ id, lines }] : []));
  }

  claim({ restaurantId, now, request, params, ...call }: Call) {
    const record = this.kind.get(restaurantId, params.id ?? "");
    if (isPrinted(record))
      return {
        granted: false,
        alreadyPrinted: record.presumedAt === undefined || record.presumedAt < ago(now, SAME_TILL_MS),
      };

    const till = tillOf(call);
    const age = now.getTime() - Date.parse(record.claimedAt ?? "");
    if (record.claimedBy !== null && age < (record.claimedBy === till ? SAME_TILL_MS : CLAIM_MS))
      return { granted: false, alreadyPrinted: false };

    this.kind.patch(restaurantId, record.id, {
      claimedBy: till,
      [leavesChanges(request) ? "claimedAt" : "presumedAt"]: now.toISOString(),
    });
    return { granted: true, ticket: record.ticket, at: record.createdAt };
  }

  release({ restaurantId, params, ...call }: Call): void {
    const { claimedAt: _at, presumedAt: _presumed, ...record } = this.kind.get(restaurantId, params.id ?? "");
    // A till may only give back what it took: another one may be printing the ticket right now.
    const till = tillOf(call);
    if (record.claimedBy === till && record.printedAt === undefined)
      this.kind.put(restaurantId, {
        ...record,
        claimedBy: null,
        returnedBy: [...new Set(record.returnedBy).add(till)],
      });
  }

  done({ restaurantId, now, params, ...call }: Call): void {
    const record = this.kind.get(restaurantId, params.id ?? "");
    if (!isPrinted(record) && mayEnd(record, tillOf(call)))
      this.kind.patch(restaurantId, record.id, { claimedBy: tillOf(call), printedAt: now.toISOString() });
  }
}

const tillOf = ({ session }: Pick<Call, "session">): string => session.deviceId ?? session.account.id;

/**
 * What stands on the ticket for where the dishes go, and what the next changes of the same place have in common with
 * it.
 */
function placeOf(
  desk: Desk,
  order: OrderRecord,
): { about: string; label: string; covers?: number; orderNumber?: string; kitchenNote?: string } {
  const { table, covers } = whereEaten(desk, order);
  const { id, displayOrderNumber, createdAt, kitchenNote } = order;
  const dayOf = (moment: Date) => businessDate(desk, moment);
  const orderNumber = numberWithDay(displayOrderNumber, dayOf(new Date(createdAt)), dayOf(desk.now));
  if (!table) return { about: id, label: `#${orderNumber}`, orderNumber, ...(kitchenNote ? { kitchenNote } : {}) };
  return { about: `table ${table}`, label: table, ...(covers ? { covers } : {}) };
}

/** Tells the kitchen what has changed of an order that it has. Some till with a printer there takes the ticket. */
export function tellKitchen(desk: Desk, before: OrderRecord, after: OrderRecord, reason?: string): void {
  if (desk.isPrintedAtTill) return;

  const ticketTable = ticketTableOf(desk, after);
  const hasMoved = whereEaten(desk, after).table !== ticketTable;
  const lines = onTicketOf(hasMoved ? ticketTable : undefined, kitchenPaper(desk, before, after, reason)).map(
    (line) => ({
      ...line,
      orderNumber: after.displayOrderNumber,
      orderId: after.id,
    }),
  );

  if (lines.length === 0) return;

  const { restaurantId, now } = desk;
  const tickets = new KitchenTickets(desk.store);
  const { serviceMode, source } = after;
  const { about, ...place } = placeOf(desk, after);
  const { id } =
    tickets.extend(restaurantId, now, about, lines) ??
    tickets.add(restaurantId, now, { ...place, kind: "MODIFICATION", serviceMode, source, lines }, about);

  // The till where it was changed says so when no other one prints it.
  desk.emit("table-bill:kitchen-ticket", {
    eventId: id,
    mayGrow: true,
    place: place.label,
    orderId: after.id,
    changedAt: desk.deviceId ?? null,
  });
}
