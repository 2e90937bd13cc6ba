import type { Row } from "../kernel/database";
import type { Store } from "../kernel/store";
import { OPEN_ORDER_STATUSES, type OrderRecord } from "../model";
import { foldText } from "./wire";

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

const field = (name: string) => `json_extract(body, '$.${name}')`;
const likeText = (text: string) => `%${foldText(text.trim()).replace(/[\\%_]/g, "\\$&")}%`;

const isTime = (text: string | undefined): text is string => text !== undefined && !Number.isNaN(Date.parse(text));

/** Filters in the data file: a history of fifty thousand orders must not be read whole for one page of it. */
function conditions(restaurantId: string, query: OrderSearch): { where: string; values: unknown[] } {
  const clauses = ["restaurant_id = ?", "kind = 'order'"];
  const values: unknown[] = [restaurantId];
  const add = (clause: string, ...more: unknown[]) => {
    clauses.push(clause);
    values.push(...more);
  };
  if (query.status === "ACTIVE") add(`state IN (${OPEN_ORDER_STATUSES.map(() => "?").join(", ")})`, ...OPEN_ORDER_STATUSES);
  else if (query.status && query.status !== "ALL") add("state = ?", query.status);
  if (isTime(query.from)) add("at >= ?", new Date(query.from).toISOString());
  if (isTime(query.to)) add("at <= ?", new Date(query.to).toISOString());
  if (query.origin === "KIOSK") clauses.push(`(${field("kioskId")} IS NOT NULL OR ${field("kioskName")} IS NOT NULL)`);
  if (query.origin === "MANUAL") clauses.push(`${field("kioskId")} IS NULL AND ${field("kioskName")} IS NULL`);
  // What a delivery platform collected has no method of the till's own.
  if (query.paymentMethod === "DELIVERY") clauses.push(`${field("source")} = 'DELIVERY'`);
  else if (query.paymentMethod) add(`${field("paymentMethod")} = ?`, query.paymentMethod);
  if (query.serviceMode) add(`${field("serviceMode")} = ?`, query.serviceMode);
  if (query.userId) add(`${field("userId")} = ?`, query.userId);
  if (query.minTotal !== undefined) add(`${field("total")} >= ?`, query.minTotal);
  if (query.maxTotal !== undefined) add(`${field("total")} <= ?`, query.maxTotal);
  if (query.search?.trim()) add(`${field("searchText")} LIKE ? ESCAPE '\\'`, likeText(query.search));
  return { where: clauses.join(" AND "), values };
}

const read = (rows: unknown[]): OrderRecord[] => (rows as Row[]).map((row) => JSON.parse(String(row.body)) as OrderRecord);

/** One page of the orders that match, newest first. */
export function findOrders(store: Store, restaurantId: string, query: OrderSearch, page: number, limit: number) {
  const { where, values } = conditions(restaurantId, query);
  const total = Number((store.db.prepare(`SELECT COUNT(*) AS n FROM records WHERE ${where}`).get(...values) as Row).n);
  const rows = store.db.prepare(`SELECT body FROM records WHERE ${where} ORDER BY at DESC, id DESC LIMIT ? OFFSET ?`).all(...values, limit, (page - 1) * limit);
  return { orders: read(rows), total, page, totalPages: Math.max(1, Math.ceil(total / limit)) };
}

export function* eachOrder(store: Store, restaurantId: string, query: OrderSearch): Generator<OrderRecord> {
  const { where, values } = conditions(restaurantId, query);
  for (const row of store.db.prepare(`SELECT body FROM records WHERE ${where} ORDER BY at DESC, id DESC`).iterate(...values)) yield* read([row]);
}
