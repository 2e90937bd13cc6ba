import { IDBFactory } from "fake-indexeddb";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds, LOYALTY_SETTING, OPEN_ORDER_STATUSES } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { newOrders, openTillPage, TABLE } from "./testing/tillPage";

/**
 * Tables with a restaurant's own server, which does a repeated write again and knows no table's discount from an
 * order's.
 */

const OTHER = "table-6";
const PHONE = "0699887766";
let backEnd: BackEnd;
let isNew: (orderId: string) => boolean;
/** Calls that do not even arrive. */
let isCut: (call: string) => boolean = () => false;
const calls: Array<{ call: string; body: unknown }> = [];

beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ method, url, body, raw }) => {
        calls.push({ call: `${method} ${url}`, body });
        if (!isCut(`${method} ${url}`)) return;
        raw.socket.destroy();
        throw Object.assign(new Error("cut"), { statusCode: 400 });
      });
    },
  });
  backEnd.context.store.saveSetting(COMPTOIR.id, LOYALTY_SETTING, {
    enabled: true,
    mode: "POINTS",
    pointsPerEuro: 1,
    eurosPer100: 5,
  });
});

const mend = () => {
  isCut = () => false;
  backEnd.faults.dropAnswer = () => false;
};

beforeEach(() => {
  localStorage.clear();
  calls.length = 0;
  // What an earlier test has left open would pass for another table's order.
  for (const { id } of data().orders.list(COMPTOIR.id, { state: OPEN_ORDER_STATUSES }))
    data().orders.patch(COMPTOIR.id, id, { status: "CANCELLED" });
  isNew = newOrders(backEnd);
});
afterEach(() => {
  mend();
  expect(backEnd.missed).toEqual([]);
});
afterAll(() => backEnd.dispose());

const data = () => kinds(backEnd.context.store);
const orders = () =>
  data()
    .orders.list(COMPTOIR.id)
    .filter(({ id, status }) => isNew(id) && status !== "CANCELLED");
const money = (kind: string) =>
  data()
    .payments.list(COMPTOIR.id)
    .flatMap((leg) => (isNew(leg.orderId) && leg.kind === kind ? [leg.amount] : []));
const sum = (amounts: number[]) => Math.round(amounts.reduce((total, amount) => total + amount, 0) * 100) / 100;
const dish = (menuItemId: string, name: string, price: number, quantity = 1) => ({ menuItemId, name, price, quantity });
const SOUPS = dish("soupe-oignon", "Soupe", 8.9, 3);
const option = (id: string) => [{ id, name: id, price: 0 }];

/** A colleague, or the waiters' app. */
async function byHand(method: string, path: string, body: object) {
  const headers = { authorization: `Bearer ${demoClient(backEnd).token}`, "content-type": "application/json" };
  return (await fetch(backEnd.url + path, { method, headers, body: JSON.stringify(body) })).json();
}

async function openPage() {
  const page = await openTillPage(backEnd);
  const [cancel, discount, move, changes, { notifStore }] = await Promise.all([
    import("@/tables/server/cancelLine"),
    import("@/tables/server/discountLine"),
    import("@/tables/server/moveLine"),
    import("@/kitchen/table/tableChanges"),
    import("@/core/notify/notifStore"),
  ]);

  const messages = () => notifStore.getState().notifs.map(({ message }) => message);
  return { ...page, ...cancel, ...discount, ...move, ...changes, messages };
}

type Page = Awaited<ReturnType<typeof openPage>>;

async function tableWith(...dishes: Array<ReturnType<typeof dish>>): Promise<Page> {
  const page = await openPage();
  page.store().openSession(TABLE, 2);
  page.store().addLinesToTable(TABLE, dishes);
  await page.send(() => true);
  return page;
}

/** Its first answer is lost. With `isOutage`, so is everything after it. */
function loseAnswer(write: RegExp, isOutage = false): void {
  let isLost = false;

  backEnd.faults.dropAnswer = ({ method, url }) => {
    if (isLost || !write.test(`${method} ${url}`)) return false;
    isCut = () => isOutage;
    return (isLost = true);
  };
}

