import { foldText } from "@/core/lib/text";
import type { Row } from "../kernel/row";
import { type Page, pageCount } from "../kernel/paging";
import type { Store } from "../kernel/store";
import { type CustomerRecord, phoneDigits } from "../model/customers";

// What customers are found by, in rows of a few words: to read twenty thousand whole records at every key that
// somebody types would stop every till.
export const CUSTOMER_SEARCH_SCHEMA = `
CREATE TABLE IF NOT EXISTS customer_index (
  restaurant_id TEXT NOT NULL,
  id TEXT NOT NULL,
  at TEXT NOT NULL,
  source TEXT NOT NULL,
  orders INTEGER NOT NULL,
  name TEXT NOT NULL,
  email TEXT,
  digits TEXT,
  PRIMARY KEY (restaurant_id, id)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS customer_index_by_time ON customer_index (restaurant_id, at);
CREATE INDEX IF NOT EXISTS customer_index_by_email ON customer_index (restaurant_id, email);
CREATE INDEX IF NOT EXISTS customers_by_postal_code ON records (restaurant_id, json_extract(body, '$.postalCode')) WHERE kind = 'customer';
`;

export function indexCustomer(store: Store, restaurantId: string, { id, createdAt, acquisitionSource, orderCount, name, email, phone }: CustomerRecord): void {
  store
    .withSchema(CUSTOMER_SEARCH_SCHEMA)
    .prepare("INSERT OR REPLACE INTO customer_index (restaurant_id, id, at, source, orders, name, email, digits) VALUES (?, ?, ?, ?, ?, ?, ?, ?)")
    .run(restaurantId, id, createdAt, acquisitionSource, orderCount, foldText(name), email && foldText(email), phoneDigits(phone));
}

/** For data files that were written before there was an index. */
export function indexOldCustomers(store: Store): void {
  const db = store.withSchema(CUSTOMER_SEARCH_SCHEMA);
  const missing = "FROM records r WHERE kind = 'customer' AND NOT EXISTS (SELECT 1 FROM customer_index i WHERE i.restaurant_id = r.restaurant_id AND i.id = r.id)";
  const rows = db.prepare(`SELECT restaurant_id, body ${missing}`).all() as Row[];
  if (rows.length === 0) return;
  store.transaction(() => rows.forEach(({ restaurant_id: restaurantId, body }) => indexCustomer(store, String(restaurantId), JSON.parse(String(body)) as CustomerRecord)));
}

/** Without the leading zero or the country's prefix: "06 12…" and "+33 6 12…" are one number. */
const subscriberDigits = (typed: string) => (phoneDigits(typed.trim().replace(/^(\+|00)\s*33/, "0")) ?? "").slice(-9).replace(/^0+/, "");

const BY_POSTAL_CODE = "id IN (SELECT id FROM records WHERE kind = 'customer' AND restaurant_id = ? AND json_extract(body, '$.postalCode') = ?)";

const containing = (text: string) => `%${text.replace(/[\\%_]/g, "\\$&")}%`;

export interface CustomerSearch {
  search?: string | undefined;
  source?: string | undefined;
}

function conditions(restaurantId: string, { search = "", source }: CustomerSearch): { where: string; values: unknown[] } {
  const words = foldText(search).split(/\s+/).filter(Boolean);
  const digits = /^[\d\s.+()-]+$/.test(search) ? subscriberDigits(search) : "";
  const postalCode = /^\d{4,6}$/.test(search.trim()) ? search.trim() : "";
  const byWords = words.map(() => "(name || ' ' || COALESCE(email, '')) LIKE ? ESCAPE '\\'").join(" AND ") || "1";
  return {
    where: `restaurant_id = ?${source ? " AND source = ?" : ""} AND (${byWords}${digits ? " OR digits LIKE ?" : ""}${postalCode ? ` OR ${BY_POSTAL_CODE}` : ""})`,
    values: [restaurantId, ...(source ? [source] : []), ...words.map(containing), ...(digits ? [`%${digits}%`] : []), ...(postalCode ? [restaurantId, postalCode] : [])],
  };
}

/** One page of the customers whose name, e-mail or number holds what was typed, or who live under that postal code, who comes most often first; without a search the newest first. */
export function findCustomers(store: Store, restaurantId: string, query: CustomerSearch, part: Page) {
  const db = store.withSchema(CUSTOMER_SEARCH_SCHEMA);
  const { where, values } = conditions(restaurantId, query);
  const total = Number((db.prepare(`SELECT COUNT(*) AS n FROM customer_index WHERE ${where}`).get(...values) as Row).n);
  const order = query.search?.trim() ? "orders DESC, name, id" : "at DESC, id DESC";
  const rows = db.prepare(`SELECT id FROM customer_index WHERE ${where} ORDER BY ${order} LIMIT ? OFFSET ?`).all(...values, part.limit, part.offset) as Row[];
  return { ids: rows.map(({ id }) => String(id)), ...pageCount(total, part) };
}

/** Whether another customer has this number or this address. */
export function isContactTaken(store: Store, restaurantId: string, { phone, email }: Partial<Pick<CustomerRecord, "phone" | "email">>, exceptId = ""): boolean {
  const db = store.withSchema(CUSTOMER_SEARCH_SCHEMA);
  const digits = phoneDigits(phone);
  const hasNumber = digits && db.prepare("SELECT 1 FROM records INDEXED BY records_by_ref WHERE kind = 'customer' AND ref = ? AND restaurant_id = ? AND id <> ?").get(digits, restaurantId, exceptId);
  const hasAddress = email && db.prepare("SELECT 1 FROM customer_index WHERE restaurant_id = ? AND email = ? AND id <> ?").get(restaurantId, foldText(email), exceptId);
  return Boolean(hasNumber) || Boolean(hasAddress);
}
