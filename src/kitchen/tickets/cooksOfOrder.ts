import { createStore } from "zustand/vanilla";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { onSaleSent } from "@/core/connection/sentSales";
import { isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { storedRecords } from "@/core/lib/storedRecords";
import { timeLeft } from "@/core/lib/wait";
import { onDishesMoved } from "@/core/orders/movedDishes";
import { offlineOrderNumber } from "@/core/orders/offlineOrder";
import type { DishPapers, Order, PaperPlace } from "@/core/orders/order";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";

type KitchenTicketOrders = Pick<KitchenOrder, "id" | "changedOrderIds">;

export interface KitchenPaper {
  /** The products that its reader has to make. */
  dishes: readonly string[];
  /** Null while it waits for its printer. */
  place: PaperPlace | null;
}

/** A dish that the cooks are to begin later: a paper of this till says in how many minutes. */
export interface TimedDish {
  lineId: string;
  productId: string;
  minutes: number;
  /** By this device's clock. */
  toldAt: number;
  /** From when the server counts them, by its own. */
  since: string;
}

/** What the cooks have of an order, as far as this till knows. Everything else that follows an order asks here. */
interface CooksOfOrder {
  orderId: string;
  /** Its papers by ticket, the one that was printed last at the end. */
  papers: Readonly<Record<string, readonly KitchenPaper[]>>;
  /** A sale of an outage is another order at the server, with another number. */
  soldAs?: { id: string; number: string };
  /** The orders that some of its dishes went to, at other tables. */
  movedTo: readonly string[];
  /** The lines that were given back here: a plain server does not say which. */
  takenBack: readonly string[];
  /** They wait for a paper that calls for them. */
  timed?: readonly TimedDish[];
  /**
   * Since when a customer elsewhere waits for it, by this device's clock: if it is cancelled there, this till tells
   * the cooks.
   */
  awaitedSince?: number;
}

const isCooksOfOrder = (value: unknown): value is CooksOfOrder =>
  isRecord(value) && typeof value.orderId === "string" && isRecord(value.papers) && Array.isArray(value.takenBack);
const MINUTE_MS = 60_000;
const KEY = keptKey("caisse_cooks_of_orders");
const orders = storedRecords(KEY, isCooksOfOrder, ({ orderId }) => orderId, { most: 300 });

/** Read once for each change: with many tickets late, the queue asks hundreds of times. */
let last: { stored: string | null; orders: readonly CooksOfOrder[] } | undefined;
orders.watch(() => (last = undefined));

function knownOrders(): readonly CooksOfOrder[] {
  const stored = storage.get(KEY);
  if (last?.stored !== stored) last = { stored, orders: orders.read() };
  return last.orders;
}

const cooksOf = (orderId: string, known = knownOrders()): CooksOfOrder =>
  known.find((order) => order.orderId === orderId) ?? { orderId, papers: {}, movedTo: [], takenBack: [] };
const note = (orderId: string, changes: Partial<CooksOfOrder>): void =>
  void orders.put({ ...cooksOf(orderId), ...changes });

onSaleSent((localId, order) => note(localId, { soldAs: { id: order.id, number: getDisplayOrderNumber(order) } }));
onDishesMoved((from, to) => note(from, { movedTo: [...cooksOf(from).movedTo, to] }));

/** The orders that have an order's dishes by now. Some may have gone to another table and back. */
export function ordersNow(orderId: string, known = knownOrders()): string[] {
  const reached = new Set([orderId]);

  for (const id of reached) {
    const { soldAs, movedTo } = cooksOf(id, known);
    for (const next of soldAs ? [soldAs.id, ...movedTo] : movedTo) reached.add(next);
  }

  return [...reached].filter((id) => !cooksOf(id, known).soldAs);
}

/** The orders whose dishes a ticket sends or changes. */
export const ordersOfTicket = ({ id, changedOrderIds = [id] }: KitchenTicketOrders): string[] =>
  changedOrderIds.flatMap((orderId) => ordersNow(orderId));

/** The number that the server has given to a sale of an outage. The staff finds it by that one. */
export const numberSince = (orderId: string): string | undefined => cooksOf(orderId).soldAs?.number;

/**
 * The number on the ticket of such a sale. The cooks never see the server's: they look for what is called for, changed
 * or cancelled among the tickets that they have.
 */
export function firstTicketNumber(orderId: string): string | undefined {
  const sale = knownOrders().find(({ soldAs }) => soldAs?.id === orderId);
  return sale && getDisplayOrderNumber({ orderNumber: offlineOrderNumber(sale.orderId) });
}

/** Writes down where papers of a ticket came out, and which ones still wait. */
export function notePapers({ id, changedOrderIds = [id] }: KitchenTicketOrders, papers: readonly KitchenPaper[]): void {
  for (const orderId of changedOrderIds) {
    const { [id]: noted = [], ...others } = cooksOf(orderId).papers;
    const all = [...noted.filter(({ place }) => place), ...papers].filter(({ dishes }) => dishes.length > 0);
    const distinct = new Map(all.map((paper) => [JSON.stringify(paper), paper]));
    if (all.length > 0) note(orderId, { papers: { ...others, [id]: [...distinct.values()] } });
  }
}

function byDish(papers: readonly KitchenPaper[]): DishPapers {
  const places: Record<string, Array<PaperPlace | null>> = {};
  for (const { dishes, place } of papers) for (const dish of dishes) (places[dish] ??= []).push(place);
  return places;
}

/** Where the papers of an order's dishes are. Of one that was ordered again, the last is the likeliest to go next. */
export function papersOf(orderId: string): DishPapers {
  const known = knownOrders();
  const tickets = known
    .filter((order) => ordersNow(order.orderId, known).includes(orderId))
    .flatMap(({ papers }) => Object.values(papers));

  return Object.assign({}, ...tickets.map(byDish)) as DishPapers;
}

/** Whether this till has printed the order's ticket, if only for some cooks: one more is a reprint, and says so. */
export const isTicketOut = (orderId: string): boolean =>
  knownOrders().some(
    ({ orderId: id, soldAs, papers }) =>
      [id, soldAs?.id].includes(orderId) && Boolean(papers[id]?.some(({ place }) => place)),
  );

/** After that, an order's number may be another customer's, whose dishes the cooks would leave. */
const SAME_NUMBER_MS = 12 * 60 * MINUTE_MS;

export const awaitedOrders = (): string[] =>
  knownOrders().flatMap(({ orderId, awaitedSince = 0 }) => (Date.now() - awaitedSince < SAME_NUMBER_MS ? orderId : []));

export const noteAwaited = (orderId: string): void => note(orderId, { awaitedSince: Date.now() });

export function endAwaited(orderId: string): void {
  if (cooksOf(orderId).awaitedSince) note(orderId, { awaitedSince: 0 });
}

/** How many lines of each order were given back here. Whoever shows what is to be made follows it. */
const countTakenBack = (): Readonly<Record<string, number>> =>
  Object.fromEntries(knownOrders().map(({ orderId, takenBack }) => [orderId, takenBack.length]));

export const takenBackStore = createStore(countTakenBack);
orders.watch(() => takenBackStore.setState(countTakenBack(), true));

export const keepTakenBack = ({ id }: Order, lineIds: readonly string[]): void =>
  note(id, { takenBack: [...cooksOf(id).takenBack, ...lineIds] });

/**
 * A paper of this order comes out here: it tells the cooks from when on they are to make its dishes. A dish that has
 * left the order may be at another table.
 */
export function noteTimes({ id, items }: Pick<Order, "id" | "items">, since: string): void {
  const { timed: known = [] } = cooksOf(id);
  let timed = known;

  for (const { id: lineId, menuItemId: productId, isHeld, wanted, wantedIn: minutes } of items) {
    const former = timed.find((dish) => dish.lineId === lineId);
    const isKnown = former !== undefined && former.since === since && former.minutes === minutes;
    if (isKnown || (isHeld && !wanted)) continue;

    if (former) timed = timed.filter((dish) => dish !== former);
    if (minutes) timed = [...timed, { lineId, productId, minutes, toldAt: Date.now(), since }];
  }

  if (timed !== known) note(id, { timed });
}

/** With other options a dish is another line of the order. It is wanted when it was. */
export function noteNewLine(orderId: string, formerId: string, lineId: string): void {
  const { timed = [] } = cooksOf(orderId);
  if (timed.some((dish) => dish.lineId === formerId))
    note(orderId, { timed: timed.map((dish) => (dish.lineId === formerId ? { ...dish, lineId } : dish)) });
}

/** The dishes whose time has come, by the order of their ticket. */
export const timesUp = (): Array<{ orderId: string; dishes: TimedDish[] }> =>
  knownOrders().flatMap(({ orderId, timed = [] }) => {
    const dishes = timed.filter(
      ({ toldAt, minutes }) => timeLeft(toldAt + minutes * MINUTE_MS, minutes * MINUTE_MS) === 0,
    );

    return dishes.length > 0 ? [{ orderId, dishes }] : [];
  });

/** They were called for, or nobody wants them any more. */
export function endTimes(orderId: string, dishes: readonly TimedDish[]): void {
  const { timed = [] } = cooksOf(orderId);
  note(orderId, { timed: timed.filter(({ lineId }) => !dishes.some((dish) => dish.lineId === lineId)) });
}

/** The order with the dishes that somebody still has to make: whoever reads another on a ticket cooks it. */
export function withoutTakenBack(order: Order): Order {
  const gone = new Set([...(order.refundedItemIds ?? []), ...cooksOf(order.id).takenBack]);
  return gone.size > 0 ? { ...order, items: order.items.filter(({ id }) => !gone.has(id)) } : order;
}