it("names one sum for what a table owes, on whatever screen", async () => {
  const page = await tableWith(dish("crepes", "Crêpes", 7.5), dish("expresso", "Expresso", 2.2));
  const [{ formulasStore }, { buildTablesToCollect }, { buildTableStatusRows }, { TableCard }] = await Promise.all([
    import("@/pricing/formulasStore"),
    import("./bills/tablesToCollect"),
    import("./plan/tableStatusRows"),
    import("@/floor/canvas/TableCard"),
  ]);

  await formulasStore.getState().load();
  expect(await page.left()).toBe(8.6);
  expect(await page.payAmount(4.3, "CASH")).toBe("part");
  const { tables, sessions, history } = page.store();
  const none = { reservationByTableId: new Map(), billOf: () => null };
  const rows = buildTableStatusRows(tables, { sessions, history, ...none }, new Date());
  expect([buildTablesToCollect(tables, sessions)[0]?.remaining, rows[0]?.remaining]).toEqual([4.3, 4.3]);
  const [table, session] = [tables.find(({ id }) => id === rows[0]?.id), page.session()];
  if (!table || !session) throw new Error("The table is open");

  const onPlan = renderToStaticMarkup(createElement(TableCard, { table, session, onPick: () => undefined }));
  expect(onPlan).toContain("4.30 €");
});

it("tells guests who have paid at their table's till what a colleague has taken to them", async () => {
  const page = await tableWith(dish("curry", "Curry", 15.9));
  page.store().addLinesToTable(TABLE, [dish("expresso", "Expresso", 2.2)]);
  await page.send(() => true);
  const [{ createOrder, fetchOrder }, { cacheOrder }, { tableNote }] = await Promise.all([
    import("@/core/orders/service/orderService"),
    import("@/core/orders/service/orderCaches"),
    import("@/core/orders/texts/tableNote"),
  ]);

  // As the till hears of them: its own too, which are paid by the end.
  for (const { id } of orders()) cacheOrder(await fetchOrder(id));
  const items = [{ menuItemId: "fondant", quantity: 1 }];
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, kitchenNote: tableNote("5", "") });
  cacheOrder(order);
  expect((await page.payUnits(TABLE, () => true, "COUNTER")).outcome).toBe("closed");
  expect(page.messages().filter((message) => message.includes("commande"))).toEqual([
    "1 commande reste au nom de Table 5, peut-être d’autres clients",
  ]);
});

it("says under which name the counter has guests who change tables again, and nothing once they are back", async () => {
  const page = await tableWith(dish("curry", "Curry", 15.9));
  const [{ fetchOrder }, { cacheOrder }, { transferTable }] = await Promise.all([
    import("@/core/orders/service/orderService"),
    import("@/core/orders/service/orderCaches"),
    import("./table/actions/moveTable"),
  ]);

  for (const { id } of orders()) cacheOrder(await fetchOrder(id));
  const third = page.store().tables.find(({ id }) => id !== TABLE && id !== OTHER)?.id ?? "";
  await transferTable(TABLE, OTHER);
  await transferTable(OTHER, third);
  await transferTable(third, TABLE);
  const name = "Table transferee. Ailleurs, sa commande reste au nom de Table 5.";
  expect(page.messages().filter((message) => message.startsWith("Table transferee"))).toEqual([
    name,
    name,
    "Table transferee",
  ]);
});

interface LineWrite {
  name: string;
  write: RegExp;
  dishes?: Array<ReturnType<typeof dish> & { selectedOptions?: ReturnType<typeof option> }>;
  press: (page: Page) => Promise<unknown>;
  /** What ends it after a reload, where that is not the same press. */
  resume?: (page: Page) => Promise<unknown>;
  /** The server's orders afterwards, each line as its quantity and its sum; and what both tables owe. */
  ordered: number[][][];
  left: [number, number];
}

