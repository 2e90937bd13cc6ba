import { compareTexts } from "@/core/lib/compareTexts";
import { foldText } from "@/core/lib/text";
import { readOrderSearch } from "@/core/orders/service/orderSearch";
import { type Page, pageCount } from "../kernel/paging";
import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import { OPEN_ORDER_STATUSES, type OrderRecord } from "../model";
import { tableNameOf } from "./whereEaten";

export interface OrderSearch {
  search?: string;
  /** A status, ACTIVE for everything still open, or ALL. */
  status?: string;
  origin?: string;
  from?: string;
  to?: string;
  paymentMethod?: string;
  serviceMode?: string;
  userId?: string;
  minTotal?: number;
  maxTotal?: number;
}

// What the history is searched by, in rows of a few words: the orders themselves are a hundred times as long,
// and reading fifty thousand of them would stop every till for seconds.
export const ORDER_SEARCH_SCHEMA = `
CREATE TABLE IF NOT EXISTS order_index (
  restaurant_id TEXT NOT NULL,
  id TEXT NOT NULL,
  at TEXT NOT NULL,
  state TEXT NOT NULL,
  is_kiosk INTEGER NOT NULL,
  source TEXT NOT NULL,
  payment_method TEXT,
  service_mode TEXT NOT NULL,
  user_id TEXT NOT NULL,
  total REAL NOT NULL,
  text TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, id)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS order_index_by_time ON order_index (restaurant_id, at);
CREATE INDEX IF NOT EXISTS order_index_by_state ON order_index (restaurant_id, state);
`;

const words = (order: OrderRecord, tableName: string | undefined): string =>
  foldText(
    [
      order.orderNumber,
      order.displayOrderNumber,
      order.customerName,
      order.customerPhone,
      order.customerPhone?.replace(/\s/g, ""),
      order.customerEmail,
      order.kitchenNote,
      order.user.name,
      tableName && `Table ${tableName}`,
      ...order.items.map((line) => line.productName),
    ]
      .filter(Boolean)
      .join(" "),
  );

export function indexOrder(store: Store, restaurantId: string, order: OrderRecord): void {
  store
    .withSchema(ORDER_SEARCH_SCHEMA)
    .prepare(
      "INSERT OR REPLACE INTO order_index (restaurant_id, id, at, state, is_kiosk, source, payment_method, service_mode, user_id, total, text) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
    )
    .run(
      restaurantId,
      order.id,
      order.createdAt,
      order.status,
      order.kioskId || order.kioskName ? 1 : 0,
      order.source,
      order.paymentMethod ?? null,
      order.serviceMode,
      order.userId,
      order.total,
      words(order, tableNameOf(store, restaurantId, order)),
    );
}

const likeText = (text: string) => `%${foldText(text.trim()).replace(/[\\%_]/g, "\\$&")}%`;
const isTime = (text: string | undefined): text is string => text !== undefined && !Number.isNaN(Date.parse(text));

function conditions(restaurantId: string, query: OrderSearch): { where: string; values: unknown[] } {
  const clauses = ["restaurant_id = ?"];
  const values: unknown[] = [restaurantId];

  const add = (clause: string, ...more: unknown[]) => {
    clauses.push(clause);
    values.push(...more);
  };

  if (query.status === "ACTIVE")
    add(`state IN (${OPEN_ORDER_STATUSES.map(() => "?").join(", ")})`, ...OPEN_ORDER_STATUSES);
  else if (query.status && query.status !== "ALL") add("state = ?", query.status);
  if (isTime(query.from)) add("at >= ?", new Date(query.from).toISOString());
  if (isTime(query.to)) add("at <= ?", new Date(query.to).toISOString());
  if (query.origin === "KIOSK") add("is_kiosk = 1");
  if (query.origin === "MANUAL") add("is_kiosk = 0");
  // What a delivery platform collected has no method of the till's own.
  if (query.paymentMethod === "DELIVERY") add("source = 'DELIVERY'");
  else if (query.paymentMethod) add("payment_method = ?", query.paymentMethod);
  if (query.serviceMode) add("service_mode = ?", query.serviceMode);
  if (query.userId) add("user_id = ?", query.userId);
  if (query.minTotal !== undefined) add("total >= ?", query.minTotal);
  if (query.maxTotal !== undefined) add("total <= ?", query.maxTotal);
  const search = readOrderSearch(query.search ?? "");
  // The number shown to people is the second word of the text.
  if ("number" in search) add("substr(text, instr(text, ' ') + 1) || ' ' LIKE ?", `${search.number} %`);
  // Table 1 is not table 12.
  else if (/^table \d+$/i.test(search.text)) add("text || ' ' LIKE ?", `%${foldText(search.text)} %`);
  else if (search.text) add("text LIKE ? ESCAPE '\\'", likeText(search.text));
  return { where: clauses.join(" AND "), values };
}

