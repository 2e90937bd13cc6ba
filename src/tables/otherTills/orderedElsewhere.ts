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

/** Dishes that change tables together become an order each: nobody seats other guests between two of them. */
const TOGETHER_MS = 10_000;

const isTogether = (order: Order, before: Order | undefined): boolean =>
  before !== undefined &&
  order.userName === before.userName &&
  Date.parse(order.createdAt) - Date.parse(before.createdAt) <= TOGETHER_MS;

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
  // The latest order of the same guests says where they sit, and which ones are theirs.
  const latest = new Map(
    open.flatMap((order) => readTableNote(order.kitchenNote).formerOrders.map((number) => [number, order] as const)),
  );
  const isOfNow = ({ createdAt }: Order) => now.getTime() - Date.parse(createdAt) <= LONGEST_MEAL_MS;
  const found = new Map<string, OrderedElsewhere>();

  for (const order of open) {
    const { tableName: ordered } = tableOfOrder(order, floor);
    const named = latest.get(numberOfDay(order));
    const last = named && named.createdAt >= order.createdAt ? named : order;
    if (!ordered || !isOfNow(last)) continue;
    const tableName = tableOfOrder(last, floor).tableName ?? ordered;
    const table = floor.tables.find(({ name }) => tableKey(name) === tableKey(tableName));
    const guests = { tableId: table?.id, tableName: table?.name ?? tableName };
    const together = [...found].find(
      ([, known]) => last === order && known.tableName === guests.tableName && isTogether(order, known.orders.at(-1)),
    );
    const key = together?.[0] ?? last.id;
    found.set(key, { ...guests, orders: [...(found.get(key)?.orders ?? []), order] });
  }

  return [...found.values()];
}
