import { round2 } from "@/core/lib/money";
import { isOffered } from "../cash/figures";
import {
  exchangedWith,
  isAdvance,
  isGesture,
  movesNoDish,
  orderAsOf,
  type SoldOrder,
  withoutTip,
  worthOfLines,
} from "../cash/receipts";
import { soldPart } from "../cash/soldPart";
import type { Store } from "../kernel/store";
import { kinds, type OrderLine, type OrderRecord, type PaymentRecord, soldAt } from "../model";

// A year of takings in narrow rows: reading a hundred thousand orders for one figure would stop every till for seconds.
// Amounts are whole cents, so that a sum of any length agrees with the cash reports.
export const STATISTICS_SCHEMA = `
CREATE TABLE IF NOT EXISTS stat_sale (
  restaurant_id TEXT NOT NULL,
  at INTEGER NOT NULL,
  leg_id TEXT NOT NULL,
  order_id TEXT NOT NULL,
  opens_order INTEGER NOT NULL,
  is_refund INTEGER NOT NULL,
  method TEXT NOT NULL,
  cents INTEGER NOT NULL,
  seller_id TEXT NOT NULL,
  seller_name TEXT NOT NULL,
  source TEXT NOT NULL,
  service_mode TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, at, leg_id)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stat_line (
  restaurant_id TEXT NOT NULL,
  at INTEGER NOT NULL,
  leg_id TEXT NOT NULL,
  position INTEGER NOT NULL,
  product_id TEXT NOT NULL,
  name TEXT NOT NULL,
  category_id TEXT,
  quantity REAL NOT NULL,
  cents REAL NOT NULL,
  PRIMARY KEY (restaurant_id, at, leg_id, position)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stat_quarter (
  restaurant_id TEXT NOT NULL,
  quarter INTEGER NOT NULL,
  cents INTEGER NOT NULL,
  orders INTEGER NOT NULL,
  PRIMARY KEY (restaurant_id, quarter)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stat_day (
  restaurant_id TEXT NOT NULL,
  day INTEGER NOT NULL,
  product_id TEXT NOT NULL,
  name TEXT NOT NULL,
  category_id TEXT NOT NULL,
  seller_id TEXT NOT NULL,
  quantity REAL NOT NULL,
  cents REAL NOT NULL,
  PRIMARY KEY (restaurant_id, day, product_id, name, category_id, seller_id)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stat_seller_day (
  restaurant_id TEXT NOT NULL,
  day INTEGER NOT NULL,
  seller_id TEXT NOT NULL,
  source TEXT NOT NULL,
  service_mode TEXT NOT NULL,
  seller_name TEXT NOT NULL,
  cents INTEGER NOT NULL,
  orders INTEGER NOT NULL,
  PRIMARY KEY (restaurant_id, day, seller_id, source, service_mode)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stat_person (
  restaurant_id TEXT NOT NULL,
  person_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  at INTEGER NOT NULL,
  order_id TEXT NOT NULL,
  cents INTEGER NOT NULL,
  PRIMARY KEY (restaurant_id, person_id, kind, at, order_id)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stat_given (
  restaurant_id TEXT NOT NULL,
  at INTEGER NOT NULL,
  order_id TEXT NOT NULL,
  position INTEGER NOT NULL,
  kind TEXT NOT NULL,
  key TEXT NOT NULL,
  name TEXT NOT NULL,
  quantity INTEGER NOT NULL,
  cost_cents INTEGER NOT NULL,
  revenue_cents INTEGER NOT NULL,
  order_number TEXT NOT NULL,
  given_by TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, at, order_id, position)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stat_kitchen (
  restaurant_id TEXT NOT NULL,
  at INTEGER NOT NULL,
  order_id TEXT NOT NULL,
  seller_id TEXT NOT NULL,
  taking_ms INTEGER NOT NULL,
  preparation_ms INTEGER NOT NULL,
  PRIMARY KEY (restaurant_id, at, order_id)
) WITHOUT ROWID;
`;

/**
 * A day in UTC. A restaurant's days begin at another hour: they are put together from the sums of whole UTC days, and
 * the single lines of the hours before and after them.
 */
export const DAY_MS = 86_400_000;
export const QUARTER_MS = 900_000;

export const statisticsDb = (store: Store) => store.withSchema(STATISTICS_SCHEMA);

interface Portion {
  line: OrderLine;
  quantity: number;
  cents: number;
}

/**
 * Some money spread over the lines that it was for. `eaten`: how much of each dish left the kitchen with it, where the
 * money does not say.
 */
function portionsOf(sold: SoldOrder, eaten?: number): Portion[] {
  const { order, refundedItemIds } = sold;
  const { lines, share } = soldPart(sold);
  const all = worthOfLines(order.items);
  const rate = all > 0 ? (order.total - order.deliveryFee) / all : 1;
  const moved = order.total > 0 ? share : 0;
  // A dish comes back once, whatever is given back with it.
  const timesOf = ({ id }: OrderLine) => (refundedItemIds?.includes(id) ? 0 : (eaten ?? Math.max(-1, moved)));

  return lines.map((line) => ({
    line,
    quantity: line.quantity * timesOf(line),
    cents: worthOfLines([line]) * rate * moved * 100,
  }));
}

