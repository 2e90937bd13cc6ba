import { readFailure } from "@/core/http/failures";
import type { OrderDue } from "@/core/orders/orderActs";
import { getDeviceId } from "@/core/session/device";
import { takenOnBill } from "@/tables/rules/billMoney";
import { tableStore } from "@/tables/store/tableStore";
import { isSharedFloorPlan } from "../floor/isSharedFloorPlan";
import { resolveBillTable } from "./externalBills";
import { fetchActiveTableBills } from "./tableBills";

/**
 * The waiters' table at which an order is paid, because guests have paid a part of its bill. A plain server says so of
 * the bill alone: in a list of orders the whole order would be asked for once more.
 */
export async function partlyPaidTableOf(
  orderId: string,
): Promise<Pick<OrderDue, "takenAtTable" | "payAt"> | undefined> {
  if (!isSharedFloorPlan()) return undefined;

  const bills = await fetchActiveTableBills().catch((error: unknown) => {
    // Whoever may not read the bills of tables still collects orders.
    if (readFailure(error).kind === "refused") return [];
    throw error;
  });

  const bill = bills.find(({ orders }) => orders.some(({ id }) => id === orderId));
  const table = bill && resolveBillTable(bill, tableStore.getState().tables);
  const takenAtTable = bill ? takenOnBill(bill) : 0;
  if (!table || takenAtTable === 0) return undefined;
  return { takenAtTable, payAt: { tableId: table.id, tableName: table.name, deviceId: getDeviceId() } };
}
