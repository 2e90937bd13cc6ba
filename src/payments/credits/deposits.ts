import { getClient } from "@/core/http/client";
import { writeOnce } from "@/core/http/writeOnce";
import { asRecord, toNumber } from "@/core/lib/json";
import { getDeviceId } from "@/core/session/device";

const DEPOSITS = "/api/admin/cash/deposits";
const MAX_ORDERS = 200;

/** The cash held on each order; one without a deposit may be missing. */
export type DepositBalances = Record<string, number>;

export async function getDepositBalances(orderIds: readonly string[]): Promise<DepositBalances> {
  if (orderIds.length === 0) return {};
  const { data } = await getClient().get<unknown>(DEPOSITS, { params: { orderIds: orderIds.slice(0, MAX_ORDERS).join(",") } });
  return Object.fromEntries(Object.entries(asRecord(asRecord(data).balances)).map(([id, amount]) => [id, toNumber(amount)]));
}

/**
 * Takes cash in advance on an order that stays unpaid, and gives what is now held on it. With the orders of a table,
 * it is cash that the table had already handed over.
 */
export async function createDeposit(orderId: string, amount: number, tablePartialOrderIds: readonly string[] = []): Promise<number> {
  const body = { orderId, amount, deviceId: getDeviceId(), ...(tablePartialOrderIds.length > 0 ? { tablePartialOrderIds } : {}) };
  return toNumber(asRecord(await writeOnce("post", DEPOSITS, body)).balance);
}

/** Gives the whole deposit back, and says how much that was. */
export const refundDeposit = async (orderId: string): Promise<number> =>
  toNumber(asRecord(await writeOnce("post", `${DEPOSITS}/${orderId}/refund`, { deviceId: getDeviceId() })).refunded);

/** Tells the server of cash received at a table before its orders are settled. Never sent again: the settlement counts it anyway. */
export async function recordTablePartial(orderId: string, amount: number, tableName?: string | null): Promise<void> {
  await getClient().post("/api/admin/cash/table-partials", { orderId, amount, tableName: tableName || null, deviceId: getDeviceId() });
}
