import { whileOpen } from "@/core/connection/openWork";
import { knowsAdditions } from "@/core/http/additions";
import { readFailure } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { withoutOtherWindows } from "@/core/lib/windowLock";
import { stageOf } from "@/core/orders/orderActs";
import { amountToPay, withDeposit } from "@/core/orders/owedFor";
import type { Order } from "@/core/orders/order";
import { fetchOrder, setOrderTip } from "@/core/orders/service/orderService";
import { trainingModeStore } from "@/core/training/trainingMode";
import {
  type Deposits,
  getDeposits,
  keepTableCash,
  refundDeposit,
  unansweredTableCash,
} from "@/payments/credits/deposits";
import { unbookedCash } from "@/tables/rules/sessions";
import { givenTip } from "@/tables/rules/tips";
import { unconfirmedOrderIds } from "@/tables/rules/totals";
import { emptyOrdersBy } from "@/tables/server/lineChange";
import type { PaymentLeg, TableSession } from "@/tables/store/tableData";
import { tableStore, sessionOf } from "@/tables/store/tableStore";
import { type Deposit, spreadTableCash } from "../rules/deposits";

/**
 * A plain server does not tell other tills what was taken at a table, but it does tell them of deposits. So the cash of
 * a table stands on its unpaid orders: paid at another till, they cost the rest.
 */

const sum = (amounts: readonly number[]) => round2(amounts.reduce((total, amount) => total + amount, 0));

/** The orders on which the server takes no deposit: their table's cash is told as it is. */
const refusing = new Set<string>();

const ordersFor = (session: TableSession): string[] =>
  unconfirmedOrderIds(session).filter((orderId) => !refusing.has(orderId));

/** A bill of the waiters' app has a sum of its own for what was taken. */
export const keepsDeposits = (session: TableSession): boolean =>
  !knowsAdditions() && !session.externalBillIds?.length && ordersFor(session).length > 0;

/** The cash of which the server does not know yet. */
const untoldCash = (session: TableSession): number =>
  round2(unbookedCash(session) - sum(Object.values(session.deposits ?? {})));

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
export function isRefused(error: unknown): boolean {
  const { kind, status } = readFailure(error);
  return kind === "refused" && status !== undefined;
}

/** It is noted already: what got no answer is sent again as it was, and found if it had arrived. */
async function send({ orderId, amount }: Deposit): Promise<void> {
  try {
    await keepTableCash(orderId, amount);
  } catch (error) {
    if (isRefused(error)) refusing.add(orderId);
    if (isRefused(error) || unansweredTableCash([orderId]).length === 0)
      tableStore.getState().changeDeposit(orderId, -amount);
    throw error;
  }
}

const unansweredAt = ({ deposits = {} }: TableSession) => unansweredTableCash(Object.keys(deposits));

/** What each of the orders has in advance. A member who may not see it can keep nothing there. */
async function readDeposits(orderIds: readonly string[]): Promise<Deposits> {
  try {
    return await getDeposits(orderIds);
  } catch (error) {
    if (isRefused(error)) for (const id of orderIds) refusing.add(id);
    throw error;
  }
}

const cashOf = (legs: readonly PaymentLeg[] = []) => legs.filter(({ method }) => method === "CASH");

/** A tip that was given in cash stands on an order too: as a deposit alone it would pay for another guest's dish. */
async function withCashTip(session: TableSession, orders: readonly Order[]): Promise<Order[]> {
  const [first, ...others] = orders;
  if (!first) return [];
  const given = givenTip({
    pendingPayments: cashOf(session.pendingPayments),
    settledLegs: cashOf(session.settledLegs),
  });
  const tip = Math.max(first.tip ?? 0, round2(given - sum(others.map((order) => order.tip ?? 0))));
  if (tip > (first.tip ?? 0)) await setOrderTip(first.id, tip, session.servedBy?.id);
  return [{ ...first, tip }, ...others];
}

async function keepUntold(tableId: string): Promise<void> {
  const session = sessionOf(tableId);
  if (!session || session.booking || !keepsDeposits(session)) return;
  for (const deposit of unansweredAt(session)) await send(deposit);
  const cash = untoldCash(session);
  if (cash <= 0) return;
  const orderIds = ordersFor(session);
  const [orders, deposits] = await Promise.all([Promise.all(orderIds.map(fetchOrder)), readDeposits(orderIds)]);
  const open = orders.filter((order) => stageOf(order) !== "paid" && stageOf(order) !== "cancelled");
  const dues = (await withCashTip(session, open)).map((order) => ({
    id: order.id,
    due: amountToPay(withDeposit(order, deposits[order.id] ?? 0)),
  }));

  for (const deposit of spreadTableCash(cash, dues, session)) {
    // The table may have been closed meanwhile.
    if (tableStore.getState().changeDeposit(deposit.orderId, deposit.amount)) await send(deposit);
  }
}

/** Puts on the table's orders what the server does not have of its cash. */
export const keepCashOnOrders = (tableId: string): Promise<void> => inTurn(tableId, () => keepUntold(tableId));

/** The same, for whoever has the table's turn and can do without. */
export const keepUntoldCash = (tableId: string): Promise<void> =>
  keepUntold(tableId).catch((error: unknown) => {
    if (!isRefused(error)) throw error;
  });

const hasUntold = (session: TableSession): boolean =>
  !session.booking && keepsDeposits(session) && (untoldCash(session) > 0 || unansweredAt(session).length > 0);
const untoldTables = () => Object.values(tableStore.getState().sessions).filter(hasUntold);

/** An order may have had no room for it, or the server no answer. */
whileOpen(
  () => !trainingModeStore.getState().isTraining && untoldTables().length > 0,
  async () => {
    for (const { tableId } of untoldTables()) await keepCashOnOrders(tableId);
  },
);

/** Makes the cash that stands on these orders the table's again, for whoever has the table's turn. */
export async function takeBackDeposits(tableId: string, orderIds: readonly string[]): Promise<void> {
  for (const orderId of orderIds) {
    const noted = sessionOf(tableId)?.deposits?.[orderId];
    if (!noted) continue;
    const { [orderId]: held = 0 } = await getDeposits([orderId]);
    if (held > 0) await refundDeposit(orderId, held);
    tableStore.getState().changeDeposit(orderId, -noted);
  }
}

/** No server cancels an order that was paid for in advance. The cash goes on another order of the table afterwards. */
export async function withoutDeposit<T>(orderId: string, cancel: () => Promise<T>): Promise<T> {
  const session = Object.values(tableStore.getState().sessions).find(({ deposits }) => deposits?.[orderId]);
  if (!session) return cancel();

  return inTurn(session.tableId, async () => {
    await takeBackDeposits(session.tableId, [orderId]);
    return cancel();
  });
}

emptyOrdersBy(withoutDeposit);
