import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import { DAY_MS, statisticsDb } from "./ledger";
import type { Span } from "./period";

const DAYS =
  "SELECT product_id, name, category_id, seller_id, day, quantity, cents FROM stat_day WHERE restaurant_id = ? AND day >= ? AND day < ?";
const EDGE = `SELECT line.product_id, line.name, COALESCE(line.category_id, '') AS category_id, sale.seller_id, at / ${DAY_MS} AS day, line.quantity, line.cents FROM stat_line line JOIN stat_sale sale USING (restaurant_id, at, leg_id) WHERE restaurant_id = ? AND at >= ? AND at < ?`;

/**
 * A dish that was renamed stays one row: because of `MAX(day)`, SQLite takes its name and category from the latest day.
 */
export const BY_PRODUCT =
  "product_id, name, category_id, MAX(day) AS day, SUM(quantity) AS quantity, SUM(cents) AS cents";

const SELLER_DAYS =
  "SELECT seller_id, source, service_mode, seller_name, cents, orders FROM stat_seller_day WHERE restaurant_id = ? AND day >= ? AND day < ?";
const SELLER_EDGE =
  "SELECT seller_id, source, service_mode, seller_name, cents, opens_order AS orders FROM stat_sale WHERE restaurant_id = ? AND at >= ? AND at < ?";

/**
 * Half a million rows of a year would take seconds: whole days are read from their sums, and only the hours before and
 * after them row by row.
 */
function read(
  store: Store,
  restaurantId: string,
  { start, end }: Span,
  select: string,
  [days, edge]: readonly [string, string],
  rest: string,
  values: readonly string[] = [],
): Row[] {
  const [firstDay, lastDay] = [Math.ceil(start / DAY_MS), Math.floor(end / DAY_MS)];
  const before = Math.min(end, firstDay * DAY_MS);
  const after = Math.max(before, lastDay * DAY_MS);

  return statisticsDb(store)
    .prepare(`SELECT ${select} FROM (${days} UNION ALL ${edge} UNION ALL ${edge}) ${rest}`)
    .all(restaurantId, firstDay, lastDay, restaurantId, start, before, restaurantId, after, end, ...values) as Row[];
}

/** What was sold of each dish. */
export const soldLines = (
  store: Store,
  restaurantId: string,
  span: Span,
  select: string,
  rest: string,
  values?: readonly string[],
): Row[] => read(store, restaurantId, span, select, [DAYS, EDGE], rest, values);

/** Who sold how much, where it came from, and how it was served. */
export const soldBySeller = (store: Store, restaurantId: string, span: Span): Row[] =>
  read(
    store,
    restaurantId,
    span,
    "seller_id, source, service_mode, MAX(seller_name) AS seller_name, SUM(cents) AS cents, SUM(orders) AS orders",
    [SELLER_DAYS, SELLER_EDGE],
    "GROUP BY seller_id, source, service_mode",
  );

const METHODS =
  "SELECT method, order_id, cents, opens_order, is_refund FROM stat_sale WHERE restaurant_id = ? AND at >= ? AND at < ?";

/**
 * How it was paid. An order paid in several ways is in `orders` once, under the first of them, and in `uses` under
 * each. Only what followed the first payment is looked up by its order: to tell apart the orders of every payment takes
 * three times as long. Dishes that were swapped moved no money.
 */
export const soldByMethod = (store: Store, restaurantId: string, { start, end }: Span, sellerId?: string): Row[] => {
  const isBySeller = sellerId === undefined ? "" : " AND seller_id = ?";

  return statisticsDb(store)
    .prepare(`
      WITH sale AS (${METHODS}${isBySeller}),
        later AS MATERIALIZED (SELECT DISTINCT method, order_id FROM sale WHERE NOT opens_order AND NOT is_refund AND cents <> 0)
      SELECT method, SUM(cents) AS cents, SUM(opens_order) AS orders,
        SUM(opens_order AND (method, order_id) NOT IN later) + (SELECT COUNT(*) FROM later WHERE later.method = sale.method) AS uses
      FROM sale GROUP BY method ORDER BY cents DESC`)
    .all(restaurantId, start, end, ...(sellerId === undefined ? [] : [sellerId])) as Row[];
};

/** The refunds that a member gave, whoever had sold. */
export function refundsBy(
  store: Store,
  restaurantId: string,
  { start, end }: Span,
  memberId: string,
): { orders: number; cents: number } {
  const row = statisticsDb(store)
    .prepare(
      "SELECT COUNT(DISTINCT order_id) AS orders, SUM(cents) AS cents FROM stat_person WHERE restaurant_id = ? AND person_id = ? AND kind = 'REFUND' AND at >= ? AND at < ?",
    )
    .get(restaurantId, memberId, start, end) as Row;

  return { orders: Number(row.orders), cents: Number(row.cents ?? 0) };
}
