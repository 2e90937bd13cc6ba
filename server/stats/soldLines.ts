import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import { DAY_MS, statisticsDb } from "./ledger";
import type { Span } from "./period";

const DAYS = "SELECT product_id, name, category_id, seller_id, day, quantity, cents FROM stat_day WHERE restaurant_id = ? AND day >= ? AND day < ?";
const EDGE =
  `SELECT line.product_id, line.name, COALESCE(line.category_id, '') AS category_id, sale.seller_id, at / ${DAY_MS} AS day, line.quantity, line.cents FROM stat_line line JOIN stat_sale sale USING (restaurant_id, at, leg_id) WHERE restaurant_id = ? AND at >= ? AND at < ?`;

/** With these a dish that was renamed stays one row: what is selected without a sum is as it was on its latest day. */
export const BY_PRODUCT = "product_id, name, category_id, MAX(day), SUM(quantity) AS quantity, SUM(cents) AS cents";

/**
 * What was sold of each dish. Half a million lines of a year would keep every till waiting for two seconds: whole days
 * are read from their sums, and only the hours before and after them line by line.
 */
export function soldLines(store: Store, restaurantId: string, { start, end }: Span, select: string, rest: string, values: readonly string[] = []): Row[] {
  const [firstDay, lastDay] = [Math.ceil(start / DAY_MS), Math.floor(end / DAY_MS)];
  const before = Math.min(end, firstDay * DAY_MS);
  const after = Math.max(before, lastDay * DAY_MS);
  return statisticsDb(store)
    .prepare(`SELECT ${select} FROM (${DAYS} UNION ALL ${EDGE} UNION ALL ${EDGE}) ${rest}`)
    .all(restaurantId, firstDay, lastDay, restaurantId, start, before, restaurantId, after, end, ...values) as Row[];
}
