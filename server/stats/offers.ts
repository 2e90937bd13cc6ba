/*
 * Adds up the gifts, offers and promo codes that the ledger wrote to stat_given within the asked
 * span. Rows are read per kind, with what was taken back standing as negative rows, so plain sums
 * give the balance. Amounts stay in cents in the table and are divided by 100 on the way out.
 */
import { round2 } from "@/core/lib/money";
import { isOfferOn } from "@/pricing/offerHours";
import type { Row } from "../kernel/row";
import type { Desk } from "../orders/rights/desk";
import { businessSettings } from "../settings/business";
import { statisticsDb } from "./ledger";
import { RestaurantClock, type StatsQuestion } from "./period";

/** The latest of the dishes on the house that are listed one by one. */
const SHOWN = 100;
/**
 * The placeholders are bound by position in `rows`: restaurant, start, end, kind. The end is
 * excluded, so a row on the border of two adjoining periods counts once.
 */
const WHERE = "WHERE restaurant_id = ? AND at >= ? AND at < ? AND kind = ?";

/** Who offered a dish, as its line says: often not who rang the order up. */
function giverOf(desk: Desk, { order_id: orderId, key }: Row): string | undefined {
  // A gift's key is the id of its order line. The lines sold before a change are searched too,
  // since a dish taken out of the order may still be listed; without a name the caller falls back
  // to `given_by`.
  const order = desk.kinds.orders.find(desk.restaurantId, String(orderId));
  const lines = [...(order?.items ?? []), ...(order?.soldBefore ?? []).flatMap(({ items }) => items)];
  return desk.nameOf(lines.find(({ id }) => id === key)?.lineDiscount?.grantedBy);
}

/** What was given away: dishes offered at the till, the reductions of offers, and promo codes. */
export function offerStatistics(desk: Desk, asked: StatsQuestion) {
  const { store, restaurantId, now } = desk;
  const { start, end } = new RestaurantClock(store, restaurantId).spanOf(asked);
  const rows = (sql: string, kind: string) =>
    statisticsDb(store).prepare(sql).all(restaurantId, start, end, kind) as Row[];
  // A row is one use whatever its quantity, and a row taken back is minus one: two uses and one
  // return leave 1. A return counts at its own moment, so a period may show a balance below zero
  // for something given earlier.
  const balances = (kind: "OFFER" | "PROMO") =>
    rows(
      `SELECT key, MAX(name) AS name, SUM(CASE WHEN quantity < 0 THEN -1 ELSE 1 END) AS uses, SUM(cost_cents) AS cost, SUM(revenue_cents) AS revenue FROM stat_given ${WHERE} GROUP BY key ORDER BY cost DESC`,
      kind,
    ).map((row) => {
      const [cost, revenue] = [Number(row.cost) / 100, Number(row.revenue) / 100];

      // A cost of zero or less has no meaningful ratio and gives null; revenue 50 at cost 20 gives
      // 2.5.
      return {
        key: String(row.key),
        name: String(row.name),
        uses: Number(row.uses),
        revenue,
        cost,
        roi: cost > 0 ? round2(revenue / cost) : null,
      };
    });
  const offers = balances("OFFER");
  const promos = balances("PROMO");
  // What was taken back, because the order was refunded or changed, stands in rows below zero.
  const gifts = rows(
    `SELECT SUM(quantity) AS quantity, SUM(cost_cents) AS cost FROM stat_given ${WHERE} GROUP BY order_id`,
    "GIFT",
  );
  // Sums all orders of the span, not just the listed gifts, which stop at `SHOWN`.
  const gifted = (column: "quantity" | "cost") => gifts.reduce((sum, row) => sum + Number(row[column]), 0);
  // The zone serves the count of active offers, which is taken at the present moment, whatever
  // period was asked.
  const { timeZone } = businessSettings(store, restaurantId);

  return {
    totals: {
      cost: round2([...offers, ...promos].reduce((sum, { cost }) => sum + cost, 0)),
      uses: [...offers, ...promos].reduce((sum, { uses }) => sum + uses, 0),
    },
    gifted: {
      lines: rows(
        `SELECT order_id, key, order_number, name, given_by, MAX(at) AS at, SUM(quantity) AS quantity, SUM(cost_cents) AS cost_cents FROM stat_given ${WHERE} GROUP BY order_id, key HAVING SUM(quantity) > 0 ORDER BY at DESC LIMIT ${SHOWN}`,
        "GIFT",
      ).map((row) => ({
        orderId: String(row.order_id),
        orderNumber: String(row.order_number),
        productName: String(row.name),
        quantity: Number(row.quantity),
        by: giverOf(desk, row) ?? String(row.given_by),
        at: new Date(Number(row.at)).toISOString(),
        cost: Number(row.cost_cents) / 100,
      })),
      quantity: gifted("quantity"),
      cost: gifted("cost") / 100,
      orders: gifts.filter(({ quantity }) => Number(quantity) > 0).length,
    },
    offers: offers.map(({ key: id, ...balance }) => ({ id, ...balance })),
    promos: promos.map(({ key: code, name: _name, ...balance }) => ({ code, ...balance })),
    activeOffers: desk.kinds.offers
      .list(restaurantId)
      .filter((offer) => offer.active && isOfferOn(offer, now, timeZone)).length,
  };
}
