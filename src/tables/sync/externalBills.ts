import { isUnpaid } from "@/core/orders/orderActs";
import { tr } from "@/i18n";
import { isExternalLine, unpaidQuantity } from "@/tables/rules/lines";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import type { TableBill, TableBillOrder } from "../store/billData";

/** Rules about the bills of the waiters' app. Pure. */

export const TABLES_TO_COLLECT_TITLE = "Tables à encaisser";
export const NO_TABLE_TO_COLLECT = "Aucune table à encaisser";

export const EXTERNAL_BILL_PAYMENT_METHODS = [
  { value: "CASH", label: () => tr("Espèces") },
  { value: "COUNTER", label: () => tr("Carte (TPE externe)") },
  { value: "MEAL_VOUCHER", label: () => tr("Ticket resto") },
] as const;
export type ExternalBillMethod = (typeof EXTERNAL_BILL_PAYMENT_METHODS)[number]["value"];

type NamedTable = Pick<FloorTable, "id" | "name">;
type PlacedBill = Pick<TableBill, "tableId" | "tableName">;

const plain = (name: string | undefined) => (name ?? "").trim().toLowerCase();

/** The one table that a bill belongs to: the one it names, else the first that is called the same. */
export function resolveBillTable<T extends NamedTable>(bill: PlacedBill, tables: readonly T[]): T | undefined {
  return (
    tables.find(({ id }) => id === bill.tableId) ?? tables.find(({ name }) => plain(name) === plain(bill.tableName))
  );
}

/** What the waiters' app or other tills have, by its table on this till's plan: the first where a table has several. */
export function byPlanTable<T extends PlacedBill>(served: readonly T[], tables: readonly NamedTable[]): Map<string, T> {
  const found = new Map<string, T>();

  for (const each of served) {
    const id = resolveBillTable(each, tables)?.id;
    if (id !== undefined && !found.has(id)) found.set(id, each);
  }

  return found;
}

export const billsForTable = <B extends PlacedBill>(
  bills: readonly B[],
  table: NamedTable,
  tables: readonly NamedTable[],
): B[] => bills.filter((bill) => resolveBillTable(bill, tables)?.id === table.id);

export const findExternalBillForTable = <B extends PlacedBill>(
  bills: readonly B[],
  table: NamedTable,
  tables: readonly NamedTable[],
): B | null => billsForTable(bills, table, tables)[0] ?? null;

/** The bills of tables that no till has open. */
export const unadoptedBills = <B extends PlacedBill>(
  bills: readonly B[],
  tables: readonly NamedTable[],
  sessions: Readonly<Record<string, TableSession>>,
): B[] =>
  bills.filter((bill) => {
    const table = resolveBillTable(bill, tables);
    return !table || !sessions[table.id];
  });

export const unpaidBillOrders = ({ orders }: Pick<TableBill, "orders">): TableBillOrder[] => orders.filter(isUnpaid);

/** Whether another till serves the table, so that nothing of the bill can be taken onto a table here. */
export const isServedElsewhere = (bill: Pick<TableBill, "orders">): boolean => {
  const unpaid = unpaidBillOrders(bill);
  return unpaid.length > 0 && unpaid.every(({ openAt }) => openAt);
};

export const isBillToCollect = (bill: Pick<TableBill, "status" | "orders">): boolean =>
  bill.status === "BILL_REQUESTED" && unpaidBillOrders(bill).length > 0;

export const isPartiallyPaid = ({
  paidAmount,
  remainingAmount,
}: Pick<TableBill, "paidAmount" | "remainingAmount">): boolean => paidAmount > 0 && remainingAmount > 0;

export function externalBillSummary(bill: Pick<TableBill, "orders" | "covers">): string {
  const { length } = unpaidBillOrders(bill);
  const covers = bill.covers > 1 ? tr(" · {{p0}} couverts", { p0: bill.covers }) : "";
  return tr("{{p0}} commande{{p1}}{{p2}}", { p0: length, p1: length > 1 ? "s" : "", p2: covers });
}

export interface ConfirmedOrders {
  confirmedIds: string[];
  failedId: string | null;
  error: unknown;
}

/** Pays the orders one after the other, up to the first that fails. */
export async function confirmExternalBillOrders<M extends string>(
  orders: ReadonlyArray<Pick<TableBillOrder, "id" | "status">>,
  {
    initiate,
    confirm,
  }: { initiate: (orderId: string) => Promise<unknown>; confirm: (orderId: string, method: M) => Promise<unknown> },
  method: M,
): Promise<ConfirmedOrders> {
  const confirmedIds: string[] = [];

  for (const { id, status } of orders) {
    try {
      if (status === "PENDING") await initiate(id);
      await confirm(id, method);
      confirmedIds.push(id);
    } catch (error) {
      return { confirmedIds, failedId: id, error };
    }
  }

  return { confirmedIds, failedId: null, error: null };
}

export interface ExternalCancellation {
  itemId: string;
  quantity: number;
  /** The order that the waiters' app cancelled as a whole. */
  emptiedOrderId: string | null;
}

const sumOf = (lines: ReadonlyArray<{ quantity: number }>) => lines.reduce((sum, { quantity }) => sum + quantity, 0);

/** What the waiters' app no longer has of the lines taken over from it. What is paid stays. */
export function externalBillCancellations(
  lines: readonly TableLine[],
  { orders }: Pick<TableBill, "orders">,
): ExternalCancellation[] {
  const external = lines.filter((line) => isExternalLine(line) && line.backendOrderId);
  const cancellations: ExternalCancellation[] = [];

  for (const orderId of new Set(external.map(({ backendOrderId }) => backendOrderId))) {
    const order = orders.find(({ id }) => id === orderId);
    const own = external.filter(({ backendOrderId }) => backendOrderId === orderId);

    if (order?.status === "CANCELLED") {
      const unpaid = own.filter((line) => unpaidQuantity(line) > 0);
      cancellations.push(
        ...unpaid.map((line) => ({ itemId: line.id, quantity: unpaidQuantity(line), emptiedOrderId: order.id })),
      );
    } else if (order?.items?.length) {
      const { items } = order;

      for (const name of new Set(own.map((line) => line.name))) {
        const isNamed = (line: { name: string }) => line.name === name;
        let excess = sumOf(own.filter(isNamed)) - sumOf(items.filter(isNamed));

        for (const line of own.filter(isNamed).toReversed()) {
          const quantity = Math.min(excess, unpaidQuantity(line));
          if (quantity <= 0) continue;
          cancellations.push({ itemId: line.id, quantity, emptiedOrderId: null });
          excess -= quantity;
        }
      }
    }
  }

  return cancellations;
}
