import { createStore } from "zustand/vanilla";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { compareTexts } from "@/core/lib/compareTexts";
import { asRecords, isRecord, type JsonRecord, storedJson } from "@/core/lib/json";
import { replaceableKey, storage } from "@/core/lib/storage";
import { storedRecords } from "@/core/lib/storedRecords";
import { textFinder } from "@/core/lib/text";
import { onLogout } from "@/core/session/restaurantSession";
import { isClosedStatus, isOlder, type Order, OFFLINE_ORDER_PREFIX } from "../order";
import { isMoneyTaken } from "../orderActs";
import { isDebt, isDeferredUnpaid } from "../orderCapabilities";
import { readOrderSearch } from "./orderSearch";

/** An order as a list holds it after a page of the server. */
export interface OrderPage {
  orders: Order[];
  total: number;
  page: number;
  totalPages: number;
  /** The server did not answer: these are the orders that this till saw last, and their count is no total. */
  isLastSeen: boolean;
}

export interface OrderListFilters {
  /** A status, "ACTIVE" for every open order, or "ALL". */
  status?: string;
  origin?: string;
  /** Further query keys, which win over the others. */
  extra?: object;
}

/** What was heard of orders: how they are now, and which are there no more. */
interface News {
  fresh: readonly Order[];
  gone: ReadonlySet<string>;
}

const NO_NEWS: News = { fresh: [], gone: new Set() };

function addNews(news: News, fresh: readonly Order[], gone?: string): News {
  const isNew = new Set(fresh.map(({ id }) => id));

  return {
    fresh: [...fresh, ...news.fresh.filter(({ id }) => id !== gone && !isNew.has(id))],
    gone: gone === undefined ? news.gone : new Set([...news.gone, gone]),
  };
}

interface Cache {
  key: string;
  limit: number;
  /** How long its changes gather before they are stored. */
  delayMs: number;
  keeps: (order: Order) => boolean;
  /** What stays however much is sold after it: a plain server tells of its latest orders alone. */
  keepsBeyond?: (order: Order) => boolean;
  /** What this window last read or wrote: parsing hundreds of orders at every event would be felt at the till. */
  text?: string;
  orders?: Order[] | undefined;
  /** What this window has changed and not stored yet. */
  changes?: (News & { timer: ReturnType<typeof setTimeout> }) | undefined;
}

/**
 * The lists are hundreds of kilobytes, the history megabytes, and storing them holds up every touch meanwhile. Their
 * changes gather, are seen by this window at once, and are stored together: not at each order that the kitchen moves,
 * nor after each sale, when the next customer is already being served.
 */
const active: Cache = {
  key: "caisse_active_orders_cache",
  limit: 250,
  delayMs: 5_000,
  keeps: (order) => !isClosedStatus(order.status),
  keepsBeyond: isDeferredUnpaid,
};
const history: Cache = {
  key: replaceableKey("caisse_history_orders_cache"),
  limit: 1000,
  delayMs: 15_000,
  keeps: () => true,
};

/**
 * The orders that customers owe, as far as this till has seen it. A plain server tells of its latest orders alone: each
 * of these is asked about until it is seen paid, also after a sign-out.
 */
const debts = storedRecords(
  "caisse_debts",
  (id): id is string => typeof id === "string",
  (id) => id,
);

export const readDebts = debts.read;

function noteDebts(orders: readonly Order[], gone?: string): void {
  const known = new Set(debts.read());
  const news = orders.filter((order) => isDebt(order) !== known.has(order.id));
  if (news.length === 0 && !(gone && known.has(gone))) return;

  const changed = new Set([gone, ...news.map(({ id }) => id)]);
  debts.write([...[...known].filter((id) => !changed.has(id)), ...news.filter(isDebt).map(({ id }) => id)]);
}

const isOrder = ({ id, createdAt, items }: JsonRecord): boolean =>
  typeof id === "string" && typeof createdAt === "string" && Array.isArray(items) && items.every(isRecord);

