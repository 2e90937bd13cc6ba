import type { Context } from "../kernel/api";
import { regularly } from "../kernel/regularly";
import { type Kinds, OPEN_ORDER_STATUSES, type OrderRecord } from "../model";
import { changeOrder } from "./change";
import { hasHeldDish, withSent } from "./kitchen/kitchen";
import { Desk } from "./rights/desk";

export const AUTO_CLOSE_SETTING = "order-auto-close";
/** 0 never closes anything. */
export const DEFAULT_AUTO_CLOSE = { orderAutoCloseHours: 24 };
const EVERY_MS = 20_000;

const withDueSent = (order: OrderRecord, now: Date): OrderRecord =>
  withSent(
    order,
    ({ holdDelayMinutes = 0 }) =>
      holdDelayMinutes > 0 && Date.parse(order.createdAt) + holdDelayMinutes * 60_000 <= now.getTime(),
    now,
  );

/**
 * Served, and nothing has happened to it since. An order that was never paid nor sent stays open: somebody has to say
 * what became of it. So does one with a dish that is made when it is called for, such as the cake for the day after
 * tomorrow.
 */
const isForgotten = (order: OrderRecord, hours: number, now: Date) =>
  hours > 0 &&
  ["PAID", "PREPARING", "READY"].includes(order.status) &&
  now.getTime() - Date.parse(order.updatedAt) > hours * 3_600_000 &&
  !hasHeldDish(order);

/** What happens to open orders by itself: held lines whose time has come go to the kitchen, old orders are closed. */
export function runOrderClock({ store, realtime, now }: Context, kinds: Kinds): void {
  for (const restaurantId of store.restaurants("account")) {
    const at = now();
    const events: Array<Parameters<Desk["emit"]>> = [];
    const desk = new Desk({
      store,
      kinds,
      restaurantId,
      now: at,
      actor: null,
      emit: (...event) => void events.push(event),
    });
    const hours = store.setting(restaurantId, AUTO_CLOSE_SETTING, DEFAULT_AUTO_CLOSE).orderAutoCloseHours;
    const open = kinds.orders.list(restaurantId, { state: OPEN_ORDER_STATUSES });
    const isOver = (order: OrderRecord) => isForgotten(order, hours, at);
    const due = open.filter((order) => isOver(order) || withDueSent(order, at) !== order);
    if (due.length === 0) continue;

    store.transaction(() => {
      for (const order of due) {
        const { id } = order;
        if (isOver(order))
          changeOrder(desk, id, { act: "advanceStatus" }, (now) => ({
            ...now,
            status: "COMPLETED",
            autoClosedAt: at.toISOString(),
          }));
        else changeOrder(desk, id, { act: "fire" }, (now) => withDueSent(now, at));
      }
    });
    for (const event of events) realtime.emit(restaurantId, ...event);
  }
}

export const startOrderClock = (context: Context, kinds: Kinds): void =>
  regularly(context.store, "order clock", EVERY_MS, () => runOrderClock(context, kinds));
