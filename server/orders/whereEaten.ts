import { readTableNote } from "@/core/orders/tableNote";
import type { OrderRecord } from "../model";
import type { Desk } from "./desk";
import { tableBills } from "./tableBills";
import { openTableOf } from "./openTables";

/**
 * The table that an order is for, as people call it, and how many sit there. The till that changes a table's order says
 * where the guests are by now.
 */
export function whereEaten(desk: Desk, order: OrderRecord): { table?: string; covers?: number } {
  const { kinds, store, restaurantId, tableSaid } = desk;
  const bill = order.externalTableBillId ? tableBills(store).find(restaurantId, order.externalTableBillId) : undefined;
  const onPlan = order.table ? kinds.tables.find(restaurantId, order.table.id) : undefined;
  const table =
    tableSaid ||
    openTableOf(desk, order.id)?.tableName ||
    bill?.tableName ||
    onPlan?.name ||
    order.tableName ||
    readTableNote(order.kitchenNote).tableName;
  const covers = order.table?.covers ?? bill?.covers;
  return { ...(table ? { table } : {}), ...(covers ? { covers } : {}) };
}
