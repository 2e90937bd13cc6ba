import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import { type CustomerRecord, type Kinds, type OrderRecord, phoneDigits } from "../model";

// Few orders of a long history are one customer's: without an index every one of them would be read to find those.
const CUSTOMER = "json_extract(body, '$.customerId')";
const PHONE = "json_extract(body, '$.customerPhone')";
export const ORDERS_OF_CUSTOMERS_SCHEMA = `
CREATE INDEX IF NOT EXISTS orders_by_customer ON records (restaurant_id, ${CUSTOMER}, at) WHERE kind = 'order' AND ${CUSTOMER} IS NOT NULL;
CREATE INDEX IF NOT EXISTS orders_with_phone ON records (restaurant_id, at) WHERE kind = 'order' AND ${PHONE} IS NOT NULL;
`;
const WHERE = `restaurant_id = ? AND ${CUSTOMER} = ? AND kind = 'order' AND ${CUSTOMER} IS NOT NULL`;

/** A customer's orders, newest first: all of them, or a page. */
export function ordersOf(
  store: Store,
  restaurantId: string,
  customerId: string,
  { limit, offset }: { limit: number; offset: number } = { limit: -1, offset: 0 },
): OrderRecord[] {
  const rows = store
    .withSchema(ORDERS_OF_CUSTOMERS_SCHEMA)
    .prepare(`SELECT body FROM records WHERE ${WHERE} ORDER BY at DESC LIMIT ? OFFSET ?`)
    .all(restaurantId, customerId, limit, offset) as Row[];

  return rows.map(({ body }) => JSON.parse(String(body)) as OrderRecord);
}

export const countOrdersOf = (store: Store, restaurantId: string, customerId: string): number =>
  Number(
    (
      store
        .withSchema(ORDERS_OF_CUSTOMERS_SCHEMA)
        .prepare(`SELECT COUNT(*) AS n FROM records WHERE ${WHERE}`)
        .get(restaurantId, customerId) as Row
    ).n,
  );

/** The orders that carry somebody's number, oldest first. */
export function ordersWithPhone(store: Store, restaurantId: string, from = ""): Array<{ id: string; phone: string }> {
  const rows = store
    .withSchema(ORDERS_OF_CUSTOMERS_SCHEMA)
    .prepare(
      `SELECT id, ${PHONE} AS phone FROM records INDEXED BY orders_with_phone WHERE restaurant_id = ? AND at >= ? AND kind = 'order' AND ${PHONE} IS NOT NULL ORDER BY at`,
    )
    .all(restaurantId, from) as Row[];

  return rows.map(({ id, phone }) => ({ id: String(id), phone: String(phone) }));
}

/**
 * All that somebody ordered, newest first. What was ordered by telephone or from outside carries their number alone.
 */
export function everyOrderOf(
  store: Store,
  kinds: Kinds,
  restaurantId: string,
  { id: customerId, phone }: Pick<CustomerRecord, "id" | "phone">,
): OrderRecord[] {
  const digits = phoneDigits(phone);
  const phoned =
    digits === null
      ? []
      : ordersWithPhone(store, restaurantId).flatMap((order) =>
          phoneDigits(order.phone) === digits ? (kinds.orders.find(restaurantId, order.id) ?? []) : [],
        );

  return [...ordersOf(store, restaurantId, customerId), ...phoned.filter((order) => !order.customerId)].sort((a, b) =>
    b.createdAt.localeCompare(a.createdAt),
  );
}
