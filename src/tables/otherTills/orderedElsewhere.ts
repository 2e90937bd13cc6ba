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

/** Nobody sits for longer. */
const LONGEST_VISIT_MS = 12 * 3600_000;

const timeOf = ({ createdAt }: Order): number => Date.parse(createdAt);

/**
 * What the guests of this order owed already when they ordered it, as it says itself. Numbers begin anew at midnight:
 * it means the last order of that number before it.
 */
export const owedBefore = (order: Order, among: readonly Order[]): Order[] =>
  readTableNote(order.kitchenNote).formerOrders.flatMap((number) => {
    const passed = (former: Order) => timeOf(order) - timeOf(former);
    const found = among.filter(
      (former) => numberOfDay(former) === number && passed(former) >= 0 && passed(former) <= LONGEST_VISIT_MS,
    );

    return found.sort((a, b) => passed(a) - passed(b))[0] ?? [];
  });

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
  const open = orders.filter(isOpen).sort((a, b) => timeOf(a) - timeOf(b));
  // The latest order of the same guests says where they sit, and which ones are theirs.
  const latest = new Map(open.flatMap((order) => owedBefore(order, open).map(({ id }) => [id, order] as const)));
  const isOfNow = (order: Order) => now.getTime() - timeOf(order) <= LONGEST_MEAL_MS;
  const found = new Map<string, OrderedElsewhere>();

  for (const order of open) {
    const last = latest.get(order.id) ?? order;
    const { tableName } = tableOfOrder(last, floor);
    if (!tableName || !isOfNow(last)) continue;

    const table = floor.tables.find(({ name }) => tableKey(name) === tableKey(tableName));
    // What has moved there is one sum, until the next order of its guests names it with the rest.
    const guests = last === order && hasMoved(order) ? `moved to ${tableKey(tableName)}` : last.id;
    const known = found.get(guests)?.orders ?? [];
    found.set(guests, { tableId: table?.id, tableName: table?.name ?? tableName, orders: [...known, order] });
  }

  return [...found.values()];
}
