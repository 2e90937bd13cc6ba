import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import type { Order, OrderItem } from "@/core/orders/order";
import { readActiveOrdersCache } from "@/core/orders/service/orderCaches";
import { fetchOrder } from "@/core/orders/service/orderService";
import { unpaidOrderIds } from "@/tables/rules/money";
import type { TableLine, TableSession } from "@/tables/store/tableData";

export interface TableBillOrders {
  orders: Order[];
  /** As people read them, each once. */
  orderNumbers: string[];
}

const WAITER_LINE = "external:";

/**
 * The orders that a table still owes. One that cannot be read is left out: the bill can be printed without its number.
 */
export async function fetchTableBillOrders(session: TableSession): Promise<TableBillOrders> {
  const cached = new Map(readActiveOrdersCache().map((order) => [order.id, order]));
  const found = await Promise.all(
    unpaidOrderIds(session).map(async (id) => {
      try {
        return cached.get(id) ?? (await fetchOrder(id));
      } catch (error) {
        reportError("tableBillOrders", error);
        return null;
      }
    }),
  );
  const orders = found.filter((order) => order !== null);
  return { orders, orderNumbers: [...new Set(orders.map(getDisplayOrderNumber))] };
}

const productOf = ({ productId, menuItemId }: TableLine): string | undefined =>
  productId ?? (menuItemId.startsWith(WAITER_LINE) ? undefined : menuItemId);

/** The line of the order that it was sent with. */
export function itemOfLine(line: TableLine, orders: readonly Order[]): OrderItem | undefined {
  const product = productOf(line);
  const items = orders.find(({ id }) => id === line.backendOrderId)?.items ?? [];

  return (
    items.find(({ id }) => id === line.backendLineId) ??
    (product ? items.find(({ menuItemId }) => menuItemId === product) : undefined) ??
    items.find(({ name }) => name === line.name)
  );
}

/** The VAT rate of a line: that of its order, else that of the menu. */
export function resolveLineTaxRate(
  line: TableLine,
  orders: readonly Order[],
  menuRateOf: (productId: string) => number | null | undefined,
  fallback: number,
): number {
  const product = productOf(line);
  const rate = itemOfLine(line, orders)?.taxRate ?? (product ? menuRateOf(product) : undefined);
  return typeof rate === "number" && Number.isFinite(rate) ? rate : fallback;
}
