import { wait } from "@/core/lib/wait";
import { definedOnly } from "../kernel/definedOnly";
import type { LongWork } from "../kernel/longWork";
import type { Row } from "../kernel/row";
import type { Store } from "../kernel/store";
import type { OrderLine, OrderRecord } from "../model/orders";
import type { TaxedOrder } from "./receipts";

// What the accounting files need of each paid order. The orders themselves are many times as long: to read those of a
// year takes longer than everything else about its file.
export const SOLD_ORDERS_SCHEMA = `
CREATE TABLE IF NOT EXISTS sold_order (
  restaurant_id TEXT NOT NULL,
  at TEXT NOT NULL,
  order_id TEXT NOT NULL,
  body TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, at, order_id)
) WITHOUT ROWID;
`;

export type BriefOrder = TaxedOrder &
  Pick<OrderRecord, "orderNumber" | "serviceMode" | "fiscalNumber"> & { user: Pick<OrderRecord["user"], "name"> };

const soldDb = (store: Store) => store.withSchema(SOLD_ORDERS_SCHEMA);

const briefLines = (lines: readonly OrderLine[]) =>
  lines.map(({ id, subtotal, taxRate, taxParts, rewardAmount }) => ({
    id,
    subtotal,
    taxRate,
    ...definedOnly({ taxParts, rewardAmount }),
  }));

const briefOf = ({
  orderNumber,
  serviceMode,
  fiscalNumber,
  user,
  items,
  total,
  deliveryFee,
  soldBefore,
}: OrderRecord): BriefOrder => ({
  orderNumber,
  serviceMode,
  ...(fiscalNumber === undefined ? {} : { fiscalNumber }),
  user: { name: user.name },
  items: briefLines(items),
  total,
  deliveryFee,
  ...(soldBefore
    ? {
        soldBefore: soldBefore.map((former) => ({
          items: briefLines(former.items),
          total: former.total,
          deliveryFee: former.deliveryFee,
          refundedItemIds: former.refundedItemIds,
        })),
      }
    : {}),
});

/** Told of each order that is written down. It counts from its payment on. */
export function recordSold(store: Store, restaurantId: string, order: OrderRecord): void {
  if (!order.isFinalized) return;
  soldDb(store)
    .prepare("INSERT OR REPLACE INTO sold_order VALUES (?, ?, ?, ?)")
    .run(restaurantId, order.createdAt, order.id, JSON.stringify(briefOf(order)));
}

/** The paid orders that were made between two moments, by their id. */
export function soldOrders(
  store: Store,
  restaurantId: string,
  { from, to }: { from: string; to: string },
): Map<string, BriefOrder> {
  const rows = soldDb(store)
    .prepare("SELECT order_id, body FROM sold_order WHERE restaurant_id = ? AND at >= ? AND at < ?")
    .all(restaurantId, from, to) as Row[];

  return new Map(rows.map((row) => [String(row.order_id), JSON.parse(String(row.body)) as BriefOrder]));
}

/**
 * Whether the paid orders of earlier versions have their rows. These are written from the newest order to the oldest,
 * so the oldest one tells.
 */
export function hasOldOrders(store: Store, restaurantId: string): boolean {
  const oldest = "SELECT at, order_id FROM stat_visit WHERE restaurant_id = ? ORDER BY at, order_id LIMIT 1";

  return !soldDb(store)
    .prepare(
      `SELECT 1 FROM (${oldest}) visit LEFT JOIN sold_order sold ON sold.restaurant_id = ? AND sold.at = visit.at AND sold.order_id = visit.order_id WHERE sold.order_id IS NULL`,
    )
    .get(restaurantId, restaurantId);
}

const AT_ONCE = 50;
/** Years of orders take some minutes. Nobody waits for them, so the tills come first. */
const PAUSE_MS = 10;

/**
 * Writes down the paid orders of earlier versions, while everybody sells. Until then their files take as long as they
 * did.
 */
export const recordOldOrders: (store: Store) => LongWork<object, null> =
  (store) => async (restaurantId, _question, step) => {
    const older = soldDb(store).prepare(`
    SELECT visit.at, visit.order_id, r.body, sold.order_id IS NOT NULL AS is_known FROM stat_visit visit
    LEFT JOIN sold_order sold ON sold.restaurant_id = visit.restaurant_id AND sold.at = visit.at AND sold.order_id = visit.order_id
    LEFT JOIN records r ON sold.order_id IS NULL AND r.restaurant_id = visit.restaurant_id AND r.kind = 'order' AND r.id = visit.order_id
    WHERE visit.restaurant_id = ? AND (visit.at, visit.order_id) < (?, ?) ORDER BY visit.at DESC, visit.order_id DESC LIMIT ${AT_ONCE}`);

    let last: readonly [at: string, id: string] | undefined = ["~", ""];

    while (last) {
      const before: readonly [at: string, id: string] = last;
      last = await step(() => {
        const rows = older.all(restaurantId, ...before) as Row[];
        for (const { body } of rows)
          if (body !== null) recordSold(store, restaurantId, JSON.parse(String(body)) as OrderRecord);
        const oldest = rows.at(-1);
        return oldest && ([String(oldest.at), String(oldest.order_id)] as const);
      });
      await wait(PAUSE_MS);
    }

    return null;
  };