const move = (page: Page) => page.transferTableLine(TABLE, page.lineOf("Soupe"), 1, OTHER, "6");
const LINE_WRITES: LineWrite[] = [
  {
    name: "a cancelled dish",
    write: /\/cancel$/,
    press: (page) => (page.stageCancel("Soupe", "Erreur"), page.sendModifications()),
    resume: (page) => page.sendModifications(),
    ordered: [[[2, 17.8]]],
    left: [17.8, 0],
  },
  {
    name: "one free soup",
    write: /items.*\/discount$/,
    press: (page) => page.discountTableLine(TABLE, page.lineOf("Soupe"), { type: "free", value: 0 }, 1),
    ordered: [
      [
        [2, 17.8],
        [1, 0],
      ],
    ],
    left: [17.8, 0],
  },
  {
    name: "a line's discount",
    write: /items.*\/discount$/,
    press: (page) => page.discountTableLine(TABLE, page.lineOf("Soupe"), { type: "percent", value: 50 }),
    ordered: [[[3, 13.35]]],
    left: [13.35, 0],
  },
  {
    name: "a moved dish",
    write: /\/split$/,
    press: move,
    resume: (page) => page.finishOpenMoves(TABLE),
    ordered: [[[2, 17.8]], [[1, 8.9]]],
    left: [17.8, 8.9],
  },
  {
    name: "the only dish, moved",
    write: /\/split$/,
    dishes: [{ ...SOUPS, quantity: 1 }],
    press: move,
    resume: (page) => page.finishOpenMoves(TABLE),
    ordered: [[[1, 8.9]]],
    left: [0, 8.9],
  },
  {
    name: "other options",
    write: /PATCH .*\/items$/,
    dishes: [{ ...dish("burger-comptoir", "Burger", 16.5), selectedOptions: option("saignant") }],
    press: (page) => (
      page.stageLineOptions(TABLE, page.lineOf("Burger"), option("bleu"), 16.5),
      page.sendModifications()
    ),
    resume: (page) => page.sendModifications(),
    ordered: [[[1, 16.5]]],
    left: [16.5, 0],
  },
];

describe.each(LINE_WRITES)("$name", ({ write, dishes = [SOUPS], press, resume = press, ordered, left }) => {
  const expectOnce = async (page: Page, sends: number) => {
    expect(calls.filter(({ call }) => write.test(call))).toHaveLength(sends);
    expect(orders().map(({ items }) => items.map(({ quantity, subtotal }) => [quantity, subtotal]))).toEqual(ordered);
    expect([await page.left(), await page.left(OTHER)]).toEqual(left);
  };

  it("is read at the server when its answer is lost", async () => {
    const page = await tableWith(...dishes);
    loseAnswer(write);
    expect(await press(page)).toBeTruthy();
    await expectOnce(page, 1);
  });

  it.each([{ hasArrived: true }, { hasArrived: false }])(
    "is done once after an outage and a reload (arrived: $hasArrived)",
    async ({ hasArrived }) => {
      const page = await tableWith(...dishes);
      if (hasArrived) loseAnswer(write, true);
      else isCut = (call) => write.test(call);
      expect(await press(page)).toBeFalsy();
      mend();
      const next = await openPage();
      expect(await resume(next)).toBeTruthy();
      await expectOnce(next, hasArrived ? 1 : 2);
    },
  );
});

it("moves a dish though the server refuses the browser's own repeat of the call", async () => {
  const page = await tableWith({ ...SOUPS, quantity: 1 });
  const client = (await import("@/core/http/client")).getClient();
  const post = client.post.bind(client);
  vi.spyOn(client, "post").mockImplementationOnce((...call) => post(...call).then(() => post(...call)));
  expect(await move(page)).toBe(true);
  expect([await page.left(), await page.left(OTHER)]).toEqual([0, 8.9]);
});

it("never takes another till's order for the one of a move that got no answer", async () => {
  const page = await tableWith(SOUPS);
  loseAnswer(/split$/, true);
  expect(await page.transferTableLine(TABLE, page.lineOf("Soupe"), 1, OTHER, "6")).toBe(false);
  mend();
  // Its soup looks just the same.
  const items = [{ productId: SOUPS.menuItemId, quantity: 1 }];
  await byHand("POST", "/api/orders", { restaurantId: COMPTOIR.id, items });
  for (const order of orders()) data().orders.patch(COMPTOIR.id, order.id, { createdAt: orders()[0]?.updatedAt });
  expect(await page.finishOpenMoves(TABLE)).toBe(true);
  expect(page.messages()).toContainEqual(expect.stringContaining("cherche-le dans la liste des commandes"));
  expect([await page.left(), await page.left(OTHER)]).toEqual([17.8, 0]);
});