function readStored(cache: Cache): Order[] {
  const text = storage.get(cache.key) ?? "";
  if (cache.orders && cache.text === text) return cache.orders;

  cache.text = text;
  cache.orders = asRecords(storage.getJson(cache.key)).filter(isOrder) as unknown as Order[];
  return cache.orders;
}

const newestFirst = (a: Order, b: Order): number => compareTexts(b.createdAt, a.createdAt);

/** Of several copies of an order the first is kept, so callers put the new ones in front. */
function arrange({ keeps, keepsBeyond, limit }: Cache, orders: readonly Order[]): Order[] {
  const byId = new Map<string, Order>();
  for (const order of orders) if (!byId.has(order.id)) byId.set(order.id, order);
  const kept = [...byId.values()].filter(keeps).sort(newestFirst);
  return kept.filter((order, index) => index < limit || keepsBeyond?.(order));
}

/** Nearly every order is written again as it was. */
const texts = new WeakMap<Order, string>();

function textOf(order: Order): string {
  const text = texts.get(order) ?? storedJson(order);
  texts.set(order, text);
  return text;
}

function store(cache: Cache, orders: readonly Order[]): Order[] {
  const kept = arrange(cache, orders);
  const text = `[${kept.map(textOf).join(",")}]`;

  const isStored = storage.get(cache.key) === text || storage.set(cache.key, text);
  // A device without room still has the former list: this page goes by what it has heard since.
  cache.text = isStored ? text : (storage.get(cache.key) ?? "");
  cache.orders = kept;
  return kept;
}

const read = (cache: Cache): Order[] => {
  const stored = readStored(cache);
  const { changes } = cache;
  return changes ? arrange(cache, [...changes.fresh, ...stored.filter(({ id }) => !changes.gone.has(id))]) : stored;
};

function forgetChanges(cache: Cache): void {
  clearTimeout(cache.changes?.timer);
  cache.changes = undefined;
}

function storeChanges(cache: Cache): void {
  if (cache.changes) store(cache, read(cache));
  forgetChanges(cache);
}

/** The orders that the history does not hold as they are: every start brings hundreds that it knows. */
function unknownOrders(orders: readonly Order[]): readonly Order[] {
  const known = new Map(read(history).map((order) => [order.id, order]));

  return orders.filter((order) => {
    const stored = known.get(order.id);
    return stored?.updatedAt !== order.updatedAt || stored.status !== order.status;
  });
}

/** The latest reading of the server's open orders, until it has ended, and what was heard since it began. */
let reading: { news: News } | undefined;

/** Grows whenever this till hears of orders. */
export const heardOrders = createStore(() => ({ count: 0 }));
const countHeard = () => heardOrders.setState(({ count }) => ({ count: count + 1 }));

function change(cache: Cache, fresh: readonly Order[], gone?: string): void {
  const timer = cache.changes?.timer ?? setTimeout(() => storeChanges(cache), cache.delayMs);
  cache.changes = { ...addNews(cache.changes ?? NO_NEWS, fresh, gone), timer };
  if (cache === history) noteDebts(fresh, gone);
  else if (reading) reading.news = addNews(reading.news, fresh, gone);
  countHeard();
}

globalThis.addEventListener?.("pagehide", () => [active, history].forEach(storeChanges));
// The next restaurant must not find the orders of the last one.
onLogout(() => {
  reading = undefined;

  for (const cache of [active, history]) {
    forgetChanges(cache);
    cache.orders = undefined;
  }
});

/** The latest orders, whatever has become of them, as this till last heard of each. */
export const readLatestOrders = (): readonly Order[] => read(history);

export const readActiveOrdersCache = (): Order[] => [...read(active)];

/** Whatever is not paid: what was handed over is no open order any more, and its guests may still sit there. */
export const readUnpaidOrders = (): Order[] =>
  [...read(active), ...read(history).filter(({ status }) => status === "COMPLETED")].filter(
    ({ paymentStatus }) => !isMoneyTaken(paymentStatus),
  );

