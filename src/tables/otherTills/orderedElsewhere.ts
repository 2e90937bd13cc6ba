import { numberOfDay } from "@/core/business/displayOrderNumber";
import type { Order } from "@/core/orders/order";
import { isMoneyTaken } from "@/core/orders/orderActs";
import { readTableNote, tableKey } from "@/core/orders/texts/tableNote";
import { type Floor, tableOfOrder } from "@/tables/tableOfOrder";

/**
 * The unpaid orders of guests whom this till does not serve, the oldest first. A table's name may be found twice: for
 * who has left it and for who sits there now, or for guests who ordered at two devices. No order tells which.
 */
export interface OrderedElsewhere {
  /** Missing where the plan of this till has no table of that name. */
  tableId: string | undefined;
  tableName: string;
  orders: readonly Order[];
}

/** Nobody orders nothing for longer: what is unpaid since then is a debt, and no guest of now. */
const LONGEST_MEAL_MS = 6 * 3600_000;

/** Nobody sits for longer. The numbers of orders begin again each day: one from the day before is of other guests. */
const LONGEST_VISIT_MS = 12 * 3600_000;

/** An order of the same guests says that they owed this one already. */
export function isNamedBy(order: Order, later: Order): boolean {
  const passed = Date.parse(later.createdAt) - Date.parse(order.createdAt);
  const isOfVisit = passed >= 0 && passed <= LONGEST_VISIT_MS;
  return isOfVisit && readTableNote(later.kitchenNote).formerOrders.includes(numberOfDay(order));
}

/** A server writes an order and what it tells the kitchen within this time. */
const SAME_MOMENT_MS = 2000;

/** The kitchen had these dishes before there was this order: they have come from another table, each with its own. */
const hasMoved = ({ createdAt, items }: Order): boolean =>
  items.some(({ firedAt }) => firedAt && Date.parse(createdAt) - Date.parse(firedAt) > SAME_MOMENT_MS);

/**
 * What is to be paid at tables that another device serves, or none: all that is known of them is what their orders say.
 * What the waiters' app or our back end tells of a table is shown as such.
 */
export function orderedElsewhere(orders: readonly Order[], floor: Floor, now: Date): OrderedElsewhere[] {
  const served = new Set(Object.values(floor.sessions).flatMap(({ orders: own }) => own.map(({ id }) => id)));
  const isOpen = (order: Order) =>
    !isMoneyTaken(order.paymentStatus) &&
    order.status !== "CANCELLED" &&
    !order.paymentDeferred &&
    !served.has(order.id) &&
    !order.externalTableBillId &&
    !order.due?.payAt;
  const open = orders.filter(isOpen).sort((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));
  // The latest order of the same guests says where they sit, and which ones are theirs. Numbers begin anew at midnight:
  // it means the last one before it.
  const latest = new Map(
    open.flatMap((order, place) =>
      readTableNote(order.kitchenNote).formerOrders.map((number) => {
        const named = open.slice(0, place).findLast((former) => numberOfDay(former) === number);
        return [named?.id, order] as const;
      }),
    ),
  );
  const isOfNow = ({ createdAt }: Order) => now.getTime() - Date.parse(createdAt) <= LONGEST_MEAL_MS;
  const found = new Map<string, OrderedElsewhere>();

  for (const order of open) {
    const later = latest.get(order.id);
    const isOfVisit = later && Date.parse(later.createdAt) - Date.parse(order.createdAt) <= LONGEST_VISIT_MS;
    const last = isOfVisit ? later : order;
    // The first order of a table that this plan lacks may be told by the next one alone.
    const tableName = tableOfOrder(last, floor).tableName ?? tableOfOrder(order, floor).tableName;
    if (!tableName || !isOfNow(last)) continue;

    const table = floor.tables.find(({ name }) => tableKey(name) === tableKey(tableName));
    // What has moved there is one sum, until the next order of its guests names it with the rest.
    const guests = last === order && hasMoved(order) ? `moved to ${tableKey(tableName)}` : last.id;
    const known = found.get(guests)?.orders ?? [];
    found.set(guests, { tableId: table?.id, tableName: table?.name ?? tableName, orders: [...known, order] });
  }

  return [...found.values()];
}
