import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { type PageQuery, paged } from "../../kernel/paging";
import type { Row } from "../../kernel/row";
import type { Store } from "../../kernel/store";
import type { OrderRecord } from "../../model";

// An index of the few unpaid orders: reading fifty thousand others would take seconds.
const IS_UNPAID = "kind = 'order' AND state <> 'CANCELLED' AND json_extract(body, '$.paymentStatus') <> 'SUCCEEDED'";
const IS_DEFERRED = "kind = 'order' AND json_extract(body, '$.paymentDeferred') = 1";
export const UNPAID_SCHEMA = `
CREATE INDEX IF NOT EXISTS unpaid_orders ON records (restaurant_id, at) WHERE ${IS_UNPAID};
CREATE INDEX IF NOT EXISTS deferred_orders ON records (restaurant_id, at) WHERE ${IS_DEFERRED};
`;

const read = (rows: unknown[]): OrderRecord[] =>
  (rows as Row[]).map(({ body }) => JSON.parse(String(body)) as OrderRecord);

/**
 * The orders to be paid later that were taken since a moment, or paid since: an old debt that comes in counts as well.
 */
export const deferredOrders = (store: Store, restaurantId: string, from: string): OrderRecord[] =>
  read(
    store
      .withSchema(UNPAID_SCHEMA)
      .prepare(
        `SELECT body FROM records INDEXED BY deferred_orders WHERE restaurant_id = ? AND (at >= ? OR json_extract(body, '$.paidAt') >= ?) AND ${IS_DEFERRED} ORDER BY at`,
      )
      .all(restaurantId, from, from),
  );

/** The orders that a customer still owes, the oldest first. One without a customer has nobody to be asked. */
export function owedOrders(store: Store, restaurantId: string): OrderRecord[] {
  const rows = store
    .withSchema(UNPAID_SCHEMA)
    .prepare(`SELECT body FROM records INDEXED BY unpaid_orders WHERE restaurant_id = ? AND ${IS_UNPAID} ORDER BY at`)
    .all(restaurantId);

  return read(rows).filter((order) => isDeferredUnpaid(order) && (order.customerId || order.customerName));
}

/** One page of them. */
export function findUnpaidOrders(store: Store, restaurantId: string, query: PageQuery) {
  const { rows: orders, ...part } = paged(owedOrders(store, restaurantId), query, 30);
  return { orders, ...part };
}
