import { isAxiosError } from "axios";
import { getClient } from "@/core/http/client";
import { asList, asRecord, isRecord } from "@/core/lib/json";

/** A table of the waiter app, as the server keeps it. */
export interface TableBill {
  id: string;
  tableId?: string | null;
  tableName: string;
  status: "OPEN" | "BILL_REQUESTED";
  covers: number;
  orders: Array<Record<string, unknown>>;
  deferred?: boolean;
}

async function fetchBills(status: TableBill["status"]): Promise<TableBill[]> {
  const { data } = await getClient().get<unknown>("/api/admin/table-bills", { params: { status } });
  return asList(asRecord(asRecord(data).data).bills).filter(isRecord) as unknown as TableBill[];
}

/** The waiter app's tables with something on them. A server that knows no such tables has none. */
export async function fetchActiveTableBills(): Promise<TableBill[]> {
  try {
    const bills = await Promise.all([fetchBills("OPEN"), fetchBills("BILL_REQUESTED")]);
    return bills.flat().filter(({ orders, deferred }) => asList(orders).length > 0 && !deferred);
  } catch (error) {
    if (isAxiosError(error) && error.response?.status === 404) return [];
    throw error;
  }
}
