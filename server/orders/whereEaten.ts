import { tableLeftSince } from "@/core/kitchen/ticketTable";
import { readTableNote } from "@/core/orders/texts/tableNote";
import type { Store } from "../kernel/store";
import { kinds, type OrderRecord } from "../model";
import type { Desk } from "./rights/desk";
import { openTableOf } from "./tables/openTables";
import { tableBills } from "./tables/tableBills";

const billOf = (store: Store, restaurantId: string, { externalTableBillId: id }: OrderRecord) =>
  id ? tableBills(store).find(restaurantId, id) : undefined;

/** The table that an order was made for, as people call it. */
export const tableNameOf = (store: Store, restaurantId: string, order: OrderRecord): string | undefined =>
  billOf(store, restaurantId, order)?.tableName ||
  (order.table && kinds(store).tables.find(restaurantId, order.table.id)?.name) ||
  order.tableName ||
  readTableNote(order.kitchenNote).tableName;

/**
 * The table that an order is for, and how many sit there. The till that changes a table's order says where the guests
 * are by now.
 */
export function whereEaten(desk: Desk, order: OrderRecord): { table?: string; covers?: number } {
  const { store, restaurantId, tableSaid } = desk;
  const table = tableSaid || openTableOf(desk, order.id)?.tableName || tableNameOf(store, restaurantId, order);
  const covers = order.table?.covers ?? billOf(store, restaurantId, order)?.covers;
  return { ...(table ? { table } : {}), ...(covers ? { covers } : {}) };
}

/** The table on the kitchen's ticket of an order: its guests may sit elsewhere by now. */
export function ticketTableOf({ store, restaurantId }: Desk, order: OrderRecord): string | undefined {
  const bill = billOf(store, restaurantId, order);
  return order.ticketTable ?? order.tableName ?? tableLeftSince(order.createdAt, bill?.events) ?? bill?.tableName;
}
