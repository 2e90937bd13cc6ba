import { round2 } from "@/core/lib/money";
import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import { kinds, type TraceRecord } from "../model";
import { tableNameOf } from "../orders/whereEaten";
import { traceAnswer } from "../orders/wire";
import { statisticsDb } from "../stats/ledger";
import type { Span } from "../stats/period";
import { BY_PRODUCT, refundsBy, soldByMethod, soldLines } from "../stats/soldLines";

const TOP_PRODUCTS = 10;
/** A year of everything that somebody did is two hundred thousand entries. */
const TRACES_SHOWN = 500;

export const TRACES_SCHEMA =
  "CREATE INDEX IF NOT EXISTS traces_by_member ON records (restaurant_id, json_extract(body, '$.userId'), at) WHERE kind = 'trace';";

const OF_MEMBER = "kind = 'trace' AND restaurant_id = ? AND json_extract(body, '$.userId') = ?";

/** The next of a member's entries, oldest first. */
export function tracesAfter(
  store: Store,
  restaurantId: string,
  memberId: string,
  last: Pick<TraceRecord, "at" | "id"> | undefined,
  limit: number,
): TraceRecord[] {
  const rows = store
    .withSchema(TRACES_SCHEMA)
    .prepare(`SELECT body FROM records WHERE ${OF_MEMBER} AND (at, id) > (?, ?) ORDER BY at, id LIMIT ?`)
    .all(restaurantId, memberId, last?.at ?? "", last?.id ?? "", limit) as Row[];

  return rows.map(({ body }) => JSON.parse(String(body)) as TraceRecord);
}

const amountOf = (cents: unknown) => round2(Number(cents ?? 0) / 100);

/** The tips of a member, newest first. */
function tipsOf(store: Store, restaurantId: string, rows: readonly Row[]) {
  const { orders } = kinds(store);

  return rows.flatMap((row) => {
    const order = orders.find(restaurantId, String(row.order_id));
    if (!order) return [];

    return {
      orderId: order.id,
      orderNumber: order.displayOrderNumber,
      at: new Date(Number(row.at)).toISOString(),
      amount: amountOf(row.cents),
      tableName: tableNameOf(store, restaurantId, order) ?? null,
      source: order.externalTableBillId ? "APP" : null,
      paymentMethod: order.paymentMethod ?? null,
    };
  });
}

/**
 * What a member sold, earned in tips and did between two moments. The takings are those of the statistics and of the
 * cash reports.
 */
export function memberActivity(
  store: Store,
  restaurantId: string,
  memberId: string,
  from = "1970-01-01T00:00:00.000Z",
  to = "2999-12-31T00:00:00.000Z",
) {
  const span: Span = { start: Date.parse(from), end: Date.parse(to) };
  const db = statisticsDb(store);
  const sales = soldByMethod(store, restaurantId, span, memberId);
  const refunds = refundsBy(store, restaurantId, span, memberId);
  const given = (kind: "TIP" | "DISCOUNT") =>
    db
      .prepare(
        "SELECT order_id, MAX(at) AS at, SUM(cents) AS cents FROM stat_person WHERE restaurant_id = ? AND person_id = ? AND kind = ? AND at >= ? AND at < ? GROUP BY order_id HAVING SUM(cents) > 0 ORDER BY MAX(at) DESC",
      )
      .all(restaurantId, memberId, kind, span.start, span.end) as Row[];
  const total = (rows: readonly Row[], column: string) => rows.reduce((sum, row) => sum + Number(row[column]), 0);
  const tips = given("TIP");
  const products = soldLines(
    store,
    restaurantId,
    span,
    BY_PRODUCT,
    "WHERE seller_id = ? GROUP BY product_id ORDER BY cents DESC",
    [memberId],
  );
  const revenue = amountOf(total(sales, "cents"));
  const orders = total(sales, "orders");
  const cancelled = kinds(store).orders.list(restaurantId, { state: "CANCELLED", from, to });
  const traces = store
    .withSchema(TRACES_SCHEMA)
    .prepare(`SELECT body FROM records WHERE ${OF_MEMBER} AND at >= ? AND at < ? ORDER BY at DESC LIMIT ?`)
    .all(restaurantId, memberId, from, to, TRACES_SHOWN) as Row[];

  return {
    stats: {
      revenue,
      orders,
      avgTicket: orders > 0 ? round2(revenue / orders) : 0,
      itemsSold: Math.round(total(products, "quantity")),
      discountAmount: amountOf(total(given("DISCOUNT"), "cents")),
      tips: amountOf(total(tips, "cents")),
      refundedAmount: amountOf(refunds.cents),
      refunds: refunds.orders,
      cancelled: cancelled.filter(({ userId }) => userId === memberId).length,
      byPaymentMethod: sales.map((row) => ({
        method: String(row.method),
        orders: Number(row.uses),
        revenue: amountOf(row.cents),
      })),
      topProducts: products
        .filter((row) => Math.round(Number(row.quantity)) > 0)
        .slice(0, TOP_PRODUCTS)
        .map((row) => ({
          name: kinds(store).products.find(restaurantId, String(row.product_id))?.name ?? String(row.name),
          quantity: Math.round(Number(row.quantity)),
          revenue: amountOf(row.cents),
        })),
    },
    trace: traces.map((row) => traceAnswer(kinds(store), restaurantId, JSON.parse(String(row.body)) as TraceRecord)),
    tips: tipsOf(store, restaurantId, tips),
  };
}