it("does each write of an evening once, though its answer is lost, and asks for no table of another till", async () => {
  loseAnswer(/POST \/api\/orders$/);
  const page = await tableWith(SOUPS);
  expect(orders()).toHaveLength(1);
  const [{ traceStaffHandoffs }, { readOtherTills }, { resumeTableBookings }] = await Promise.all([
    import("@/tables/sync/handoffTrace"),
    import("@/tables/otherTills/otherTills"),
    import("./settlement/service/resumeBookings"),
  ]);

  await readOtherTills();

  page.store().recordHandoff(TABLE, { type: "TAKEN_FROM_WAITER", fromName: "App serveur" });
  loseAnswer(/handoffs$/, true);
  await traceStaffHandoffs();
  mend();
  await traceStaffHandoffs();
  expect(
    data()
      .traces.list(COMPTOIR.id, { state: orders()[0]?.id })
      .filter(({ action }) => action === "TAKEN_FROM_WAITER"),
  ).toHaveLength(1);

  loseAnswer(/cash\/deposits$/);
  expect(await page.payAmount(9.85, "CASH")).toBe("part");
  await vi.waitFor(() => expect(money("DEPOSIT")).toEqual([9.85]), 10_000);

  loseAnswer(/loyalty-shares$/);
  expect(await page.pay(["Soupe"], "COUNTER", 8.9, { payer: { phone: "0611111111" }, shareKey: "first" })).toBe("part");
  expect(page.messages()).toContainEqual(expect.stringMatching(/^Fidélité non enregistrée/));

  loseAnswer(/counter\/confirm$/, true);
  expect(await page.pay(["Soupe"], "COUNTER", await page.left(), { payer: { phone: PHONE }, shareKey: "second" })).toBe(
    "refused",
  );
  mend();
  await resumeTableBookings();
  expect([page.session(), sum(money("SALE"))]).toEqual([undefined, 26.7]);
  expect(
    ["0611111111", PHONE].map((phone) => data().loyaltyAccounts.findByRef(phone, COMPTOIR.id)?.record.points),
  ).toEqual([8, 7]);
  expect(calls.map(({ call }) => call)).toContain("POST /api/admin/table-loyalty-shares/settle");
}, 60_000);

it("keeps a table's cash as one deposit when its answer is lost", async () => {
  const page = await tableWith(SOUPS);
  const { deferTableAsUnpaid } = await import("./table/actions/closeTable");
  await page.payAmount(5, "CASH");
  loseAnswer(/POST .*\/deposits$/);
  expect(await deferTableAsUnpaid(TABLE, { reason: "Paiera plus tard", customerName: "Ana" }, "")).toBe(true);
  expect(money("DEPOSIT")).toEqual([5]);
  expect(page.messages()).not.toContainEqual(expect.stringContaining("n'a pas pu être noté"));
});

it("makes a table of the plan and a reservation once, though their answers are lost", async () => {
  vi.stubGlobal("indexedDB", new IDBFactory());
  const { store } = await openPage();
  const { floorPlan } = await import("@/tables/floor/floorPlan");
  const { createReservation, listReservations } = await import("@/tables/reservations/reservationsClient");
  loseAnswer(/POST .*\/tables$/);
  floorPlan.addTablesBulk([{ name: "42", seats: 2, roomId: "salle" }]);
  await vi.waitFor(
    () =>
      expect(
        data()
          .tables.list(COMPTOIR.id)
          .map(({ name }) => name),
      ).toContain("42"),
    10_000,
  );
  loseAnswer(/POST .*\/reservations$/);
  await createReservation({ customerName: "Morel", partySize: 4, date: "2040-06-15", time: "12:00", source: "PHONE" });
  await vi.waitFor(async () => {
    await floorPlan.loadFloorPlanFromBackend();
    const made = [
      ...store().tables.filter(({ name }) => name === "42"),
      ...(await listReservations({ date: "2040-06-15" })).data,
    ];

    expect(made.map(({ id }) => id.startsWith("offline-temp"))).toEqual([false, false]);
  }, 10_000);
  vi.unstubAllGlobals();
});

const giveHalf = (orderId: string | undefined) =>
  byHand("PATCH", `/api/orders/${orderId}/discount`, { discount: { type: "percent", value: 50 } });

it("leaves an order its own discount, and takes back only what the table gave", async () => {
  const page = await tableWith({ ...SOUPS, quantity: 2 });
  await giveHalf(orders()[0]?.id);
  expect(await page.left()).toBe(8.9);
  page.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  await page.send(() => true);

  for (const [percent, left] of [
    [20, 12.26],
    [10, 12.68],
    [10, 12.68],
    [0, 13.1],
  ] as const) {
    page.store().setSessionDiscount(TABLE, percent ? { type: "percent", value: percent } : null);
    expect(await page.left()).toBe(left);
  }

  const given = calls.filter(({ call }) => call.endsWith("/discount")).slice(1);
  expect(given.map(({ body }) => body)).toEqual([
    { discount: { type: "percent", value: 20 } },
    { discount: { type: "percent", value: 10 } },
    { discount: null },
  ]);
});

