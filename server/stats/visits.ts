import { manyRows, type Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import type { OrderRecord } from "../model/orders";

// Who bought when, in narrow rows: the orders of a year are a hundred times as long.
export const VISITS_SCHEMA = `
CREATE TABLE IF NOT EXISTS stat_visit (
  restaurant_id TEXT NOT NULL,
  at TEXT NOT NULL,
  order_id TEXT NOT NULL,
  customer_id TEXT,
  is_refunded INTEGER NOT NULL,
  total REAL NOT NULL,
  refunded REAL NOT NULL,
  PRIMARY KEY (restaurant_id, at, order_id)
) WITHOUT ROWID;
`;

export interface Visit {
  at: string;
  customerId: string;
  /** What the customer paid and did not get back. */
  kept: number;
}

const visitsDb = (store: Store) => store.withSchema(VISITS_SCHEMA);

/** Told of each order that is written down. It counts from its payment on. */
export function recordVisit(
  store: Store,
  restaurantId: string,
  { id, createdAt, customerId, isFinalized, paymentStatus, total, refundedAmount = 0 }: OrderRecord,
): void {
  if (!isFinalized) return;
  visitsDb(store)
    .prepare(
      "INSERT OR REPLACE INTO stat_visit (restaurant_id, at, order_id, customer_id, is_refunded, total, refunded) VALUES (?, ?, ?, ?, ?, ?, ?)",
    )
    .run(restaurantId, createdAt, id, customerId ?? null, paymentStatus === "REFUNDED" ? 1 : 0, total, refundedAmount);
}

const SINCE = "FROM stat_visit WHERE restaurant_id = ? AND at >= ? AND at < ?";

/** The orders of known customers that were not given back as a whole, oldest first. */
export const visitsOf = (store: Store, restaurantId: string, from: string, to = "~"): Visit[] =>
  manyRows<[at: string, customerId: string, kept: number]>(
    visitsDb(store),
    "at, customer_id, total - refunded",
    `${SINCE} AND is_refunded = 0 AND customer_id IS NOT NULL`,
    restaurantId,
    from,
    to,
  ).map(([at, customerId, kept]) => ({ at, customerId, kept }));

/** All of them, whoever ordered. */
export const countVisits = (store: Store, restaurantId: string, from: string): number =>
  Number(
    (visitsDb(store).prepare(`SELECT COUNT(*) AS n ${SINCE} AND is_refunded = 0`).get(restaurantId, from, "~") as Row)
      .n,
  );
