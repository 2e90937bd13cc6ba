import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { notifStore } from "@/core/notify/notifStore";
import { confirmCounterPayment, rejectCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { floorPlan } from "@/tables/floor/floorPlan";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import { computeSessionTotals } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { tableBills } from "../../../server/orders/tables/tableBills";
import { type DemoClient, demoClient } from "../../../server/testing/demoClient";
import type { TableBill } from "../store/billData";
import { pushBillDeposits } from "./billPushes";
import { resolveBillTable } from "./externalBills";
import { pushTableStatuses } from "./statusPush";
import { fetchActiveTableBills, fetchBillRequestedTableBills, requestTableBills, settleTableBill } from "./tableBills";
import { adoptExternalBill, reconcileTableBills, startTableStatusSync } from "./tableStatusSync";

let backEnd: BackEnd;
let waiter: DemoClient;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ url }) => {
        if (refused && url.endsWith(refused)) throw new Error("The server failed");
      });
    },
  });
  waiter = demoClient(backEnd, "lea");
});
afterAll(() => backEnd.dispose());

const store = () => tableStore.getState();
const messages = () => notifStore.getState().notifs.map(({ message }) => message);
const tableNamed = (name: string) => store().tables.find((table) => table.name === name)?.id ?? "";
let T1: string;
let T2: string;
let keys = 0;
let refused = "";

async function openBill(tableId: string): Promise<string> {
  return (await waiter("POST", "/api/waiter/bills", { tableId, covers: 3 })).body.data.bill.id;
}

async function takeOrder(billId: string, ...items: object[]) {
  const { status, body } = await waiter("POST", `/api/waiter/bills/${billId}/orders`, {
    items,
    idempotencyKey: `waiter-${(keys += 1)}`,
  });

  expect(status).toBe(200);
  return body.order;
}

const frites = (quantity = 1) => ({ productId: "frites", quantity });

const billOf = async (billId: string): Promise<TableBill> => {
  const bill = (await fetchActiveTableBills()).find(({ id }) => id === billId);
  if (!bill) throw new Error("The bill is gone");
  return bill;
};

const session = (tableId = T1) => store().sessions[tableId];

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id },
      "",
    );
  businessStore.getState().applyFeaturesUpdate({ sharedFloorPlan: true });
  await floorPlan.loadFloorPlanFromBackend();
  tableStore.setState({ sessions: {} });
  notifStore.setState({ notifs: [] });
  [T1, T2] = [tableNamed("T1"), tableNamed("T2")];
});
afterEach(async () => {
  const { orders } = kinds(backEnd.context.store);

  for (const bill of await fetchActiveTableBills()) {
    // A bill on which something is owed stays open.
    for (const { id } of bill.orders) orders.patch(COMPTOIR.id, id, { status: "CANCELLED" });
    await settleTableBill(bill.id);
  }
});

it("takes over a waiter's table, follows what changes on it, and frees it when nothing is left", async () => {
  const billId = await openBill(T1);
  const order = await takeOrder(billId, frites(2), { productId: "curry", quantity: 1 });
  adoptExternalBill(T1, await billOf(billId));
  expect(session()).toMatchObject({
    couverts: 3,
    externalBillIds: [billId],
    items: [{ quantity: 2, sent: true, productId: "frites", backendLineId: order.items[0].id }, {}],
    handoffs: [{ type: "TAKEN_FROM_WAITER" }],
  });

  const cancel = (item: { id: string }, quantity: number) =>
    waiter("POST", `/api/waiter/bills/${billId}/orders/${order.id}/items/${item.id}/cancel`, {
      quantity,
      reason: "froid",
    });
  // Half of the chips are paid: what is paid stays, whatever the waiter takes off.
  const [first] = session()?.items ?? [];
  const selection = [{ itemId: first?.id ?? "", quantity: 1 }];
  store().addPayment(T1, buildTablePaymentRecord({ legs: [], selection }));
  await cancel(order.items[1], 1);
  await takeOrder(billId, frites());
  await reconcileTableBills();
  expect(session()?.items).toMatchObject([{ quantity: 2, paidQuantity: 1 }, { quantity: 1 }]);
  expect(session()?.cancelledItems).toMatchObject([{ quantity: 1, reason: "Retiré depuis l’app serveurs", by: null }]);
  expect(messages()).toEqual([
    "T1 : commande du serveur ajoutée à la table",
    "T1 : article annulé depuis l’app serveurs, retiré de la table",
  ]);
  const before = store().sessions;
  await reconcileTableBills();
  expect(store().sessions).toBe(before);

  const second = await openBill(T2);
  const only = await takeOrder(second, frites());
  adoptExternalBill(T2, await billOf(second));
  await waiter("POST", `/api/waiter/bills/${second}/orders/${only.id}/items/${only.items[0].id}/cancel`, {
    quantity: 1,
  });
  await reconcileTableBills();
  expect(session(T2)).toBeUndefined();
  expect(messages().at(-1)).toBe("T2 : tout a été annulé, table libérée");
});