const read = (store: Store, restaurantId: string, id: unknown): OrderRecord[] => {
  const row = store.db
    .prepare("SELECT body FROM records WHERE restaurant_id = ? AND kind = 'order' AND id = ?")
    .get(restaurantId, id) as Row | undefined;

  return row ? [JSON.parse(String(row.body)) as OrderRecord] : [];
};

/** So many are sorted in a moment. */
const FEW = 5000;

/** One page of the orders that match, newest first. */
export function findOrders(store: Store, restaurantId: string, query: OrderSearch, part: Page) {
  const db = store.withSchema(ORDER_SEARCH_SCHEMA);
  const { where, values } = conditions(restaurantId, query);

  if (query.search?.trim()) {
    // To read all texts of all years takes a moment, so what is rare is counted, sorted and shown from one reading.
    const found = db.prepare(`SELECT id, at FROM order_index WHERE ${where} LIMIT ${FEW}`).all(...values) as Array<{
      id: string;
      at: string;
    }>;
    const newestFirst = found.sort((a, b) => compareTexts(b.at, a.at) || compareTexts(b.id, a.id));
    const ids = newestFirst.slice(part.offset, part.offset + part.limit);
    if (found.length < FEW)
      return { orders: ids.flatMap(({ id }) => read(store, restaurantId, id)), ...pageCount(found.length, part) };
  }

  const total = Number((db.prepare(`SELECT COUNT(*) AS n FROM order_index WHERE ${where}`).get(...values) as Row).n);
  // In the order of time the whole history would be read for a few orders, such as the open ones.
  const moment = total < FEW ? "+at" : "at";
  const rows = db
    .prepare(`SELECT id FROM order_index WHERE ${where} ORDER BY ${moment} DESC, id DESC LIMIT ? OFFSET ?`)
    .all(...values, part.limit, part.offset) as Row[];

  return { orders: rows.flatMap(({ id }) => read(store, restaurantId, id)), ...pageCount(total, part) };
}

/**
 * The first reading of all texts takes five times as long as later ones: they come from the disk, and memory has to be
 * found for them.
 */
export const readTextsAhead = (store: Store): void =>
  void store.db.prepare("SELECT SUM(length(text)) FROM order_index NOT INDEXED").get();

const PORTION = 200;

/**
 * The orders that match, newest first. They are read in portions: while one long reading lasts, the log of the data
 * file cannot shrink.
 */
export function* eachOrder(store: Store, restaurantId: string, query: OrderSearch): Generator<OrderRecord> {
  const { where, values } = conditions(restaurantId, query);
  const portion = store
    .withSchema(ORDER_SEARCH_SCHEMA)
    .prepare(
      `SELECT id, at FROM order_index WHERE ${where} AND (at, id) < (?, ?) ORDER BY at DESC, id DESC LIMIT ${PORTION}`,
    );

  let last = { at: "~", id: "" };

  for (;;) {
    const rows = portion.all(...values, last.at, last.id) as Array<typeof last>;
    for (const { id } of rows) yield* read(store, restaurantId, id);
    const end = rows.at(-1);
    if (!end || rows.length < PORTION) return;

    last = end;
  }
}
