import { isDeferredUnpaid } from "@/orders/detail/orderCapabilities";
import type { Row } from "../kernel/database";
import { type PageQuery, paged } from "../kernel/paging";
import type { Store } from "../kernel/store";
import type { OrderRecord } from "../model";

// A handful among fifty thousand paid orders: the data file keeps the list of them by itself.
const IS_UNPAID = "kind = 'order' AND state <> 'CANCELLED' AND json_extract(body, '$.paymentStatus') <> 'SUCCEEDED'";
const SCHEMA = `CREATE INDEX IF NOT EXISTS unpaid_orders ON records (restaurant_id, at) WHERE ${IS_UNPAID}`;

/** One page of the orders that a customer still owes, the oldest first. One without a customer has nobody to be asked. */
export function findUnpaidOrders(store: Store, restaurantId: string, query: PageQuery) {
  const rows = store.withSchema(SCHEMA).prepare(`SELECT body FROM records INDEXED BY unpaid_orders WHERE restaurant_id = ? AND ${IS_UNPAID} ORDER BY at`).all(restaurantId) as Row[];
  const owed = rows.map(({ body }) => JSON.parse(String(body)) as OrderRecord).filter((order) => isDeferredUnpaid(order) && (order.customerId || order.customerName));
  const { rows: orders, ...part } = paged(owed, query, 30);
  return { orders, ...part };
}
