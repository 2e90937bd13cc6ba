import { reportError } from "@/core/errors/reportError";
import { isInKitchen } from "@/core/kitchen/inKitchen";
import { tableLeftSince } from "@/core/kitchen/ticketTable";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { readTableNote } from "@/core/orders/texts/tableNote";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { sessionOfOrder } from "@/tables/store/tableStore";
import { fetchActiveTableBills, lastSeenBill } from "@/tables/sync/tableBills";
import { tableOfOrder } from "@/tables/tableOfOrder";

/** Orders that customers place without a till. Every till of the restaurant hears of them; one prints them. */
export const OUTSIDE_ORDER_SOURCES: readonly string[] = ["TABLE_QR", "CLICK_COLLECT", "KIOSK", "DELIVERY"];

/** Nobody cooks these before they are paid. */
const PREPAID_OUTSIDE_SOURCES: readonly string[] = ["CLICK_COLLECT", "KIOSK"];
const KITCHEN_PRINT_STATUSES: readonly string[] = ["PENDING", "PAID", "PREPARING"];

export const isOutsideOrder = ({ source }: Pick<Order, "source">): boolean =>
  OUTSIDE_ORDER_SOURCES.includes(source ?? "");

/** Whether the cooks have an order before its payment, or get it from whichever till hears of that. */
export const isCookedAnyway = (order: Order): boolean => isInKitchen(order) || isOutsideOrder(order);

export function shouldPrintOutsideOrder(order: Pick<Order, "source" | "status" | "paymentStatus">): boolean {
  if (!isOutsideOrder(order) || !KITCHEN_PRINT_STATUSES.includes(order.status)) return false;
  if (!PREPAID_OUTSIDE_SOURCES.includes(order.source ?? "")) return true;
  return order.status !== "PENDING" && (!order.paymentStatus || order.paymentStatus === "SUCCEEDED");
}

/** An order placed at a table comes out under the table's name, as if a waiter had taken it. */
export function tableTicketFromOutsideOrder(
  order: Order,
  bill?: { tableName?: string; covers?: number },
): KitchenOrder {
  const note = readTableNote(order.kitchenNote);
  const tableName = bill?.tableName?.trim() || note.tableName;
  if (!tableName) return order;

  return {
    ...order,
    source: "POS",
    kitchenTableName: tableName,
    kitchenNote: note.rest || null,
    ...(bill?.covers ? { covers: bill.covers } : {}),
  };
}

/** Only its bill says at which table a waiter's order is. Never fails. */
export async function readWaiterBillOf({
  externalTableBillId,
}: Pick<Order, "externalTableBillId">): Promise<ReturnType<typeof lastSeenBill>> {
  if (externalTableBillId)
    await fetchActiveTableBills().catch((error: unknown) => reportError("externalOrderPrinting:bill", error));
  return lastSeenBill(externalTableBillId);
}

/** The tables on whose tickets a waiter's table stands, once its guests have changed tables. Never fails. */
export async function ticketTablesAt(tableName: string): Promise<string | undefined> {
  try {
    const bill = (await fetchActiveTableBills()).find((each) => each.tableName === tableName);
    if (!bill?.events?.some(({ type }) => type === "TABLE_MOVED")) return undefined;

    const orders = await Promise.all(bill.orders.map(({ id }) => fetchOrder(id)));
    const names = orders.map(({ createdAt }) => tableLeftSince(createdAt, bill.events) ?? tableName);
    return names.every((name) => name === tableName) ? undefined : [...new Set(names)].join(", ");
  } catch (error) {
    reportError("waiterKitchenTickets:bill", error);
    return undefined;
  }
}

/** The ticket as it came out the first time: with the table that the order belongs to, and who sits there. */
export function ticketToReprint(order: Order): KitchenOrder {
  const session = sessionOfOrder(order.id);
  // Another till may have sent it, or the table may be free again.
  const { tableName } = tableOfOrder(order);
  const covers = session?.couverts ?? lastSeenBill(order.externalTableBillId)?.covers;
  if (!tableName) return tableTicketFromOutsideOrder(order, undefined);
  return tableTicketFromOutsideOrder(order, { tableName, ...(covers ? { covers } : {}) });
}
