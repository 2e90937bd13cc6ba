import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import type { PaymentRecord, TraceRecord } from "../model";
import { OFFLINE_REVIEW } from "../orders/offline";

// Indexes of the few payments and traces that a report needs: reading all of a month would take seconds.
const IS_REFUND = `kind = 'payment' AND json_extract(body, '$.kind') = 'REFUND'`;
const IS_OFFLINE_REVIEW = `kind = 'trace' AND json_extract(body, '$.action') = '${OFFLINE_REVIEW}'`;
const IS_VOID = `kind = 'trace' AND instr(body, '"voided":[') > 0`;
export const GIVEN_AWAY_SCHEMA = `
CREATE INDEX IF NOT EXISTS refunds ON records (restaurant_id, at) WHERE ${IS_REFUND};
CREATE INDEX IF NOT EXISTS offline_reviews ON records (restaurant_id, at) WHERE ${IS_OFFLINE_REVIEW};
CREATE INDEX IF NOT EXISTS voided_dishes ON records (restaurant_id, at) WHERE ${IS_VOID};
`;

// Read one by one: to make room for thousands of them at once takes longer than reading them.
function* since(
  store: Store,
  restaurantId: string,
  from: string,
  index: string,
  condition: string,
  more = "",
): Generator<Row> {
  yield* store
    .withSchema(GIVEN_AWAY_SCHEMA)
    .prepare(
      `SELECT body${more} FROM records INDEXED BY ${index} WHERE restaurant_id = ? AND at >= ? AND ${condition} ORDER BY at`,
    )
    .iterate(restaurantId, from) as IterableIterator<Row>;
}

const records = <T>(index: string, condition: string) =>
  function* (store: Store, restaurantId: string, from: string): Generator<T> {
    for (const { body } of since(store, restaurantId, from, index, condition)) yield JSON.parse(String(body)) as T;
  };

export const voidTraces = records<TraceRecord>("voided_dishes", IS_VOID);
export const offlineReviews = records<TraceRecord>("offline_reviews", IS_OFFLINE_REVIEW);

/** The `state` of a payment and of a trace is their order. */
const ABOUT_REFUND = `,
  (SELECT json_extract(sold.body, '$.displayOrderNumber') FROM records sold WHERE sold.restaurant_id = records.restaurant_id AND sold.kind = 'order' AND sold.id = records.state) AS number,
  (SELECT told.body FROM records told INDEXED BY records_by_state
    WHERE told.restaurant_id = records.restaurant_id AND told.kind = 'trace' AND told.state = records.state AND told.at = records.at AND json_extract(told.body, '$.action') = 'ORDER_REFUNDED' LIMIT 1) AS trace`;

interface Refund {
  leg: PaymentRecord;
  /** The order's number, as people call it. */
  number: string;
  trace: TraceRecord | undefined;
}

export function* refundsSince(store: Store, restaurantId: string, from: string): Generator<Refund> {
  for (const { body, number, trace } of since(store, restaurantId, from, "refunds", IS_REFUND, ABOUT_REFUND)) {
    const leg = JSON.parse(String(body)) as PaymentRecord;
    yield {
      leg,
      number: number === null ? leg.orderNumber : String(number),
      trace: trace === null ? undefined : (JSON.parse(String(trace)) as TraceRecord),
    };
  }
}