/** How much of each dish left the kitchen, or came back, with this money. Undefined: as much as it paid for. */
function eatenWith(
  store: Store,
  restaurantId: string,
  leg: PaymentRecord,
  sold: OrderRecord,
  paid: number,
  opensOrder: boolean,
): number | undefined {
  // An order that costs nothing is sold all the same, once.
  if (sold.total <= 0 && opensOrder) return 1;
  if (movesNoDish(leg, sold)) return 0;
  if (leg.kind !== "REFUND" || leg.itemIds) return undefined;

  // All dishes come back with what is left after a gesture.
  const given = kinds(store)
    .payments.list(restaurantId, { state: leg.orderId })
    .reduce((sum, other) => (isGesture(other, sold) ? sum - other.amount : sum), 0);

  return given > 0 && given < sold.total ? paid / (sold.total - given) : undefined;
}

/**
 * The dishes that a movement of money stands for. When a paid order was changed, the old dishes are taken out and the
 * new ones put in, whatever was paid or given back for the difference.
 */
function portionsFor(
  store: Store,
  restaurantId: string,
  leg: PaymentRecord,
  order: OrderRecord,
  paid: number,
  opensOrder: boolean,
): Portion[] {
  if (leg.salesLeft) return portionsLeft(store, restaurantId, leg, order);

  const exchange = exchangedWith(order, leg);
  if (exchange) return [...portionsOf(exchange.before, -1), ...portionsOf(exchange.after, 1)];

  const sold = orderAsOf(order, leg.version);

  return portionsOf(
    { order: sold, paid, itemIds: leg.itemIds, refundedItemIds: leg.refundedItemIds },
    eatenWith(store, restaurantId, leg, sold, paid, opensOrder),
  );
}

/**
 * With the last of its money, all goes back that the books still have of an order, however the parts before were
 * spread.
 */
function portionsLeft(store: Store, restaurantId: string, last: PaymentRecord, order: OrderRecord): Portion[] {
  const legs = kinds(store)
    .payments.list(restaurantId, { state: order.id })
    .filter((leg) => !isAdvance(leg) && (leg.at < last.at || (leg.at === last.at && !leg.salesLeft)));
  const first = legs.find(({ kind }) => kind === "SALE");
  const booked = legs.flatMap((leg) =>
    portionsFor(store, restaurantId, leg, order, round2(withoutTip(leg)), leg === first),
  );
  const left = new Map<string, Portion>();

  for (const { line, quantity, cents } of booked) {
    const known = left.get(line.id);
    left.set(line.id, { line, quantity: (known?.quantity ?? 0) - quantity, cents: (known?.cents ?? 0) - cents });
  }

  // Sums of fractions are seldom exactly zero.
  return [...left.values()].filter(({ quantity, cents }) => Math.abs(quantity) > 0.0001 || Math.abs(cents) > 0.0001);
}

/** Writes down what a movement of money sold. `opensOrder`: the first of its order, which counts the order. */
export function recordSale(
  store: Store,
  restaurantId: string,
  leg: PaymentRecord,
  order: OrderRecord,
  opensOrder: boolean,
): void {
  if (isAdvance(leg)) return;

  const db = statisticsDb(store);
  const at = Date.parse(soldAt(leg));
  const paid = round2(withoutTip(leg));
  const source = order.kioskId || order.kioskName ? "KIOSK" : order.source;
  db.prepare("INSERT OR REPLACE INTO stat_sale VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)").run(
    restaurantId,
    at,
    leg.id,
    order.id,
    opensOrder ? 1 : 0,
    leg.kind === "REFUND" ? 1 : 0,
    leg.method,
    Math.round(paid * 100),
    order.userId,
    order.user.name,
    source,
    order.serviceMode,
  );
  db.prepare(
    "INSERT INTO stat_seller_day VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET seller_name = MAX(seller_name, excluded.seller_name), cents = cents + excluded.cents, orders = orders + excluded.orders",
  ).run(
    restaurantId,
    Math.floor(at / DAY_MS),
    order.userId,
    source,
    order.serviceMode,
    order.user.name,
    Math.round(paid * 100),
    opensOrder ? 1 : 0,
  );
  db.prepare(
    "INSERT INTO stat_quarter VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET cents = cents + excluded.cents, orders = orders + excluded.orders",
  ).run(restaurantId, Math.floor(at / QUARTER_MS), Math.round(paid * 100), opensOrder ? 1 : 0);
  const exchange = exchangedWith(order, leg);
  if (exchange) recordGiven(store, restaurantId, at, exchange.before.order, -1);
  if (exchange || opensOrder) recordGiven(store, restaurantId, at, orderAsOf(order, leg.version), 1);
  recordPerson(store, restaurantId, at, orderAsOf(order, leg.version), leg, opensOrder);
  const insert = db.prepare("INSERT OR REPLACE INTO stat_line VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)");
  const addToDay = db.prepare(
    "INSERT INTO stat_day VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET quantity = quantity + excluded.quantity, cents = cents + excluded.cents",
  );

  portionsFor(store, restaurantId, leg, order, paid, opensOrder).forEach(({ line, quantity, cents }, position) => {
    const productId = line.productId ?? `free:${line.productName}`;
    insert.run(restaurantId, at, leg.id, position, productId, line.productName, line.categoryId, quantity, cents);
    addToDay.run(
      restaurantId,
      Math.floor(at / DAY_MS),
      productId,
      line.productName,
      line.categoryId ?? "",
      order.userId,
      quantity,
      cents,
    );
  });
}

