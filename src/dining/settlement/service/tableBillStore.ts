import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { round2 } from "@/core/lib/money";
import { isOlder, type Order } from "@/core/orders/order";
import { isPaid, isUnpaid } from "@/core/orders/orderActs";
import { amountToPay } from "@/core/orders/owedFor";
import { fetchOrder } from "@/core/orders/service/orderService";
import { withWhoMay } from "@/core/permissions/withWhoMay";
import { onLogout } from "@/core/session/restaurantSession";
import { withDue } from "@/payments/credits/withDue";
import { depositOn, discountElsewhere, unpaidOrderIds } from "@/tables/rules/money";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore, sessionOf } from "@/tables/store/tableStore";
import { followTableOrder } from "@/tables/sync/followOrders";
import { reconcileTableBills } from "@/tables/sync/reconcileBills";
import type { ChargedOrder } from "../rules/billFigures";
import { readEach } from "./readEach";
import { readUnsettled, reapplyTablePricing } from "./tablePricing";

interface ReadBill {
  /** The bill that was read: the table may have ordered since. */
  key: string;
  /** Null when the server could not be asked, or refused. */
  orders: ChargedOrder[] | null;
  /** Why there are none, in the server's own words when it gave any. */
  problem?: string;
}

/** What the server asks for the tables whose bill is open on this till. */
export const tableBillStore = createStore<{ bills: Readonly<Record<string, ReadBill>> }>()(() => ({ bills: {} }));
onLogout(() => tableBillStore.setState({ bills: {} }));

/** The same as long as the server would ask the same. */
export const billKey = (session: TableSession): string =>
  JSON.stringify([
    unpaidOrderIds(session),
    session.discount ?? null,
    discountElsewhere(session),
    session.loyaltyShares?.length ?? 0,
    session.items.map(({ id, quantity, price, sent }) => [id, quantity, price, sent]),
  ]);

const isCancelled = ({ status }: Order) => status === "CANCELLED";

interface ChargedBill extends ReadBill {
  orders: ChargedOrder[];
}

/** Null for a table that is closed. */
async function chargedBill(tableId: string, attempts: number): Promise<ChargedBill | null> {
  const { followOrder, markOrderPaid, releaseOrder } = tableStore.getState();
  // What a waiter has just given the table off would be taken from its orders again.
  if (sessionOf(tableId)?.externalBillIds?.length) await reconcileTableBills();
  const before = sessionOf(tableId);
  if (!before) return null;

  const orders = await readEach(unpaidOrderIds(before), fetchOrder, attempts);

  for (const order of orders) {
    if (isPaid(order)) {
      followOrder(order);
      markOrderPaid(order.id, order.tip, order.paymentMethod);
    } else if (isCancelled(order)) releaseOrder(order.id);
    else followTableOrder(order);
  }

  const session = sessionOf(tableId);
  if (!session) return null;
  // The kitchen got something meanwhile: it belongs on the same bill.
  if (unpaidOrderIds(session).some((id) => !orders.some((order) => order.id === id)))
    return chargedBill(tableId, attempts);

  const key = billKey(session);
  const unpaid = orders.filter(isUnpaid);
  if (unpaid.length === 0) return { key, orders: [] };

  await reapplyTablePricing(session, unpaid);
  const unpaidIds = unpaid.map(({ id }) => id);
  const readDue = (id: string) => fetchOrder(id).then(withDue);
  const priced = (await readEach(unpaidIds, readDue, attempts)).filter((order) => !isPaid(order));
  const now = sessionOf(tableId) ?? session;

  // What was given in advance for an order is there already. What the table has kept there counts as its own money.
  return {
    key,
    orders: priced.map((order) => {
      const deposit = Math.min(depositOn(now, order.id), order.due?.deposit ?? 0);
      const tip = order.tip ?? 0;
      return { order, total: round2(amountToPay(order) + deposit - tip), tip, deposit };
    }),
  };
}

/**
 * Has the server price the table's orders and reads what it asks for them. What was paid or cancelled elsewhere is off
 * the table afterwards, which may have closed it. Null when the server cannot be asked: a bill that is only shown says
 * so at the first lost answer, and guests can pay their parts meanwhile.
 */
export async function readTableBill(tableId: string, attempts = 1): Promise<ChargedOrder[] | null> {
  const keep = (bill: ReadBill) => {
    const session = sessionOf(tableId);
    // A table that has ordered since owes more than this.
    if (session && billKey(session) === bill.key)
      tableBillStore.setState(({ bills }) => ({ bills: { ...bills, [tableId]: bill } }));
  };

  try {
    const bill = await readUnsettled(() => chargedBill(tableId, attempts));
    if (bill) keep(bill);
    return bill?.orders ?? [];
  } catch (error) {
    reportError("TableSessionPage:fetchDues", error);
    const session = sessionOf(tableId);
    const problem = withWhoMay(error, apiErrorMessage(error, ""));
    if (session) keep({ key: billKey(session), orders: null, ...(problem ? { problem } : {}) });
    return null;
  }
}

const dishesOf = ({ items }: Order): string =>
  items.map(({ id, quantity, unitPrice }) => `${id} ${quantity} ${unitPrice}`).join();

/**
 * The dishes of an order on a bill that was read have changed since. The table's own lines may hear of it late: those
 * of the waiters' app only with their bill.
 */
export const outdatesBill = (tableId: string, heard: Order): boolean =>
  tableBillStore
    .getState()
    .bills[tableId]?.orders?.some(
      ({ order }) => order.id === heard.id && isOlder(order, heard) && dishesOf(order) !== dishesOf(heard),
    ) === true;

/** Undefined while the bill as it stands has not been read. */
export function chargedOrdersOf(
  bills: Readonly<Record<string, ReadBill>>,
  session: TableSession,
): ChargedOrder[] | null | undefined {
  const bill = bills[session.tableId];
  return bill && bill.key === billKey(session) ? bill.orders : undefined;
}