it("does not name the waiters' app for what was cancelled at this till", async () => {
  const billId = await openBill(T1);
  const [first, second] = [await takeOrder(billId, frites()), await takeOrder(billId, frites(2))];
  adoptExternalBill(T1, await billOf(billId));
  notifStore.setState({ notifs: [] });
  await rejectCounterPayment(first.id);
  await reconcileTableBills();
  expect([messages(), session()]).toMatchObject([
    [],
    { orders: [{ id: second.id }], cancelledItems: [{ reason: "Commande annulée" }] },
  ]);
});

it("serves a table again of which the waiters have cancelled everything", async () => {
  const billId = await openBill(T1);
  const order = await takeOrder(billId, frites());
  await waiter("POST", `/api/waiter/bills/${billId}/orders/${order.id}/items/${order.items[0].id}/cancel`, {
    quantity: 1,
  });
  // On the floor plan it is free.
  expect(await fetchActiveTableBills()).toEqual([]);
  store().openSession(T1, 2);
  await reconcileTableBills();
  expect(session()).toMatchObject({ couverts: 2 });
  // What is ordered now goes onto the waiters' bill as well.
  const [sent] = store().addLinesToTable(T1, [
    { menuItemId: "frites", name: "Frites maison", price: 4.9, quantity: 1 },
  ]);
  const mine = await sendTableItemsToKitchen({
    tableId: T1,
    tableName: "T1",
    restaurantId: COMPTOIR.id,
    items: sent ? [sent] : [],
  });

  await reconcileTableBills();
  expect((await billOf(billId)).orders).toMatchObject([{ status: "CANCELLED" }, { id: mine?.id }]);
});

it("asks nobody again for what was paid elsewhere", async () => {
  const billId = await openBill(T1);
  const paid = await takeOrder(billId, frites());
  await takeOrder(billId, frites(2));
  await startCounterPayment(paid.id).catch(() => undefined);
  await confirmCounterPayment(paid.id, "CASH");
  adoptExternalBill(T1, await billOf(billId));
  expect(session()).toMatchObject({
    orders: [{ id: paid.id, paid: "elsewhere" }, {}],
    items: [{ paidQuantity: 1 }, { paidQuantity: 0 }],
  });
  const [, open] = session()?.orders ?? [];
  await confirmCounterPayment(open?.id ?? "", "CASH");
  await reconcileTableBills();
  expect(session()).toBeUndefined();
  expect(store().history[0]).toMatchObject({ tableName: "T1", closeReason: "paid" });
});

const takeCash = (amount: number) =>
  store().addPayment(T1, buildTablePaymentRecord({ legs: [{ method: "CASH", amount }] }));

it("follows guests who were moved in the waiters' app", async () => {
  const billId = await openBill(T1);
  await takeOrder(billId, frites());
  adoptExternalBill(T1, await billOf(billId));
  store().openSession(T2, 2);
  await waiter("POST", `/api/admin/table-bills/${billId}/relocate`, { toTableId: T2 });
  await reconcileTableBills();
  expect(session()).toBeUndefined();
  expect(session(T2)).toMatchObject({ couverts: 5, externalBillIds: [billId] });
  expect(messages()).toContain("Table T1 → T2 (app serveurs)");
});

