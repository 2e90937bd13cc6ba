import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import type { OrderLine, OrderRecord } from "../model/orders";

// What the report of what was given away needs of the discounted orders: those of a year are ten times as long.
export const DISCOUNTED_SCHEMA = `
CREATE TABLE IF NOT EXISTS discounted_order (
  restaurant_id TEXT NOT NULL,
  at TEXT NOT NULL,
  order_id TEXT NOT NULL,
  body TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, at, order_id)
) WITHOUT ROWID;
`;

const discountedDb = (store: Store) => store.withSchema(DISCOUNTED_SCHEMA);

export type DiscountedLine = Pick<
  OrderLine,
  "id" | "productName" | "quantity" | "grossUnitPrice" | "unitPrice" | "lineDiscount"
>;
export interface DiscountedOrder extends Pick<
  OrderRecord,
  "id" | "createdAt" | "displayOrderNumber" | "discountAmount" | "discountGrantedBy"
> {
  user: Pick<OrderRecord["user"], "id" | "name">;
  /** Those with a discount of their own. */
  items: DiscountedLine[];
}

/** Told of each order that is written down. Nothing is given away before somebody paid the rest. */
export function recordDiscounts(
  store: Store,
  restaurantId: string,
  { id, createdAt, displayOrderNumber, user, discountAmount, discountGrantedBy, isFinalized, items }: OrderRecord,
): void {
  if (!isFinalized) return;
  const discounted = items
    .filter(({ lineDiscount }) => lineDiscount)
    .map(({ id, productName, quantity, grossUnitPrice, unitPrice, lineDiscount }): DiscountedLine => ({
      id,
      productName,
      quantity,
      grossUnitPrice,
      unitPrice,
      ...(lineDiscount ? { lineDiscount } : {}),
    }));

  if (discounted.length === 0 && discountAmount <= 0) {
    // It may have had one when it was paid.
    discountedDb(store)
      .prepare("DELETE FROM discounted_order WHERE restaurant_id = ? AND at = ? AND order_id = ?")
      .run(restaurantId, createdAt, id);
    return;
  }

  const order: DiscountedOrder = {
    id,
    createdAt,
    displayOrderNumber,
    user: { id: user.id, name: user.name },
    discountAmount,
    ...(discountGrantedBy ? { discountGrantedBy } : {}),
    items: discounted,
  };

  discountedDb(store)
    .prepare("INSERT OR REPLACE INTO discounted_order VALUES (?, ?, ?, ?)")
    .run(restaurantId, createdAt, id, JSON.stringify(order));
}

const MARK = "discounted-orders";

/** For data files that were written before there were such rows. */
export function recordOldDiscounts(store: Store): void {
  const db = discountedDb(store);

  if (!store.setting("", MARK, false)) {
    const isIndexed = db.prepare("SELECT 1 FROM sqlite_master WHERE name = 'discounted_orders'").get();
    const old = db.prepare(
      `SELECT restaurant_id, body FROM records ${isIndexed ? "INDEXED BY discounted_orders" : ""} WHERE kind = 'order' AND (instr(body, '"lineDiscount":{') > 0 OR instr(body, '"discountType":"') > 0)`,
    );

    store.transaction(() => {
      for (const { restaurant_id: restaurantId, body } of old.iterate() as IterableIterator<Row>)
        recordDiscounts(store, String(restaurantId), JSON.parse(String(body)) as OrderRecord);
      store.saveSetting("", MARK, true);
    });
  }

  // Also when the start that wrote the rows was killed before it got here: every order that is saved would go on paying
  // for this index.
  db.exec("DROP INDEX IF EXISTS discounted_orders");
}

export const discountedOrders = (store: Store, restaurantId: string, from: string): DiscountedOrder[] =>
  (
    discountedDb(store)
      .prepare("SELECT body FROM discounted_order WHERE restaurant_id = ? AND at >= ?")
      .all(restaurantId, from) as Row[]
  ).map(({ body }) => JSON.parse(String(body)) as DiscountedOrder);
