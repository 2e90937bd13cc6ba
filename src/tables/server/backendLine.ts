import { isSameAmount } from "@/core/lib/money";
import type { Order, OrderItem } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { isExternalLine } from "@/tables/rules/lines";
import { unpaidOrderIds } from "@/tables/rules/money";
import { isPreparedAlike } from "@/tables/rules/orderLines";
import type { TableLine, TableSession } from "@/tables/store/tableData";

/** The order of the server, and the line in it, that hold a line of a table. */
export interface BackendLine {
  orderId: string;
  lineId: string;
}

export interface FoundLine extends BackendLine {
  order: Order;
  item: OrderItem;
}

/**
 * Lines of the order that stand for other dishes of the table: a twin that a colleague cancelled must not take them
 * along.
 */
const isOthers = ({ items }: Pick<TableSession, "items">, line: TableLine, lineId: string): boolean =>
  items.some((other) => other.id !== line.id && other.backendLineId === lineId && line.backendLineId !== lineId);

/**
 * How well an order's line fits a table's, best first. A dish with other options or another note is another guest's.
 */
function fit(item: OrderItem, line: TableLine): number {
  const isSameDish = isPreparedAlike(line, item);
  // The waiters' app names the options of its lines, and not what they are.
  if (!isSameDish && !isExternalLine(line)) return 0;
  const isSamePrice = isSameAmount(item.unitPrice, line.price);
  return 1 + (isSameDish ? 4 : 0) + (isSamePrice ? 2 : 0) + (item.quantity === line.quantity ? 1 : 0);
}

function lineIn(order: Order, session: TableSession, line: TableLine, quantity: number): OrderItem | undefined {
  const large = order.items.filter((item) => item.quantity >= quantity && !isOthers(session, line, item.id));
  const own = large.find(({ id }) => id === line.backendLineId);
  if (own) return own;

  const [best] = large
    .filter((item) => (isExternalLine(line) ? item.name === line.name : item.menuItemId === line.menuItemId))
    .map((item) => ({ item, fit: fit(item, line) }))
    .filter(({ fit: value }) => value > 0)
    .sort((a, b) => b.fit - a.fit);

  return best?.item;
}

/** Where the server has so many units of this line, or null. Fails when the server cannot be asked. */
export async function resolveBackendLine(
  session: TableSession,
  line: TableLine,
  quantity: number,
): Promise<FoundLine | null> {
  for (const orderId of line.backendOrderId ? [line.backendOrderId] : unpaidOrderIds(session)) {
    const order = await fetchOrder(orderId);
    const item = order.status === "CANCELLED" ? undefined : lineIn(order, session, line, quantity);
    if (item) return { orderId, lineId: item.id, order, item };
  }

  return null;
}

/** Whether a line that was not found in its order has been cancelled elsewhere. */
export function isGoneFrom(order: Order, session: TableSession, line: TableLine): boolean {
  if (order.status === "CANCELLED") return true;
  const items = order.items.filter(({ id }) => !isOthers(session, line, id));

  return isExternalLine(line)
    ? !items.some(({ name }) => name === line.name)
    : Boolean(line.backendLineId) &&
        !items.some(({ id, menuItemId }) => id === line.backendLineId || menuItemId === line.menuItemId);
}