/**
 * What was taken off an order and its dishes by hand, and by whom: often not by who took the order. A dish on the house
 * stands apart. All as in the controls.
 */
const reductionsOf = ({
  userId,
  items,
  discountAmount,
  discountGrantedBy = userId,
}: OrderRecord): Array<[memberId: string, amount: number]> => [
  [discountGrantedBy, discountAmount],
  ...items.flatMap((line): Array<[string, number]> => {
    const { lineDiscount, grossUnitPrice, unitPrice, quantity } = line;
    if (!lineDiscount || isOffered(line)) return [];
    return [[lineDiscount.grantedBy ?? userId, (grossUnitPrice - unitPrice) * quantity]];
  }),
];

/** The tip of whoever served, and the reductions and refunds of whoever gave them. */
function recordPerson(
  store: Store,
  restaurantId: string,
  at: number,
  order: OrderRecord,
  leg: PaymentRecord,
  opensOrder: boolean,
): void {
  const { id, userId, tipUserId } = order;
  const { tip } = leg;
  const add = statisticsDb(store).prepare(
    "INSERT INTO stat_person VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET cents = cents + excluded.cents",
  );

  if (tip !== 0) add.run(restaurantId, tipUserId ?? userId, "TIP", at, id, Math.round(tip * 100));
  if (leg.kind === "REFUND")
    add.run(restaurantId, leg.userId ?? userId, "REFUND", at, id, Math.round(-withoutTip(leg) * 100));
  if (!opensOrder) return;

  for (const [memberId, amount] of reductionsOf(order)) {
    const reduced = Math.round(amount * 100);
    if (reduced > 0) add.run(restaurantId, memberId, "DISCOUNT", at, id, reduced);
  }
}

interface Given {
  kind: "GIFT" | "OFFER" | "PROMO";
  key: string;
  name: string;
  quantity: number;
  cost: number;
  revenue: number;
}

/** What an order was given: dishes on the house, the reductions of offers, a promo code. */
function givenWith(order: OrderRecord): Given[] {
  const lines = order.items.flatMap((line): Given[] => {
    const { productName: name, quantity, subtotal: revenue, offerUnitAmount, offerId, offerName = "" } = line;

    return [
      ...(isOffered(line)
        ? [{ kind: "GIFT" as const, key: line.id, name, quantity, cost: line.grossUnitPrice * quantity, revenue: 0 }]
        : []),
      ...(offerUnitAmount
        ? [
            {
              kind: "OFFER" as const,
              key: offerId ?? offerName,
              name: offerName,
              quantity,
              cost: offerUnitAmount * quantity,
              revenue,
            },
          ]
        : []),
    ];
  });
  const { promoCode: code, promoDiscountAmount: cost, total: revenue } = order;
  return code ? [...lines, { kind: "PROMO", key: code, name: code, quantity: 1, cost, revenue }] : lines;
}

/**
 * `sign`: -1 takes back what was given, in rows of their own with amounts below zero: the order may be given something
 * new in the same moment.
 */
function recordGiven(store: Store, restaurantId: string, at: number, order: OrderRecord, sign: 1 | -1): void {
  const insert = statisticsDb(store).prepare(
    "INSERT OR REPLACE INTO stat_given VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
  );

  givenWith(order).forEach(({ kind, key, name, quantity, cost, revenue }, index) => {
    const position = sign > 0 ? index : -1 - index;
    insert.run(
      restaurantId,
      at,
      order.id,
      position,
      kind,
      key,
      name,
      sign * quantity,
      sign * Math.round(cost * 100),
      sign * Math.round(revenue * 100),
      order.displayOrderNumber,
      order.user.name,
    );
  });
}

/** The customer has all the money back: nothing was given to them after all. */
export const takeBackGiven = (store: Store, restaurantId: string, at: number, order: OrderRecord): void =>
  recordGiven(store, restaurantId, at, order, -1);

/** How long an order waited and was prepared, once it is ready. */
export function recordPreparation(
  store: Store,
  restaurantId: string,
  { id, createdAt, userId, preparingAt, readyAt }: OrderRecord,
): void {
  if (!preparingAt || !readyAt) return;
  const created = Date.parse(createdAt);
  const begun = Date.parse(preparingAt);
  statisticsDb(store)
    .prepare("INSERT OR REPLACE INTO stat_kitchen VALUES (?, ?, ?, ?, ?, ?)")
    .run(restaurantId, created, id, userId, Math.max(0, begun - created), Math.max(0, Date.parse(readyAt) - begun));
}