it("sends a share of nothing as null", async () => {
  const page = await tableWith(SOUPS);
  page.store().addLinesToTable(TABLE, [dish("cola", "Cola", 4.2)]);
  await page.send(() => true);
  page.store().setSessionDiscount(TABLE, { type: "amount", value: 0.01 });
  expect(await page.left()).toBe(30.89);
  expect(calls.filter(({ call }) => call.endsWith("/discount")).map(({ body }) => body)).toEqual([
    { discount: { type: "amount", value: 0.01 } },
    { discount: null },
  ]);
});

async function waitersBill(table: object) {
  const { id } = (await byHand("POST", "/api/waiter/bills", { covers: 2, ...table })).data.bill;
  await byHand("POST", `/api/waiter/bills/${id}/orders`, {
    items: [{ productId: SOUPS.menuItemId, quantity: 2 }],
    idempotencyKey: id,
  });
  await byHand("POST", `/api/admin/table-bills/${id}/request`, {});
  const { fetchBillRequestedTableBills } = await import("@/tables/sync/tableBills");
  return { id, read: async () => (await fetchBillRequestedTableBills()).filter((bill) => bill.id === id) };
}

it("books a waiter's bill as it was shown, with its order's own discount", async () => {
  await openPage();
  const { payWaiterBill } = await import("./bills/payWaiterBill");
  const bill = await waitersBill({ tableName: "Péniche" });
  await giveHalf(orders()[0]?.id);
  for (const shown of await bill.read())
    expect([shown.remainingAmount, await payWaiterBill(shown, "CASH")]).toEqual([8.9, [orders()[0]?.id]]);
  expect(money("SALE")).toEqual([8.9]);
});

it("takes a waiter's bill that has a tip", async () => {
  await openPage();
  const { payWaiterBill } = await import("./bills/payWaiterBill");
  const bill = await waitersBill({ tableName: "Barque" });
  await byHand("PATCH", `/api/waiter/bills/${bill.id}`, { tip: 6 });
  for (const shown of await bill.read())
    expect([shown.remainingAmount, await payWaiterBill(shown, "CASH")]).toEqual([23.8, [orders()[0]?.id]]);
  expect(money("SALE")).toEqual([23.8]);
});

it("replaces the discount that a waiter gave the whole bill by a smaller one of the till", async () => {
  const page = await openPage();
  const [{ adoptExternalBill }, { pushTableDiscount }] = await Promise.all([
    import("@/tables/sync/tableStatusSync"),
    import("@/tables/server/tableDiscount"),
  ]);
  const bill = await waitersBill({ tableId: TABLE });
  await byHand("PATCH", `/api/waiter/bills/${bill.id}`, { discount: { type: "percent", value: 50 } });
  for (const shown of await bill.read()) adoptExternalBill(TABLE, shown);
  const discount = { type: "percent", value: 10 } as const;
  page.store().setSessionDiscount(TABLE, discount);
  await pushTableDiscount(TABLE, discount);
  expect(await page.left()).toBe(16.02);
});

it("takes the tip of a waiters' bill from whoever pays the last of it, as it is by then", async () => {
  const page = await openPage();
  const { adoptExternalBill } = await import("@/tables/sync/tableStatusSync");
  const bill = await waitersBill({ tableId: OTHER });

  for (const [tip, left] of [
    [6, 23.8],
    [0, 17.8],
    [6, 23.8],
  ]) {
    await byHand("PATCH", `/api/waiter/bills/${bill.id}`, { tip });
    for (const shown of await bill.read()) adoptExternalBill(OTHER, shown);
    expect([page.session(OTHER)?.tip, await page.left(OTHER)]).toEqual([tip, left]);
  }

  expect(await page.payUnits(OTHER, () => true, "CASH", 1)).toEqual({ outcome: "part", amount: 8.9 });
  expect(await page.payUnits(OTHER, () => true, "CASH")).toEqual({ outcome: "closed", amount: 14.9 });
  expect(orders()).toMatchObject([{ total: 17.8, tip: 6, paymentStatus: "SUCCEEDED" }]);
});
