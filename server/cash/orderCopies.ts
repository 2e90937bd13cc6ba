import { createHash } from "node:crypto";
import type { Row } from "../kernel/row";
import { EVERYBODY, type Store } from "../kernel/store";
import type { OrderRecord } from "../model/orders";

interface CheckedCopy {
  at: string;
  id: string;
  /** It says what its order says. */
  isTrue: boolean;
  label: string;
}

/**
 * A table with a short copy of each paid order: to read the whole orders of a year takes longer than everything else
 * that is done with them.
 */
export class OrderCopies<T> {
  readonly schema: string;

  constructor(
    private readonly table: string,
    /** Nothing for an order that needs no copy. All that it does stands in it: its text tells one way from another. */
    private readonly copyOf: (order: OrderRecord) => T | undefined,
  ) {
    this.schema = `
CREATE TABLE IF NOT EXISTS ${table} (
  restaurant_id TEXT NOT NULL,
  at TEXT NOT NULL,
  order_id TEXT NOT NULL,
  body TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, at, order_id)
) WITHOUT ROWID;
`;
  }

  /** Told of each order that is written down. It counts from its payment on. */
  record(store: Store, restaurantId: string, order: OrderRecord): void {
    if (!order.isFinalized) return;
    const db = store.withSchema(this.schema);
    const copy = this.copyOf(order);
    if (copy)
      db.prepare(`INSERT OR REPLACE INTO ${this.table} VALUES (?, ?, ?, ?)`).run(
        restaurantId,
        order.createdAt,
        order.id,
        JSON.stringify(copy),
      );
    // It may have needed one before.
    else
      db.prepare(`DELETE FROM ${this.table} WHERE restaurant_id = ? AND at = ? AND order_id = ?`).run(
        restaurantId,
        order.createdAt,
        order.id,
      );
  }

  /** Those of the orders that were made between two moments, by the orders' ids. */
  between(store: Store, restaurantId: string, from: string, to = "~"): Map<string, T> {
    const rows = store
      .withSchema(this.schema)
      .prepare(`SELECT order_id, body FROM ${this.table} WHERE restaurant_id = ? AND at >= ? AND at < ?`)
      .all(restaurantId, from, to) as Row[];

    return new Map(rows.map((row) => [String(row.order_id), JSON.parse(String(row.body)) as T]));
  }

  /** The next copies after one, held against their orders. */
  checkAfter(
    store: Store,
    restaurantId: string,
    { at, id }: Pick<CheckedCopy, "at" | "id">,
    limit: number,
  ): CheckedCopy[] {
    const rows = store
      .withSchema(this.schema)
      .prepare(
        `SELECT c.at, c.order_id, c.body AS copy, r.body FROM ${this.table} c LEFT JOIN records r ON r.restaurant_id = c.restaurant_id AND r.kind = 'order' AND r.id = c.order_id WHERE c.restaurant_id = ? AND (c.at, c.order_id) > (?, ?) ORDER BY c.at, c.order_id LIMIT ?`,
      )
      .all(restaurantId, at, id, limit) as Row[];

    return rows.map((row) => {
      const order = JSON.parse(String(row.body)) as OrderRecord | null;
      const isTrue = order !== null && order.createdAt === row.at && JSON.stringify(this.copyOf(order)) === row.copy;

      return {
        at: String(row.at),
        id: String(row.order_id),
        isTrue,
        label: order?.orderNumber ?? String(row.order_id),
      };
    });
  }

  /**
   * Writes all copies anew where another version of the program made them, which may have copied less: what is read of
   * them would else be missing for every sale of before.
   */
  renew(store: Store): void {
    const made = `copies-in-${this.table}`;
    const way = createHash("sha256").update(String(this.copyOf)).digest("hex");
    if (store.setting(EVERYBODY, made, "") === way) return;

    const orders = store.db.prepare("SELECT restaurant_id, body FROM records WHERE kind = 'order'");

    store.transaction(() => {
      store.withSchema(this.schema).exec(`DELETE FROM ${this.table}`);
      for (const { restaurant_id: restaurantId, body } of orders.iterate() as IterableIterator<Row>)
        this.record(store, String(restaurantId), JSON.parse(String(body)) as OrderRecord);
      store.saveSetting(EVERYBODY, made, way);
    });
  }
}
