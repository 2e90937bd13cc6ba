import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { asList, asRecord, isRecord, withNumbers } from "@/core/lib/json";
import { getDeviceId } from "@/core/session/device";
import type { TableBill, TableBillItem, TableBillOrder } from "@/tables/store/billData";
import { isBillToCollect } from "./externalBills";

/** A line that the till has not sent yet, as the waiters' app shows it. */
export interface TableBillDraftLine {
  name: string;
  quantity: number;
  unitPrice: number;
  note: string | null;
  options: string[];
}

export interface TableBillEvent {
  eventId: string;
  type: string;
  fromName?: string | null;
  toName: string;
  byName?: string;
  staffId?: string;
}

const BILLS = "/api/admin/table-bills";

const isUnknown = (error: unknown) => readFailure(error).status === 404;

const readItem = (item: TableBillItem): TableBillItem => ({
  ...withNumbers(item, "unitPrice"),
  ...(item.selectedOptions
    ? { selectedOptions: item.selectedOptions.map((option) => withNumbers(option, "price")) }
    : {}),
  ...(item.lineDiscount ? { lineDiscount: withNumbers(item.lineDiscount, "value", "amount") } : {}),
});

/** Without its table where that is this till's own. */
const readOrder = ({ openAt, ...order }: TableBillOrder): TableBillOrder => ({
  ...withNumbers(order, "total"),
  ...(order.items ? { items: order.items.map(readItem) } : {}),
  ...(openAt && openAt.deviceId !== getDeviceId() ? { openAt } : {}),
});

const readBill = (bill: TableBill): TableBill => ({
  ...withNumbers(bill, "tip", "paidAmount", "remainingAmount"),
  ...(bill.discount ? { discount: withNumbers(bill.discount, "value") } : {}),
  orders: (asList(bill.orders) as TableBillOrder[]).map(readOrder),
});

/** A server that knows no such bills has none. */
async function fetchBills(
  ...queries: Array<{ status: TableBill["status"]; includeEmpty?: true }>
): Promise<TableBill[]> {
  try {
    const answers = await Promise.all(queries.map((params) => getClient().get<unknown>(BILLS, { params })));
    const bills = answers.flatMap(({ data }) => asList(asRecord(asRecord(data).data).bills)).filter(isRecord);
    return (bills as unknown as TableBill[]).map(readBill);
  } catch (error) {
    if (isUnknown(error)) return [];
    throw error;
  }
}

/** Whoever asked for the bill in the waiters' app and still owes something. */
export const fetchBillRequestedTableBills = async (): Promise<TableBill[]> =>
  (await fetchBills({ status: "BILL_REQUESTED" })).filter(isBillToCollect);

let lastActive: TableBill[] = [];

/** The tables with something on them. */
export async function fetchActiveTableBills(): Promise<TableBill[]> {
  lastActive = (await fetchBills({ status: "OPEN" }, { status: "BILL_REQUESTED" })).filter(
    ({ orders, deferred }) => orders.length > 0 && !deferred,
  );
  return lastActive;
}

/** As it was last read, for paper that cannot wait for the server. */
export const lastSeenBill = (billId: string | undefined): TableBill | undefined =>
  lastActive.find(({ id }) => id === billId);

export const fetchEmptyOpenTableBills = async (): Promise<TableBill[]> =>
  (await fetchBills({ status: "OPEN", includeEmpty: true })).filter(({ orders }) => orders.length === 0);

const post = async (billId: string, action: string, body?: unknown): Promise<void> => {
  await getClient().post(`${BILLS}/${encodeURIComponent(billId)}/${action}`, body);
};

export const saveTableBillDraft = (billId: string, lines: readonly TableBillDraftLine[]): Promise<void> =>
  post(billId, "draft", { lines });
export const attachOrdersToTableBill = (billId: string, orderIds: readonly string[]): Promise<void> =>
  post(billId, "attach-orders", { orderIds });
export const postTableBillEvent = (billId: string, event: TableBillEvent): Promise<void> =>
  post(billId, "events", event);
export const registerTableBillPayments = (billId: string, paidAmount: number): Promise<void> =>
  post(billId, "register-payments", { paidAmount });

/** One bill after the other, up to the first that fails. A bill that the server no longer knows needs nothing. */
async function forEachBill(
  billIds: readonly string[],
  context: string,
  change: (billId: string) => Promise<void>,
): Promise<boolean> {
  for (const id of billIds) {
    try {
      await change(id);
    } catch (error) {
      if (isUnknown(error)) continue;
      reportError(context, error);
      return false;
    }
  }

  return true;
}

export const reopenTableBills = (billIds: readonly string[]): Promise<boolean> =>
  forEachBill(billIds, "tableBills:reopen", (id) => post(id, "reopen", {}));

export const relocateTableBills = (billIds: readonly string[], toTableId: string): Promise<boolean> =>
  forEachBill(billIds, "tableBills:relocate", (id) => post(id, "relocate", { toTableId }));

/** Never fails: the waiters' app hears of the others all the same. */
export async function requestTableBills(billIds: readonly string[]): Promise<void> {
  for (const id of billIds)
    await post(id, "request", {}).catch((error: unknown) => reportError("tableBills:request", error));
}

/** A bill that the server no longer knows is over. */
const whereOpen = (done: Promise<void>): Promise<void> =>
  done.catch((error: unknown) => {
    if (!isUnknown(error)) throw error;
  });

export const withdrawTableBillPayments = (billId: string): Promise<void> =>
  whereOpen(registerTableBillPayments(billId, 0));
export const settleTableBill = (billId: string): Promise<void> => whereOpen(post(billId, "settle"));
