import { changePaper, type PaperLine } from "@/core/kitchen/changePaper";
import { WHEN_CALLED } from "@/core/kitchen/heldWords";
import { isInKitchen } from "@/core/kitchen/inKitchen";
import type { Order } from "@/core/orders/order";
import { normalizeOrder } from "@/core/orders/service/normalizeOrder";
import { OPEN_ORDER_STATUSES, type OrderRecord } from "../../model";
import type { Desk } from "../rights/desk";
import { openTableOf } from "../tables/openTables";

/** With the delays that dishes have just been given: the kitchen still reads the former ones. */
function withWaits(before: OrderRecord, after: OrderRecord, now: Date): Order {
  const delayIn = ({ items }: OrderRecord, lineId: string) => items.find(({ id }) => id === lineId)?.holdDelayMinutes;
  const minutesSince = Math.ceil((now.getTime() - Date.parse(after.createdAt)) / 60_000);
  const order = normalizeOrder(after);

  const items = order.items.map((item) => {
    const delay = delayIn(after, item.id);
    const isNews = item.isHeld && delay !== undefined && delay !== delayIn(before, item.id);
    if (isNews && delay === 0) return delayIn(before, item.id) ? { ...item, wanted: WHEN_CALLED } : item;
    return isNews && delay > minutesSince ? { ...item, wanted: `Dans ${delay - minutesSince} min` } : item;
  });

  return { ...order, items };
}

/** What else the cooks have for the same guests. */
function cookedBeside(desk: Desk, order: OrderRecord): Order[] {
  const table = openTableOf(desk, order.id);
  if (!table) return [];

  const isOfTable = ({ id }: OrderRecord) => {
    const other = openTableOf(desk, id);
    return id !== order.id && other?.tableId === table.tableId && other.deviceId === table.deviceId;
  };

  return desk.kinds.orders
    .list(desk.restaurantId, { state: OPEN_ORDER_STATUSES })
    .filter((other) => isOfTable(other) && isInKitchen(other))
    .map((other) => normalizeOrder(other));
}

/**
 * What the kitchen must hear of the difference between two states of an order. Nothing when it has not heard of the
 * order yet.
 */
export function kitchenPaper(desk: Desk, before: OrderRecord, after: OrderRecord, reason?: string): PaperLine[] {
  const isSame =
    before.items === after.items &&
    before.refundedItemIds === after.refundedItemIds &&
    before.serviceMode === after.serviceMode;

  if ((isSame && after.status !== "CANCELLED") || !isInKitchen(before)) return [];

  return changePaper(normalizeOrder(before), withWaits(before, after, desk.now), {
    reasonFor: () => reason,
    beside: cookedBeside(desk, after),
  });
}
