import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { isCancelledHere } from "@/core/orders/cancelledHere";
import { isPaid } from "@/core/orders/orderActs";
import { fetchOrder } from "@/core/orders/service/orderService";
import { bareTableName } from "@/core/orders/texts/tableNote";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { tr } from "@/i18n";
import { isExternalLine, unpaidQuantity } from "@/tables/rules/lines";
import { unpaidOrderIds } from "@/tables/rules/money";
import type { Sessions } from "@/tables/rules/sessions";
import { externalActions } from "@/tables/store/externalActions";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableLabel } from "@/tables/tableName";
import { isSharedFloorPlan } from "../floor/isSharedFloorPlan";
import type { TableBill } from "../store/billData";
import { joinMoneyOfBill, pushBillDrafts, setDraftTargets } from "./billPushes";
import { billsForTable, externalBillCancellations, isServedElsewhere, resolveBillTable } from "./externalBills";
import { setBillCarriedTables } from "./statusPush";
import {
  attachOrdersToTableBill,
  fetchActiveTableBills,
  fetchEmptyOpenTableBills,
  postTableBillEvent,
} from "./tableBills";

const ORDER_RECHECK_MS = 60_000;
/** The only events that the waiters' app is told of: who took their table over. */
const POSTED_HANDOFF_TYPES: readonly string[] = ["TABLE_TAKEN_OVER"];

const postedEvents = new Set<string>();
const attachedOrders = new Set<string>();
const checkedOrders = new Map<string, number>();

const store = () => tableStore.getState();
const linkTo = (tableId: string) => ({ link: `/tables/${tableId}` });
const inform = (message: string, tableId: string) => toast(message, "info", linkTo(tableId));

/** The waiters' orders that a table still owes. */
const openExternalOrderIds = ({ items }: TableSession): string[] => [
  ...new Set(
    items.flatMap((line) =>
      isExternalLine(line) && line.backendOrderId && unpaidQuantity(line) > 0 ? [line.backendOrderId] : [],
    ),
  ),
];

/** Tables whose guests were moved in the waiters' app: all their open orders are on the bills of one other table. */
export function detectMovedBills(
  sessions: Sessions,
  tables: readonly FloorTable[],
  bills: readonly TableBill[],
): Array<{ fromId: string; toId: string }> {
  return Object.entries(sessions).flatMap(([fromId, session]) => {
    const orderIds = openExternalOrderIds(session);
    const holding = bills.filter(({ orders }) =>
      orders.some(({ id, status }) => status !== "CANCELLED" && orderIds.includes(id)),
    );
    const tableIds = new Set(holding.map((bill) => resolveBillTable(bill, tables)?.id));
    const [toId] = tableIds;
    return tableIds.size === 1 && toId && toId !== fromId ? [{ fromId, toId }] : [];
  });
}

function moveTables(tables: readonly FloorTable[], bills: readonly TableBill[]): void {
  const nameOf = (tableId: string) => bareTableName(tables.find(({ id }) => id === tableId)?.name ?? "?");

  for (const { fromId, toId } of detectMovedBills(store().sessions, tables, bills)) {
    const { sessions, mergeSessions, transferSession } = store();
    const isMoved = sessions[toId] ? mergeSessions(fromId, toId) : transferSession(fromId, toId);
    if (isMoved) inform(tr("Table {{p0}} → {{p1}} (app serveurs)", { p0: nameOf(fromId), p1: nameOf(toId) }), toId);
  }
}

/** What the till sent to the kitchen for this table belongs on the waiters' bill too. */
async function attachOrders(session: TableSession, billId: string, onBills: ReadonlySet<string>): Promise<void> {
  const orderIds = unpaidOrderIds(session).filter((id) => !onBills.has(id) && !attachedOrders.has(id));

  if (orderIds.length === 0) return;
  for (const id of orderIds) attachedOrders.add(id);

  try {
    await attachOrdersToTableBill(billId, orderIds);
  } catch (error) {
    // The next pass tries again: the waiters would never see these dishes.
    for (const id of orderIds) attachedOrders.delete(id);
    reportError("tableStatusSync:attach", error);
  }
}

async function postHandoffs({ handoffs = [] }: TableSession, billId: string): Promise<void> {
  for (const { id, type, fromName, toName, byName, toId } of handoffs) {
    if (!POSTED_HANDOFF_TYPES.includes(type) || postedEvents.has(id)) continue;
    postedEvents.add(id);

    try {
      await postTableBillEvent(billId, {
        eventId: id,
        type: "WAITER_CHANGED",
        fromName,
        toName,
        byName,
        ...(toId ? { staffId: toId } : {}),
      });
    } catch (error) {
      postedEvents.delete(id);
      reportError("tableStatusSync:handoff", error);
    }
  }
}

const sayCancelled = ({ id, name }: FloorTable) =>
  inform(tr("{{p0}} : article annulé depuis l’app serveurs, retiré de la table", { p0: tableLabel(name) }), id);

