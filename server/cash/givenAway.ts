import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import type { OrderRecord, PaymentRecord, TraceRecord } from "../model";
import { OFFLINE_REVIEW } from "../orders/offline";

// Indexes of the few orders that a report needs: reading all orders of a month would take seconds.
const IS_DISCOUNTED = `kind = 'order' AND (instr(body, '"lineDiscount":{') > 0 OR instr(body, '"discountType":"') > 0)`;
const IS_REFUND = `kind = 'payment' AND json_extract(body, '$.kind') = 'REFUND'`;
const IS_OFFLINE_REVIEW = `kind = 'trace' AND json_extract(body, '$.action') = '${OFFLINE_REVIEW}'`;
const IS_VOID = `kind = 'trace' AND instr(body, '"voided":[') > 0`;
export const GIVEN_AWAY_SCHEMA = `
CREATE INDEX IF NOT EXISTS discounted_orders ON records (restaurant_id, at) WHERE ${IS_DISCOUNTED};
CREATE INDEX IF NOT EXISTS refunds ON records (restaurant_id, at) WHERE ${IS_REFUND};
CREATE INDEX IF NOT EXISTS offline_reviews ON records (restaurant_id, at) WHERE ${IS_OFFLINE_REVIEW};
CREATE INDEX IF NOT EXISTS voided_dishes ON records (restaurant_id, at) WHERE ${IS_VOID};
`;

const since =
  <T>(index: string, condition: string) =>
  // One by one: thousands of whole orders at a time would keep the memory busier than their reading.
  function* (store: Store, restaurantId: string, from: string): Generator<T> {
    const rows = store.withSchema(GIVEN_AWAY_SCHEMA).prepare(`SELECT body FROM records INDEXED BY ${index} WHERE restaurant_id = ? AND at >= ? AND ${condition} ORDER BY at`).iterate(restaurantId, from);
    for (const { body } of rows as IterableIterator<Row>) yield JSON.parse(String(body)) as T;
  };

export const discountedOrders = since<OrderRecord>("discounted_orders", IS_DISCOUNTED);
export const refundLegs = since<PaymentRecord>("refunds", IS_REFUND);
export const voidTraces = since<TraceRecord>("voided_dishes", IS_VOID);
export const offlineReviews = since<TraceRecord>("offline_reviews", IS_OFFLINE_REVIEW);