export const cachedOrder = (orderId: string): Order | undefined =>
  [...read(active), ...read(history)].find(({ id }) => id === orderId);

/**
 * Puts orders at the head of both caches. What else they hold stays: an order that is now closed leaves the open ones.
 */
function putFirst(orders: readonly Order[]): void {
  if (orders.length === 0) return;
  change(active, orders);
  change(history, orders);
  // Only this device knows of a sale that it made without the server.
  if (orders.some(({ id }) => id.startsWith(OFFLINE_ORDER_PREFIX))) storeChanges(active);
}

/** Gives back the same order. */
export function cacheOrder(order: Order): Order {
  putFirst([order]);
  return order;
}

/**
 * The same with a page of the server. What was heard of an order since it was asked for is newer: a table that has just
 * paid would be asked again.
 */
export function cacheOrders(orders: readonly Order[]): void {
  const known = new Map(read(history).map((order) => [order.id, order]));

  putFirst(
    orders.filter((order) => {
      const now = known.get(order.id);
      return !now || !isOlder(order, now);
    }),
  );
}

/** Swaps a local order for the one the server made of it. */
export function replaceCachedOrder(oldId: string, order: Order): void {
  change(active, [order], oldId);
  storeChanges(active);
  change(history, [order], oldId);
}

/** The server has it no more. */
export function forgetOrder(id: string): void {
  change(active, [], id);
  change(history, [], id);
}

export function mergeHistoryCache(orders: readonly Order[]): void {
  const fresh = unknownOrders(orders);
  if (fresh.length > 0) change(history, fresh);
}

/**
 * Reads the server's full list of open orders, and gives it back with the sales that wait in the offline queue. What is
 * heard of an order meanwhile may be newer than the list: a table that has just paid would be asked again.
 */
export async function refreshActiveOrdersCache(readList: () => Promise<readonly Order[]>): Promise<Order[]> {
  const own = { news: NO_NEWS };
  reading = own;

  try {
    const listed = await readList();
    // A younger list is on its way, or somebody has signed out: the next restaurant must not find these.
    if (reading !== own) return [...listed];

    const { fresh: heard, gone } = own.news;
    const newest = listed.filter(
      (order) => !gone.has(order.id) && !heard.some((now) => now.id === order.id && !isOlder(now, order)),
    );

    mergeHistoryCache(newest);
    forgetChanges(active);
    const offline = readStored(active).filter(({ id }) => id.startsWith(OFFLINE_ORDER_PREFIX));
    const open = store(active, [...newest, ...heard, ...offline]);
    countHeard();
    return [...open];
  } finally {
    if (reading === own) reading = undefined;
  }
}

/** The page that the history list would have got from the server, as far as this till remembers it. */
export function queryCachedOrders(
  page: number,
  limit: number,
  search?: string,
  { status, origin }: OrderListFilters = {},
): OrderPage {
  const wanted = readOrderSearch(search ?? "");
  const isFound = textFinder("text" in wanted ? wanted.text : "");

  const matches = (order: Order): boolean => {
    if (status && status !== "ALL" && order.status !== status) return false;

    const isKiosk = Boolean(order.kioskId || order.kioskName);
    const otherOrigin = isKiosk ? "MANUAL" : "KIOSK";
    if (origin === otherOrigin) return false;
    if ("number" in wanted) return Number(getDisplayOrderNumber(order)) === Number(wanted.number);

    return [
      String(order.orderNumber),
      order.displayOrderNumber,
      order.status,
      order.customerName,
      order.kitchenNote,
      order.tableName && `Table ${order.tableName}`,
      ...order.items.map((item) => item.name),
    ].some(isFound);
  };

  const found = read(history).filter(matches);
  const totalPages = Math.max(1, Math.ceil(found.length / limit));
  const shown = Math.min(Math.max(1, page), totalPages);

  return {
    orders: found.slice((shown - 1) * limit, shown * limit),
    total: found.length,
    page: shown,
    totalPages,
    isLastSeen: true,
  };
}