it("gives the waiters the till's dishes, drafts and money, also when the first attempt fails", async () => {
  const billId = await openBill(T1);
  store().openSession(T1, 2);
  const [sent] = store().addLinesToTable(T1, [
    { menuItemId: "frites", name: "Frites maison", price: 4.9, quantity: 1 },
    { menuItemId: "curry", name: "Curry", price: 15.9, quantity: 2, note: " " },
  ]);
  const order = await sendTableItemsToKitchen({
    tableId: T1,
    tableName: "T1",
    restaurantId: COMPTOIR.id,
    items: sent ? [sent] : [],
  });

  refused = "/attach-orders";
  await reconcileTableBills();
  expect(await fetchActiveTableBills()).toEqual([]);
  refused = "";
  await reconcileTableBills();
  takeCash(3);
  await reconcileTableBills();
  await pushTableStatuses();
  await vi.waitFor(async () =>
    expect(await billOf(billId)).toMatchObject({ orders: [{ id: order?.id }], paidAmount: 3, remainingAmount: 1.9 }),
  );
  expect(tableBills(backEnd.context.store).find(COMPTOIR.id, billId)?.draft).toMatchObject([
    { name: "Curry", quantity: 2, note: null },
  ]);
  // Its own order is not taken over as somebody else's.
  expect(session()?.items).toHaveLength(2);
});

it("asks the guests of a table that two tills collect for what neither has taken", async () => {
  const billId = await openBill(T1);
  const order = await takeOrder(billId, frites(3));

  /** All that the bill has by now, with so much more that the other till has taken. */
  const otherTillTakes = async (amount: number) => {
    const taken = (await billOf(billId)).paidAmount;
    await waiter("POST", `/api/admin/table-bills/${billId}/register-payments`, { paidAmount: taken + amount });
  };

  const left = () => session() && computeSessionTotals(session() as TableSession).remainingToPay;
  await otherTillTakes(4.9);
  adoptExternalBill(T1, await billOf(billId));
  expect(left()).toBe(9.8);
  await reconcileTableBills();
  expect(left()).toBe(9.8);
  // Both at the same time: neither has heard of the other's money yet.
  takeCash(2);
  await otherTillTakes(1);
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/register-payments");
  await pushBillDeposits();
  backEnd.faults.dropAnswer = () => false;
  expect([left(), (await billOf(billId)).paidAmount]).toEqual([6.8, 7.9]);
  // What got no answer is this till's own money, and not that of another one.
  await reconcileTableBills();
  await pushBillDeposits();
  expect([left(), (await billOf(billId)).paidAmount]).toEqual([6.8, 7.9]);

  // The other till asks for the rest, and books the whole: what was taken here is not given back.
  await confirmCounterPayment(order.id, "CASH");
  await reconcileTableBills();
  expect(session()).toBeUndefined();
});

it("keeps both sums when guests pay as much at this till, cut off, as at another one", async () => {
  const billId = await openBill(T1);
  await takeOrder(billId, frites(3));
  adoptExternalBill(T1, await billOf(billId));
  takeCash(4.9);
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/table-bills");
  await pushBillDeposits();
  backEnd.faults.dropAnswer = () => false;
  expect((await billOf(billId)).paidAmount).toBe(0);
  await waiter("POST", `/api/admin/table-bills/${billId}/register-payments`, { paidAmount: 4.9 });
  await pushBillDeposits();
  expect(computeSessionTotals(session() as TableSession).remainingToPay).toBe(4.9);
  expect((await billOf(billId)).paidAmount).toBe(9.8);
});

it("keeps a table open for money that nobody knew of who collected it elsewhere", async () => {
  const billId = await openBill(T1);
  const order = await takeOrder(billId, frites());
  adoptExternalBill(T1, await billOf(billId));
  takeCash(2);
  await confirmCounterPayment(order.id, "CASH");
  await reconcileTableBills();
  expect(session()?.payments).toMatchObject([{ legs: [{ method: "CASH", amount: 2 }] }]);
});

it("does not count an order twice that it finds on the bill before it hears of its own send", async () => {
  const billId = await openBill(T1);
  await takeOrder(billId, frites());
  adoptExternalBill(T1, await billOf(billId));
  const [mine] = store().addLinesToTable(T1, [{ menuItemId: "curry", name: "Curry", price: 15.9, quantity: 1 }]);
  const send = () =>
    sendTableItemsToKitchen({ tableId: T1, tableName: "T1", restaurantId: COMPTOIR.id, items: mine ? [mine] : [] });

  backEnd.faults.dropAnswer = ({ url }) => url === "/api/orders";
  await send();
  await reconcileTableBills();
  backEnd.faults.dropAnswer = () => false;
  await send();
  expect(session()?.items.map(({ name, sent }) => ({ name, sent }))).toEqual([
    { name: "Frites maison", sent: true },
    { name: "Curry", sent: true },
  ]);
});

