import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { readFailure } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { withoutOtherWindows } from "@/core/lib/windowLock";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { amountToPay, withDeposit } from "@/core/orders/owedFor";
import { fetchOrder, setOrderTip } from "@/core/orders/service/orderService";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import {
  getDeposits,
  keepTableCash,
  recordTablePartial,
  refundDeposit,
  unansweredTableCash,
} from "@/payments/credits/deposits";
import { cashIn, cashOnOrders, depositOn, legsInHand, unpaidOrderIds } from "@/tables/rules/money";
import { givenTip } from "@/tables/rules/tips";
import { emptyOrdersBy } from "@/tables/server/lineChange";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore, sessionOf, sessionOfOrder } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { areLastCents, type Deposit, spreadTableCash } from "../rules/deposits";

/**
 * A plain server does not tell other tills what was taken at a table, but it does tell them of deposits. So the cash of
 * a table stands on its unpaid orders: paid at another till, they cost the rest.
 */

const sum = (amounts: readonly number[]) => round2(amounts.reduce((total, amount) => total + amount, 0));

/** A bill of the waiters' app has a sum of its own for what was taken. */
export const keepsDeposits = (session: TableSession): boolean =>
  !knowsAdditions() &&
  !session.takesNoDeposit &&
  !session.externalBillIds?.length &&
  unpaidOrderIds(session).length > 0;

/** Cash that stands on no order is in the drawer's figures alone. */
export function tellTableCash(orderId: string, amount: number, tableName: string): void {
  recordTablePartial(orderId, amount, tableName).catch((error: unknown) => {
    reportError("TableSessionPage:partialCash", error);
    toast(tr("Paiement partiel non transmis au serveur : il ne sera compté qu’au règlement de la table."), "error");
  });
}

/** The cash of which the server does not know yet. */
const untoldCash = (session: TableSession): number => round2(cashIn(legsInHand(session)) - cashOnOrders(session));

const ordersWithCash = (session: TableSession) => unpaidOrderIds(session).filter((id) => depositOn(session, id) > 0);

const hasCashToTell = (session: TableSession): boolean =>
  !areLastCents(untoldCash(session), ordersWithCash(session).length);

const turns = new Map<string, Promise<unknown>>();

/** One after the other, in all windows of the till: a deposit that is on its way would be taken for somebody else's. */
export function inTurn<T>(tableId: string, work: () => Promise<T>): Promise<T> {
  const before = turns.get(tableId) ?? Promise.resolve();
  const turn = before.then(() => withoutOtherWindows(`table_cash_${tableId}`, work));
  const ended = turn.catch(() => undefined).finally(() => turns.get(tableId) === ended && turns.delete(tableId));
  turns.set(tableId, ended);
  return turn;
}

/** The server itself has said no. */
function isRefused(error: unknown): boolean {
  const { kind, status } = readFailure(error);
  return kind === "refused" && status !== undefined;
}

/** It is noted already: what got no answer is sent again as it was, and found if it had arrived. */
async function send({ orderId, amount }: Deposit): Promise<void> {
  try {
    await keepTableCash(orderId, amount);
  } catch (error) {
    if (isRefused(error) || unansweredTableCash([orderId]).length === 0)
      tableStore.getState().changeDeposit(orderId, -amount);
    throw error;
  }
}

const unansweredAt = (session: TableSession) => unansweredTableCash(ordersWithCash(session));

/** A tip that was given in cash stands on an order too: as a deposit alone it would pay for another guest's dish. */
async function withCashTip(session: TableSession, orders: readonly Order[], given: number): Promise<Order[]> {
  const [first, ...others] = orders;
  if (!first) return [];

  const tip = Math.max(first.tip ?? 0, round2(given - sum(others.map((order) => order.tip ?? 0))));
  if (tip > (first.tip ?? 0)) await setOrderTip(first.id, tip, session.servedBy?.id);
  return [{ ...first, tip }, ...others];
}