function adoptAndFollow(table: FloorTable, bill: TableBill): void {
  if (externalActions.adoptExternalOrders(table.id, bill) > 0)
    inform(tr("{{p0}} : commande du serveur ajoutée à la table", { p0: tableLabel(table.name) }), table.id);
  if (externalActions.syncExternalBill(table.id, bill) > 0) sayCancelled(table);
  if (joinMoneyOfBill(table.id, bill))
    inform(tr("{{p0}} : une part a été encaissée sur une autre caisse", { p0: tableLabel(table.name) }), table.id);
  followCancelledOrders(
    table,
    bill.orders.filter(({ status }) => status === "CANCELLED"),
  );
  for (const { id } of bill.orders.filter(isPaid)) store().markOrderPaid(id);
}

function followCancelledOrders(table: FloorTable, orders: TableBill["orders"]): void {
  for (const { id } of orders) if (isCancelledHere(id)) store().releaseOrder(id);
  const cancellations = externalBillCancellations(store().sessions[table.id]?.items ?? [], { orders });

  for (const { itemId, quantity, emptiedOrderId } of cancellations) {
    store().recordItemCancellation(table.id, itemId, quantity, tr("Annulé depuis l’app serveurs"), emptiedOrderId);
  }

  if (cancellations.length > 0) sayCancelled(table);
}

/** Orders that no bill has any more: cancelled or paid as a whole, or only moved. Each is asked after once a minute. */
async function checkDroppedWaiterOrders(tables: readonly FloorTable[], onBills: ReadonlySet<string>): Promise<void> {
  for (const table of tables) {
    const session = store().sessions[table.id];

    for (const orderId of session ? openExternalOrderIds(session) : []) {
      if (onBills.has(orderId) || Date.now() - (checkedOrders.get(orderId) ?? 0) <= ORDER_RECHECK_MS) continue;

      try {
        const { id, status, paymentStatus = "PENDING", paymentMethod, tip } = await fetchOrder(orderId);
        if (status === "CANCELLED") followCancelledOrders(table, [{ id, status, paymentStatus, total: 0, items: [] }]);
        else if (paymentStatus === "SUCCEEDED") store().markOrderPaid(id, tip, paymentMethod);
        else checkedOrders.set(orderId, Date.now());
      } catch (error) {
        reportError("tableStatusSync:checkOrder", error);
      }
    }
  }
}

/** A waiters' table on which nothing is left to pay, and for which nobody has paid anything here. */
export const isSettledWaiterSession = ({ externalBillIds = [], items, payments }: TableSession): boolean =>
  externalBillIds.length > 0 && payments.length === 0 && items.every((line) => unpaidQuantity(line) <= 0);

function freeSettledTables(tables: readonly FloorTable[]): void {
  for (const { id, name } of tables) {
    const session = store().sessions[id];
    if (!session || !isSettledWaiterSession(session)) continue;

    // What is left was paid elsewhere.
    if (session.items.length > 0)
      store().closePaidSession(
        id,
        session.orders.map((order) => order.id),
      );
    else {
      store().closeSession(id);
      toast(tr("{{p0}} : tout a été annulé, table libérée", { p0: tableLabel(name) }), "info");
    }
  }
}

async function reconcileOnce(): Promise<void> {
  if (!isSharedFloorPlan() || Object.keys(store().sessions).length === 0) return;

  const { tables } = store();
  const isOurs = sameRestaurant();
  let active: TableBill[];

  try {
    active = await fetchActiveTableBills();
  } catch (error) {
    reportError("tableStatusSync:adopt", error);
    return;
  }

  const empty = await fetchEmptyOpenTableBills().catch((): TableBill[] => []);
  if (!isOurs()) return;

  moveTables(tables, active);
  const opened = tables.filter(({ id }) => store().sessions[id]);
  setBillCarriedTables(opened.filter((table) => billsForTable(active, table, tables).length > 0).map(({ id }) => id));
  const onBills = new Set(active.flatMap(({ orders }) => orders.map(({ id }) => id)));
  const draftTargets = new Map<string, string>();

  for (const table of opened) {
    const own = billsForTable(active, table, tables).filter((bill) => !isServedElsewhere(bill));
    const [first] = own.length > 0 ? own : billsForTable(empty, table, tables);
    const session = store().sessions[table.id];
    if (!first || !session) continue;

    draftTargets.set(table.id, first.id);
    await attachOrders(session, first.id, onBills);
    if (own.length > 0) await postHandoffs(session, first.id);
    if (!isOurs()) return;

    for (const bill of own) adoptAndFollow(table, bill);
  }

  setDraftTargets(draftTargets);
  await pushBillDrafts(store().sessions);
  await checkDroppedWaiterOrders(tables, onBills);
  if (isOurs()) freeSettledTables(tables);
}

let running: Promise<void> | undefined;
let next: Promise<void> | undefined;

/** One pass over the open tables and the waiters' bills. Asked for during a pass, another one follows. Never fails. */
export function reconcileTableBills(): Promise<void> {
  const run = () => {
    next = undefined;
    running = reconcileOnce()
      .catch((error: unknown) => reportError("tableStatusSync:reconcile", error))
      .finally(() => {
        running = undefined;
      });
    return running;
  };

  if (!running) return run();
  next ??= running.then(run);
  return next;
}
