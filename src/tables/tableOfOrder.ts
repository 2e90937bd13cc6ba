import { knowsAdditions } from "@/core/http/additions";
import type { Order } from "@/core/orders/order";
import { readTableNote, tableKey } from "@/core/orders/texts/tableNote";
import type { TableData } from "./store/tableData";
import { sessionOfOrder, tableStore } from "./store/tableStore";
import { lastSeenBill } from "./sync/tableBills";

export type Floor = Pick<TableData, "tables" | "sessions">;
type PlacedOrder = Pick<Order, "id" | "due" | "externalTableBillId" | "tableName" | "kitchenNote">;

/** The guests may have changed tables since they ordered: the till that serves them knows, and so does their bill. */
function tableNow({ id: orderId, due, externalTableBillId, tableName }: PlacedOrder, floor: Floor): string | undefined {
  const tableId = sessionOfOrder(orderId, floor)?.tableId;

  return (
    floor.tables.find(({ id }) => id === tableId)?.name ??
    due?.payAt?.tableName ??
    lastSeenBill(externalTableBillId)?.tableName ??
    tableName
  );
}

/** The table that an order is for, as people call it, and what was said of its dishes. */
export function tableOfOrder(
  order: PlacedOrder,
  floor: Floor = tableStore.getState(),
): { tableName: string | undefined; said: string } {
  const now = tableNow(order, floor);
  const note = order.kitchenNote ?? "";
  const { tableName, rest } = readTableNote(note);
  const names = [now ?? "", ...floor.tables.map(({ name }) => name)];
  // "Table pressée" is what a cashier says of customers.
  const isTable = tableName && (note.includes("—") || names.some((name) => tableKey(name) === tableKey(tableName)));
  return isTable ? { tableName: now ?? tableName, said: rest } : { tableName: now, said: note };
}

/**
 * Whether its guests may have paid a part at their table: a plain server tells no other till of a card there, and not
 * how much was cash. Who ordered with their phone has no till there, and what a table leaves unpaid has had no card.
 */
export const mayHavePaidApart = (order: PlacedOrder & Pick<Order, "source" | "paymentDeferred">): boolean =>
  !knowsAdditions() &&
  order.source !== "TABLE_QR" &&
  !order.paymentDeferred &&
  !order.externalTableBillId &&
  tableOfOrder(order).tableName !== undefined;
