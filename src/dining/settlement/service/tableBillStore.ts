import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/orderService";
import { amountToPay } from "@/core/orders/owedFor";
import { onLogout } from "@/core/session/restaurantSession";
import { unconfirmedOrderIds } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { followTableOrder } from "@/tables/sync/followOrders";
import type { ChargedOrder } from "../rules/billFigures";
import { reapplyTablePricing } from "./tablePricing";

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
    unconfirmedOrderIds(session),
    session.discount ?? null,
    session.loyaltyShares?.length ?? 0,
    session.items.map(({ id, quantity, price, sent }) => [id, quantity, price, sent]),
  ]);

const isPaid = ({ paymentStatus }: Order) => paymentStatus === "SUCCEEDED";
const isCancelled = ({ status }: Order) => status === "CANCELLED";

async function chargedOrders(tableId: string): Promise<ChargedOrder[]> {
  const { sessions, markOrderPaid, releaseOrder } = tableStore.getState();
  const before = sessions[tableId];
  if (!before) return [];
  const orders = await Promise.all(unconfirmedOrderIds(before).map(fetchOrder));
  for (const order of orders) {
    if (isPaid(order)) markOrderPaid(order.id, order.tip);
    else if (isCancelled(order)) releaseOrder(order.id);
    else followTableOrder(order);
  }
  const session = tableStore.getState().sessions[tableId];
  const unpaidIds = orders.filter((order) => !isPaid(order) && !isCancelled(order)).map(({ id }) => id);
  if (!session || unpaidIds.length === 0) return [];
  await reapplyTablePricing(session, unpaidIds, orders.filter(isPaid));
  return (await Promise.all(unpaidIds.map(fetchOrder))).filter((order) => !isPaid(order)).map((order) => {
    const { tip = 0 } = order;
    // What was given in advance for it is there already.
    return { order, total: round2(amountToPay(order) - tip), tip };
  });
}

/**
 * Has the server price the table's orders and reads what it asks for them. What was paid or cancelled elsewhere is off
 * the table afterwards, which may have closed it. Null when the server cannot be asked.
 */
export async function readTableBill(tableId: string): Promise<ChargedOrder[] | null> {
  let problem: string | undefined;
  const orders = await chargedOrders(tableId).catch((error: unknown) => {
    reportError("TableSessionPage:fetchDues", error);
    problem = apiErrorMessage(error, "") || undefined;
    return null;
  });
  const session = tableStore.getState().sessions[tableId];
  if (session) tableBillStore.setState(({ bills }) => ({ bills: { ...bills, [tableId]: { key: billKey(session), orders, ...(problem ? { problem } : {}) } } }));
  return orders;
}

/** Undefined while the bill as it stands has not been read. */
export function readBillOf(bills: Readonly<Record<string, ReadBill>>, session: TableSession): ChargedOrder[] | null | undefined {
  const bill = bills[session.tableId];
  return bill?.key === billKey(session) ? bill.orders : undefined;
}