it("keeps the tip and discount that were given at the till", async () => {
  const billId = await openBill(T1);
  await takeOrder(billId, frites());
  await waiter("PATCH", `/api/waiter/bills/${billId}`, { tip: 2, discount: { type: "percent", value: 10 } });
  // At once: the bill may be printed or read out before the next pass.
  adoptExternalBill(T1, await billOf(billId));
  expect(session()).toMatchObject({ discount: { value: 10 } });
  await reconcileTableBills();
  expect(session()).toMatchObject({ tip: 2, discount: { value: 10 } });
  await waiter("PATCH", `/api/waiter/bills/${billId}`, { tip: 3 });
  store().setSessionDiscount(T1, { type: "percent", value: 5 });
  await reconcileTableBills();
  expect(session()).toMatchObject({ tip: 3, discount: { value: 5 } });
  store().setSessionTip(T1, 4);
  await waiter("PATCH", `/api/waiter/bills/${billId}`, { tip: 1, discount: { type: "percent", value: 20 } });
  await reconcileTableBills();
  expect(session()).toMatchObject({ tip: 4, discount: { value: 20 } });
});

it("follows a waiter who takes a tip back after a part of the bill was paid elsewhere", async () => {
  const billId = await openBill(T1);
  const [first] = [await takeOrder(billId, frites()), await takeOrder(billId, frites())];
  await waiter("PATCH", `/api/waiter/bills/${billId}`, { tip: 3 });
  adoptExternalBill(T1, await billOf(billId));
  expect(session()).toMatchObject({ tip: 3 });
  store().markOrderPaid(first.id, 1);
  expect(session()).toMatchObject({ tip: 2 });
  await waiter("PATCH", `/api/waiter/bills/${billId}`, { tip: 0 });
  await reconcileTableBills();
  expect(session()).toMatchObject({ tip: 0 });
});

it("tells every till how its tables stand, and no more of those that the waiters tell of", async () => {
  const statuses = () =>
    backEnd.context.store
      .kind<{ id: string; total: number; status: string }>("table-status")
      .list(COMPTOIR.id)
      .map(({ id, total, status }) => [id, total, status]);
  const stop = startTableStatusSync();
  store().openSession(T1, 2);
  store().openSession(T2, 2);
  store().addLinesToTable(T1, [{ menuItemId: "x", name: "x", price: 5, quantity: 2 }]);
  await pushTableStatuses();
  expect(statuses().sort()).toEqual(
    [
      [T1, 10, "OPEN"],
      [T2, 0, "OPEN"],
    ].sort(),
  );
  const billId = await openBill(T2);
  await takeOrder(billId, frites());
  await reconcileTableBills();
  store().requestBill(T1);
  await pushTableStatuses();
  expect(statuses()).toEqual([[T1, 10, "BILL"]]);
  stop();
  // The till starts anew: what it does not name is over.
  tableStore.setState({ sessions: {} });
  startTableStatusSync()();
  await pushTableStatuses();
  expect(statuses()).toEqual([]);
});

it("lists whoever asked for the bill and still owes", async () => {
  const billId = await openBill(T1);
  const order = await takeOrder(billId, frites());
  expect(await fetchBillRequestedTableBills()).toEqual([]);
  await requestTableBills([billId]);
  expect(await fetchBillRequestedTableBills()).toMatchObject([{ id: billId, remainingAmount: 4.9 }]);
  await confirmCounterPayment(order.id, "CASH");
  expect(await fetchBillRequestedTableBills()).toEqual([]);
  expect(kinds(backEnd.context.store).orders.get(COMPTOIR.id, order.id)).toMatchObject({
    source: "WAITER_APP",
    paymentStatus: "SUCCEEDED",
  });
});

it("finds the one table of a bill, by its name where the till does not know the id", () => {
  const tables = [
    { id: "a", name: "Terrasse 1" },
    { id: "b", name: "T2" },
  ];

  expect(resolveBillTable({ tableId: "gone", tableName: " terrasse 1 " }, tables)?.id).toBe("a");
  expect(resolveBillTable({ tableId: "b", tableName: "Terrasse 1" }, tables)?.id).toBe("b");
  expect(resolveBillTable({ tableId: null, tableName: "Bar" }, tables)).toBeUndefined();
});