async function depositUntold(tableId: string): Promise<void> {
  const session = sessionOf(tableId);
  if (!session || session.booking || !keepsDeposits(session)) return;

  for (const deposit of unansweredAt(session)) await send(deposit);
  if (!hasCashToTell(session)) return;

  const cash = untoldCash(session);
  const orderIds = unpaidOrderIds(session);
  const [orders, deposits] = await Promise.all([Promise.all(orderIds.map(fetchOrder)), getDeposits(orderIds)]);
  const open = orders.filter((order) => stageOf(order) !== "paid" && stageOf(order) !== "cancelled");
  const cashTip = givenTip(session, ({ method }) => method === "CASH");
  const dues = (await withCashTip(session, open, cashTip)).map((order) => ({
    id: order.id,
    due: amountToPay(withDeposit(order, deposits[order.id] ?? 0)),
    tip: Math.min(cashTip, order.tip ?? 0),
  }));

  for (const deposit of spreadTableCash(cash, dues, session)) {
    // The table may have been closed meanwhile.
    if (tableStore.getState().changeDeposit(deposit.orderId, deposit.amount)) await send(deposit);
  }
}

/** Puts on the table's orders what the server does not have of its cash, for whoever has the table's turn. */
export async function keepUntoldCash(tableId: string): Promise<void> {
  try {
    await depositUntold(tableId);
  } catch (error) {
    if (!isRefused(error)) throw error;

    const session = sessionOf(tableId);
    const [orderId] = session ? unpaidOrderIds(session) : [];
    if (!session || !orderId) return;

    // Told in both ways, it would be in the drawer's figures twice.
    tableStore.getState().takeNoDeposit(tableId);
    tellTableCash(orderId, untoldCash(session), tableNameOf(tableId) ?? "");
  }
}

export const keepCashOnOrders = (tableId: string): Promise<void> => inTurn(tableId, () => keepUntoldCash(tableId));

const hasUntold = (session: TableSession): boolean =>
  !session.booking && keepsDeposits(session) && (hasCashToTell(session) || unansweredAt(session).length > 0);
const untoldTables = () => Object.values(tableStore.getState().sessions).filter(hasUntold);

/** An order may have had no room for it, or the server no answer. */
whileOpen(
  () => !trainingModeStore.getState().isTraining && untoldTables().length > 0,
  async () => {
    for (const { tableId } of untoldTables()) await keepCashOnOrders(tableId);
  },
);

/**
 * Puts more of the table's cash on orders that are about to be paid, until each has what it needs. False when the
 * server refuses one.
 */
export async function raiseDeposits(
  tableId: string,
  orders: ReadonlyArray<{ orderId: string; deposit?: number }>,
): Promise<boolean> {
  try {
    for (const { orderId, deposit = 0 } of orders) {
      for (const unanswered of unansweredTableCash([orderId])) await send(unanswered);
      const session = sessionOf(tableId);
      const amount = round2(deposit - (session ? depositOn(session, orderId) : 0));
      if (amount > 0 && tableStore.getState().changeDeposit(orderId, amount)) await send({ orderId, amount });
    }
  } catch (error) {
    if (!isRefused(error)) throw error;
    return false;
  }

  return true;
}

/** Makes the cash that stands on these orders the table's again, for whoever has the table's turn. */
export async function takeBackDeposits(tableId: string, orderIds: readonly string[]): Promise<void> {
  for (const orderId of orderIds) {
    const session = sessionOf(tableId);
    const noted = session && depositOn(session, orderId);
    if (!noted) continue;

    const { [orderId]: held = 0 } = await getDeposits([orderId]);
    if (held > 0) await refundDeposit(orderId, held);
    tableStore.getState().changeDeposit(orderId, -noted);
  }
}

/** No server cancels an order that was paid for in advance. The cash goes on another order of the table afterwards. */
export async function withoutDeposit<T>(orderId: string, cancel: () => Promise<T>): Promise<T> {
  const session = sessionOfOrder(orderId);
  if (!session || depositOn(session, orderId) === 0) return cancel();

  return inTurn(session.tableId, async () => {
    await takeBackDeposits(session.tableId, [orderId]);
    return cancel();
  });
}

emptyOrdersBy(withoutDeposit);
