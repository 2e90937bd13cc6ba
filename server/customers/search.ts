import { foldText } from "@/core/lib/text";
import { type Page, pageCount } from "../kernel/paging";
import { manyRows, type Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import { type CustomerRecord, phoneDigits } from "../model/customers";

// What customers are found by and counted by, in rows of a few words: to read twenty thousand whole records at every
// key that somebody types would stop every till.
export const CUSTOMER_SEARCH_SCHEMA = `
CREATE TABLE IF NOT EXISTS customer_card (
  restaurant_id TEXT NOT NULL,
  id TEXT NOT NULL,
  at TEXT NOT NULL,
  source TEXT NOT NULL,
  orders INTEGER NOT NULL,
  name TEXT NOT NULL,
  email TEXT,
  digits TEXT,
  postal_code TEXT,
  city TEXT,
  is_forgotten INTEGER NOT NULL,
  PRIMARY KEY (restaurant_id, id)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS customer_card_by_time ON customer_card (restaurant_id, at);
CREATE INDEX IF NOT EXISTS customer_card_by_email ON customer_card (restaurant_id, email);
`;

export function indexCustomer(
  store: Store,
  restaurantId: string,
  { id, createdAt, acquisitionSource, orderCount, name, email, phone, postalCode, city, anonymizedAt }: CustomerRecord,
): void {
  store
    .withSchema(CUSTOMER_SEARCH_SCHEMA)
    .prepare(
      "INSERT OR REPLACE INTO customer_card (restaurant_id, id, at, source, orders, name, email, digits, postal_code, city, is_forgotten) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
    )
    .run(
      restaurantId,
      id,
      createdAt,
      acquisitionSource,
      orderCount,
      foldText(name),
      email && foldText(email),
      phoneDigits(phone),
      postalCode,
      city,
      anonymizedAt ? 1 : 0,
    );
}

/** Without the leading zero or the country's prefix: "06 12…" and "+33 6 12…" are one number. */
const subscriberDigits = (typed: string) =>
  (phoneDigits(typed.trim().replace(/^(\+|00)\s*33/, "0")) ?? "").slice(-9).replace(/^0+/, "");

const containing = (text: string) => `%${text.replace(/[\\%_]/g, "\\$&")}%`;

export interface CustomerSearch {
  search?: string | undefined;
  source?: string | undefined;
}

function conditions(
  restaurantId: string,
  { search = "", source }: CustomerSearch,
): { where: string; values: unknown[] } {
  const words = foldText(search).split(/\s+/).filter(Boolean);
  const digits = /^[\d\s.+()-]+$/.test(search) ? subscriberDigits(search) : "";
  const postalCode = /^\d{4,6}$/.test(search.trim()) ? search.trim() : "";
  const byWords = words.map(() => "(name || ' ' || COALESCE(email, '')) LIKE ? ESCAPE '\\'").join(" AND ") || "1";

  return {
    where: `restaurant_id = ?${source ? " AND source = ?" : ""} AND (${byWords}${digits ? " OR digits LIKE ?" : ""}${postalCode ? " OR postal_code = ?" : ""})`,
    values: [
      restaurantId,
      ...(source ? [source] : []),
      ...words.map(containing),
      ...(digits ? [`%${digits}%`] : []),
      ...(postalCode ? [postalCode] : []),
    ],
  };
}

/**
 * One page of the customers whose name, e-mail or number holds what was typed, or who live under that postal code, who
 * comes most often first; without a search the newest first.
 */
export function findCustomers(store: Store, restaurantId: string, query: CustomerSearch, part: Page) {
  const db = store.withSchema(CUSTOMER_SEARCH_SCHEMA);
  const { where, values } = conditions(restaurantId, query);
  const total = Number((db.prepare(`SELECT COUNT(*) AS n FROM customer_card WHERE ${where}`).get(...values) as Row).n);
  const order = query.search?.trim() ? "orders DESC, name, id" : "at DESC, id DESC";
  const rows = db
    .prepare(`SELECT id FROM customer_card WHERE ${where} ORDER BY ${order} LIMIT ? OFFSET ?`)
    .all(...values, part.limit, part.offset) as Row[];

  return { ids: rows.map(({ id }) => String(id)), ...pageCount(total, part) };
}

/** Whether another customer has this number or this address. */
export function isContactTaken(
  store: Store,
  restaurantId: string,
  { phone, email }: Partial<Pick<CustomerRecord, "phone" | "email">>,
  exceptId = "",
): boolean {
  const db = store.withSchema(CUSTOMER_SEARCH_SCHEMA);
  const digits = phoneDigits(phone);
  const hasNumber =
    digits &&
    db
      .prepare(
        "SELECT 1 FROM records INDEXED BY records_by_ref WHERE kind = 'customer' AND ref = ? AND restaurant_id = ? AND id <> ?",
      )
      .get(digits, restaurantId, exceptId);
  const hasAddress =
    email &&
    db
      .prepare("SELECT 1 FROM customer_card WHERE restaurant_id = ? AND email = ? AND id <> ?")
      .get(restaurantId, foldText(email), exceptId);

  return Boolean(hasNumber) || Boolean(hasAddress);
}

export interface Guest {
  postalCode: string | null;
  city: string | null;
  orderCount: number;
  isForgotten: boolean;
  digits: string | null;
}

/** What figures need of every customer, by their id. */
export const allGuests = (store: Store, restaurantId: string): Map<string, Guest> =>
  new Map(
    manyRows<
      [
        id: string,
        orderCount: number,
        digits: string | null,
        postalCode: string | null,
        city: string | null,
        isForgotten: number,
      ]
    >(
      store.withSchema(CUSTOMER_SEARCH_SCHEMA),
      "id, orders, digits, postal_code, city, is_forgotten",
      "FROM customer_card WHERE restaurant_id = ?",
      restaurantId,
    ).map(([id, orderCount, digits, postalCode, city, isForgotten]) => [
      id,
      { orderCount, digits, postalCode, city, isForgotten: isForgotten === 1 },
    ]),
  );
