import { sealOrder } from "../fiscal/journal";
import type { OrderRecord } from "../model";
import { recordPreparation, takeBackGiven } from "../stats/ledger";
import { bookExchange, keepSoldVersion } from "./money/legs";
import type { Desk } from "./rights/desk";
import { indexOrder } from "./search";
import { moveStock } from "./stock";
import { orderAnswer, withoutContact } from "./wire";

/**
 * Only for `changeOrder` and for new orders. Writes an order down, takes what it sells out of the stock, and tells
 * every till. `isMoved`: dishes go from it to another table.
 */
export function saveOrder(desk: Desk, before: OrderRecord | null, after: OrderRecord, isMoved = false): OrderRecord {
  const { store, kinds, restaurantId, now } = desk;
  const saved = { ...keepSoldVersion(before, after), updatedAt: now.toISOString() };
  kinds.orders.put(restaurantId, saved);
  indexOrder(store, restaurantId, saved);
  sealOrder(store, restaurantId, saved);
  moveStock(desk, before, saved, isMoved);
  if ((saved.soldBefore?.length ?? 0) > (before?.soldBefore?.length ?? 0)) bookExchange(desk, saved);
  if (saved.paymentStatus === "REFUNDED" && before?.paymentStatus !== "REFUNDED")
    takeBackGiven(store, restaurantId, now.getTime(), saved);
  if (saved.readyAt && saved.readyAt !== before?.readyAt) recordPreparation(store, restaurantId, saved);
  const answer = orderAnswer(desk, saved);
  desk.emit(before ? "order:updated" : "order:created", answer, {
    needs: "view_customers",
    without: withoutContact(answer),
  });
  return saved;
}
