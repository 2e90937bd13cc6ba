/*
 * Runs a real test server and drives it over HTTP as a till and an administrator would: sales,
 * refunds, till sessions, closings and exports, then reads back what the fiscal endpoints say. The
 * tests share one server, one restaurant and the variables `clock` and `owner`, and nothing is
 * cleared between them. Sales of earlier tests therefore count in later totals, and the tests have
 * to run in the order written. Where a test needs a damaged or outdated data file, it writes to
 * the database directly, past the routes.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import type { Account } from "../kernel/sessions";
import { kinds } from "../model";
import { saveBusinessSettings } from "../settings/business";
import { startTestServer, type TestServer } from "../testing/testServer";
import { salesRows } from "./salesExport";

const R = "bistro";
let server: TestServer;
let owner: Account;
/**
 * The server reads this variable each time it asks for the time, so assigning another date moves
 * its clock at once, forwards or back. It stays there until the next assignment.
 */
let clock = new Date("2026-03-02T10:00:00Z");

type Answer = Record<string, any>; // oxlint-disable-line typescript/no-explicit-any -- the expectations check it

async function call(method: string, path: string, body?: unknown): Promise<{ status: number; body: Answer }> {
  // A new token for each call follows `owner`: a test that puts another account there acts as that
  // person from the next call on.
  const token = server.context.sessions.open(R, owner);
  const response = await fetch(server.url + path, {
    method,
    headers: { authorization: `Bearer ${token}`, "content-type": "application/json" },
    ...(body ? { body: JSON.stringify(body) } : {}),
  });

  // The status is handed back and not checked, so a refused call shows only in what the test
  // expects later.
  return { status: response.status, body: (await response.json()) as Answer };
}

const fiscal = (method: string, path: string, body?: unknown) => call(method, `/api/admin/fiscal/${path}`, body);

/**
 * A single line of quantity 1, so the price is also the order's total and the sums expected below
 * can be added up by hand.
 */
const dish = (price: number) => ({ restaurantId: R, items: [], customItems: [{ name: "Plat", price, quantity: 1 }] });

/**
 * Moves the clock to `at`, then places the order, opens its payment at the counter and confirms it
 * in cash, all at that one instant. `more` is spread last, so it can add fields or replace those
 * of `dish`. The result is the order as the confirmation returns it.
 */
async function sell(at: string, price = 10, more: object = {}): Promise<Answer> {
  clock = new Date(at);
  const { order } = (await call("POST", "/api/orders", { ...dish(price), ...more })).body;
  await call("POST", "/api/payments/counter", { orderId: order.id });

  return (
    await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH", deviceId: "till" })
  ).body.order;
}

/** As somebody would who opens the data file with another program. */
function tamper(kind: string, id: string, change: (record: Answer) => void): () => void {
  const { db } = server.context.store;
  // A wrong kind or id finds no row, and the destructuring then throws, so a change that would hit
  // nothing cannot pass unnoticed.
  const { body } = db
    .prepare("SELECT body FROM records WHERE restaurant_id = ? AND kind = ? AND id = ?")
    .get(R, kind, id) as { body: string };
  const record = JSON.parse(body) as Answer;
  change(record);
  const write = (text: string) =>
    db.prepare("UPDATE records SET body = ? WHERE restaurant_id = ? AND kind = ? AND id = ?").run(text, R, kind, id);

  write(JSON.stringify(record));
  // The undo writes back the text as it was read, not the parsed record, so nothing of the change
  // can remain.
  return () => void write(body);
}

beforeAll(async () => {
  // Passed as a function and not as a date: the server has to see each later assignment to
  // `clock`.
  server = await startTestServer({ now: () => clock });
  owner = server.context.sessions.accounts.create(R, {
    email: "ana@bistro.test",
    name: "Ana",
    role: "ADMIN",
    active: true,
    passwordDigest: "",
    createdAt: clock.toISOString(),
  });
});
afterAll(() => server.dispose());

it("names the order, the payment or the closing that was changed in the data file", async () => {
  const first = await sell("2026-03-02T12:00:00Z", 10, { customerName: "Ana" });
  const second = await sell("2026-03-02T12:10:00Z", 20);
  const third = await sell("2026-03-02T12:20:00Z", 30);
  const status = async () => (await fiscal("GET", "chain-status")).body;
  // The refund gives the third order a second row in the journal, but an order is counted at its
  // last row only, so the number stays at three.
  const intact = { valid: true, totalOrders: 3 };

  // What goes on after a sale is no alteration of it: the kitchen, a refund, a customer who is forgotten.
  await call("PUT", `/api/admin/kds/${first.id}/status`, { status: "PREPARING" });
  await call("POST", `/api/admin/orders/${third.id}/refund`, {});
  const { orders } = kinds(server.context.store);
  const { customerName: _name, ...forgotten } = orders.get(R, first.id);
  orders.put(R, forgotten);
  expect(await status()).toEqual(intact);

  // Closing a session produces the Z report changed below and moves the grand total, which the
  // check further down needs.
  const { sessionId, openedAt } = (await call("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId: "till" }))
    .body;
  const { zReport } = (await call("POST", "/api/admin/cash/close", { closingFloat: 0, sessionId, openedAt })).body;
  const [leg] = kinds(server.context.store).payments.list(R, { state: second.id });
  // A changed payment is reported under the number of its order, since that is the label it was
  // sealed with.
  const changes: Array<[name: string, kind: string, id: string, change: (record: Answer) => void]> = [
    [second.orderNumber, "order", second.id, (order) => (order.total = 2)],
    [second.orderNumber, "order", second.id, (order) => (order.items[0].productName = "Café")],
    [second.orderNumber, "payment", leg?.id ?? "", (payment) => (payment.amount = 2)],
    ["Z 1", "cash-closure", zReport.closureId, (closure) => (closure.report.totalRevenue = 1)],
  ];

  // Each change is undone and the journal found intact before the next one, so a failure can only
  // come from the change at hand.
  for (const [brokenAt, kind, id, change] of changes) {
    const undo = tamper(kind, id, change);
    expect(await status()).toMatchObject({ valid: false, brokenAt });
    undo();
    expect(await status()).toEqual(intact);
  }

  // What the accountant's files and the reports read is kept beside the records.
  const { db } = server.context.store;
  // Goes by the order alone and not by `at`, so the DELETE below also takes a copy that was filed
  // under another time.
  const copies = "FROM sold_order WHERE restaurant_id = ? AND order_id = ?";
  const copy = db.prepare(`SELECT at, body ${copies}`).get(R, second.id) as { at: string; body: string };
  const writeCopy = (at: string, body: string) =>
    db.prepare("INSERT OR REPLACE INTO sold_order VALUES (?, ?, ?, ?)").run(R, at, second.id, body);

  // Turns the amount 20 into 2, and any other "20" in the text with it. The records and the
  // journal stay as they were, so only the comparison of the copies can notice.
  writeCopy(copy.at, copy.body.replaceAll("20", "2"));
  expect(await status()).toMatchObject({ valid: false, brokenAt: second.orderNumber });
  writeCopy(copy.at, copy.body);
  // The true copy is back, and the altered text is now written under a time that is not the
  // order's. That has to be found as well.
  writeCopy(`${copy.at}1`, copy.body.replaceAll("20", "2"));
  expect(await status()).toMatchObject({ valid: false, brokenAt: second.orderNumber });
  db.prepare(`DELETE ${copies}`).run(R, second.id);
  expect(await status(), "without a copy the files read the order").toEqual(intact);
  writeCopy(copy.at, copy.body);
  // No journal row belongs to this setting. It is compared with the total that the last sealed
  // till closing carries, hence a fixed name instead of a record's label.
  const undoTotal = tamper("setting", "fiscal-grand-total", (setting) => (setting.value.totalRevenue = 1));
  expect(await status()).toMatchObject({ valid: false, brokenAt: "Grand total cumulatif" });
  undoTotal();

  // Removed altogether, then with its own line in the journal, then the journal's end.
  const record = orders.get(R, second.id);
  // The journal row stays and finds no record any more, so the check stops there and can still
  // name the order by the row's label.
  orders.remove(R, second.id);
  expect(await status()).toMatchObject({ valid: false, brokenAt: second.orderNumber });
  orders.put(R, record);
  // Read before anything is deleted, because `restore` puts the rows back from this list.
  const journal = db.prepare("SELECT * FROM fiscal_journal WHERE restaurant_id = ? ORDER BY number").all(R) as Answer[];
  // Takes the columns in the order SELECT * gave them, with one placeholder for each, so the hash
  // returns exactly as it was.
  const restore = (row: Answer) =>
    db
      .prepare(
        `INSERT INTO fiscal_journal VALUES (${Object.keys(row)
          .map(() => "?")
          .join(", ")})`,
      )
      .run(...Object.values(row));

  // Without a row in the middle, the numbers and hashes after it no longer fit. Without the last
  // row the rest still fits, and only the separate counter shows the gap. No label is expected, as
  // the missing row cannot supply its own.
  for (const row of [journal.find((entry) => entry.record_id === second.id), journal.at(-1)]) {
    db.prepare("DELETE FROM fiscal_journal WHERE restaurant_id = ? AND number = ?").run(R, row?.number);
    expect((await status()).valid).toBe(false);
    restore(row ?? {});
  }

  expect(await status()).toEqual(intact);
});

// Builds on the three sales of 2 March from the test before.
it("closes days, months and years that are over, once, from what was really sold", async () => {
  // Half past midnight belongs to the evening before, on a business day that starts at five.
  saveBusinessSettings(server.context.store, R, { dayStartMinutes: 300 });
  await sell("2026-03-20T23:30:00Z", 7);
  // With a day that starts 300 minutes after midnight, this sale of 1 April still belongs to 31
  // March, and so to the month of March.
  await sell("2026-04-01T01:30:00Z", 5);
  clock = new Date("2026-04-01T10:00:00Z");
  expect(await fiscal("POST", "monthly-closing", { year: 2026, month: 4 })).toMatchObject({
    status: 409,
    body: { code: "PERIOD_NOT_OVER" },
  });
  expect((await fiscal("POST", "monthly-closing", { year: null, month: 3 })).body.message).toBe(
    "Choisissez le mois à clôturer.",
  );

  const { closing } = (await fiscal("POST", "monthly-closing", { year: 2026, month: 3 })).body;
  // Asking again returns the closing that exists. It makes no second one and is no error.
  expect((await fiscal("POST", "monthly-closing", { year: 2026, month: 3 })).body.closing).toEqual(closing);
  // 10 + 20 + 7 + 5, and 30 that were given back.
  expect(closing).toMatchObject({ totalTTC: 42, orderCount: 5, totalRefunds: 30 });
  // The three days add up to the month: 5 + 7 + 30 = 42. On 2 March 60 was sold and 30 given back,
  // yet the refunded order still counts among the 3. Days without a sale have no closing.
  expect((await fiscal("GET", "z-closings")).body.data).toMatchObject([
    { date: "2026-03-31", totalTTC: 5, orderCount: 1 },
    { date: "2026-03-20", totalTTC: 7, orderCount: 1 },
    { date: "2026-03-02", totalTTC: 30, orderCount: 3 },
  ]);
  expect((await fiscal("GET", "monthly-closings")).body.data).toEqual([
    { id: closing.id, year: 2026, month: 3, totalTTC: 42, orderCount: 5, closingHash: closing.fiscalHash },
  ]);

  await sell("2026-12-24T20:00:00Z", 8);
  // The clock still stands at 24 December, where the sale left it.
  expect((await fiscal("POST", "annual-closing", { year: 2026 })).body.code).toBe("PERIOD_NOT_OVER");
  clock = new Date("2027-01-02T12:00:00Z");
  // The year is over now, but December has a sale and no monthly closing yet.
  expect((await fiscal("POST", "annual-closing", { year: 2026 })).body.code).toBe("MONTHS_OPEN");
  await fiscal("POST", "monthly-closing", { year: 2026, month: 12 });
  // March's 42 and December's 8 make 50, and 5 + 1 orders make 6. Only these two months had sales,
  // so two sources are enough for the year.
  expect((await fiscal("POST", "annual-closing", { year: 2026 })).body.closing).toMatchObject({
    totalTTC: 50,
    orderCount: 6,
    sources: [closing.id, expect.any(String)],
  });
  expect((await fiscal("GET", "chain-status")).body).toEqual({ valid: true, totalOrders: 6 });
});

it("lists what customers still owe, whatever was sold since", async () => {
  const owe = async (at: string, more: object) => {
    clock = new Date(at);
    return (await call("POST", "/api/orders", { ...dish(9), ...more })).body.order.id as string;
  };

  // Of the five orders that follow, two are listed as owed: the one without a name, the one that
  // was not deferred and the one paid at once stay out.
  const oldest = await owe("2027-01-03T11:00:00Z", { paymentDeferred: true, customerName: "Ana" });
  await owe("2027-01-03T11:30:00Z", { paymentDeferred: true });
  await owe("2027-01-03T11:40:00Z", { customerName: "Cléo" });
  const latest = await owe("2027-01-03T12:00:00Z", { paymentDeferred: true, customerName: "Bob" });
  await sell("2027-01-03T13:00:00Z", 9, { paymentDeferred: true, customerName: "Dan" });
  // One order to a page, so that the total, the number of pages and the sequence, oldest debt
  // first, are all put to the test.
  const page = async (number: number) =>
    (await call("GET", `/api/admin/orders?unpaid=true&limit=1&page=${number}`)).body;

  expect(await page(1)).toMatchObject({ total: 2, totalPages: 2, orders: [{ id: oldest }] });
  expect((await page(2)).orders).toMatchObject([{ id: latest }]);

  // An old debt that comes in at last is money of this month.
  clock = new Date("2027-05-03T12:00:00Z");
  await call("POST", "/api/payments/counter", { orderId: oldest });
  await call("POST", "/api/payments/counter/confirm", { orderId: oldest, paymentMethod: "CASH", deviceId: "till" });
  // The count is 1 because only Ana's debt was settled in May. Dan's order was paid in January, on
  // the day it was placed.
  expect((await call("GET", "/api/admin/cash/deferred")).body).toMatchObject({
    stats: { settledThisMonth: { count: 1, amount: 9 }, recoveryRate: null },
    settled: [{ id: oldest, settledAt: clock.toISOString() }],
  });
});

it("misses no sale in a month because the clock ran a day ahead for a while", async () => {
  // Opens and closes a session at the same instant. It serves only to trigger the closing of the
  // days before `at`.
  const closeTill = async (at: string) => {
    clock = new Date(at);
    const { openedAt } = (await call("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId: "till" })).body;
    await call("POST", "/api/admin/cash/close", { closingFloat: 0, openedAt });
  };

  await sell("2027-06-10T10:00:00Z", 10);
  // Closing a till closes the days before, which with this clock is the day that goes on.
  await closeTill("2027-06-11T10:05:00Z");
  // The clock is right again, and this sale falls on a day whose closing has already been made.
  // The month must still come to 10 + 20.
  await sell("2027-06-10T10:10:00Z", 20);
  clock = new Date("2027-07-01T10:00:00Z");
  expect((await fiscal("POST", "monthly-closing", { year: 2027, month: 6 })).body.closing).toMatchObject({
    totalTTC: 30,
    orderCount: 2,
  });

  // Two weeks ahead, a day is sold on and closed that has not begun.
  await sell("2027-08-16T10:00:00Z", 7);
  await closeTill("2027-08-17T10:00:00Z");
  // Back at the true date, two weeks before the day that was closed too early.
  await sell("2027-08-02T10:00:00Z", 11);
  // Now 16 August really comes, with its closing long made. The month has to hold 7 + 11 + 13 =
  // 31.
  await sell("2027-08-16T12:00:00Z", 13);
  clock = new Date("2027-09-01T10:00:00Z");
  expect((await fiscal("POST", "monthly-closing", { year: 2027, month: 8 })).body.closing).toMatchObject({
    totalTTC: 31,
    orderCount: 3,
  });
});

// The prices are 1, 2, 4, 8 and 16, so each total tells which sales are in it: 3 can only be 1 +
// 2, and 24 only 8 + 16. A sale that is missed or declared twice shows at once.
it("declares each sale once, also where the restaurant's day begins at another hour from then on", async () => {
  const beginAt = (at: string, dayStartMinutes: number) => {
    clock = new Date(at);
    saveBusinessSettings(server.context.store, R, { dayStartMinutes });
  };

  const closeTill = async (at: string) => {
    clock = new Date(at);
    const { openedAt } = (await call("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId: "till" })).body;
    await call("POST", "/api/admin/cash/close", { closingFloat: 0, openedAt });
  };

  const month = async (at: string, number: number) => {
    clock = new Date(at);
    return (await fiscal("POST", "monthly-closing", { year: 2026, month: number })).body.closing;
  };

  beginAt("2026-05-07T10:00:00Z", 0);
  await sell("2026-05-07T19:00:00Z", 1);
  await sell("2026-05-07T23:30:00Z", 2);
  await closeTill("2026-05-08T20:00:00Z");
  // The night's sales belong to the evening before from now on, whose closing is made.
  beginAt("2026-05-09T10:00:00Z", 180);
  expect(await month("2026-06-01T10:00:00Z", 5)).toMatchObject({ totalTTC: 3, orderCount: 2 });

  await sell("2026-06-15T23:30:00Z", 4);
  await closeTill("2026-06-16T20:00:00Z");
  // Here they are in that closing, and would belong to the day after as well.
  beginAt("2026-06-17T10:00:00Z", 0);
  // With a day that begins at midnight this one is already a sale of 1 July, so June below comes
  // to 4 without it.
  await sell("2026-06-30T22:30:00Z", 8);
  expect(await month("2026-07-01T10:00:00Z", 6)).toMatchObject({ totalTTC: 4, orderCount: 1 });

  // And here to a month that is closed.
  beginAt("2026-07-02T10:00:00Z", 180);
  await sell("2026-07-02T12:00:00Z", 16);
  // The 8 was sold as July's and would fall into June by the new hour. June is closed, so it has
  // to turn up here, with the 16.
  expect(await month("2026-08-01T10:00:00Z", 7)).toMatchObject({ totalTTC: 24, orderCount: 2 });
  // Returns to the five o'clock start set earlier, which the tests after this one run with.
  beginAt("2026-08-01T10:00:00Z", 300);
});

it("goes on from the last day at work while the clock of the machine has lost its battery", async () => {
  const restart = async () => {
    await server.restart();
    // The connection was still open to the server before the restart.
    await fetch(`${server.url}/health`).catch(() => undefined);
  };

  await sell("2027-09-10T19:00:00Z", 10);
  // Set before the restart, so that the server already finds the wrong time when it starts.
  clock = new Date("1970-01-01T00:00:30Z");
  await restart();
  const { order } = (await call("POST", "/api/orders", dish(40))).body;
  const deposit = { orderId: order.id, amount: 15, deviceId: "till" };

  // Does not go through `call`, which has no way to send an idempotency key. The key is the same
  // each time, so the second request is a repetition of the first and not another deposit.
  const take = async () => {
    const token = server.context.sessions.open(R, owner);
    const headers = {
      authorization: `Bearer ${token}`,
      "content-type": "application/json",
      "idempotency-key": "deposit-1",
    };

    return (
      await fetch(`${server.url}/api/admin/cash/deposits`, { method: "POST", headers, body: JSON.stringify(deposit) })
    ).json();
  };

  const taken = await take();
  await sell("1970-01-01T02:00:00Z", 20);
  // Months of trade later, a till that never had its answer asks again.
  const { store } = server.context;
  // Fills in one remembered answer for each of 95 days, from 11 September 2027 back to 9 June. The
  // answer to the deposit, given while the clock said 1970, has to outlast them.
  for (let day = 0; day < 95; day += 1)
    store.remember(
      R,
      `day-${day}`,
      { memberId: owner.id, content: "" },
      200,
      {},
      new Date(Date.parse("2027-09-11T10:00:00Z") - day * 86_400_000),
    );
  clock = new Date("2027-10-02T10:00:00Z");
  await restart();
  expect(await take()).toEqual(taken);
  // The sale made under the 1970 clock is declared in September, the month of the last day at
  // work: 10 + 20 = 30. The order of 40 with its deposit of 15 is not paid in full and counts in
  // neither figure.
  expect((await fiscal("POST", "monthly-closing", { year: 2027, month: 9 })).body.closing).toMatchObject({
    totalTTC: 30,
    orderCount: 2,
  });
});

it("names in the sales file who took the money and who gave it back, not who took the order", async () => {
  const ana = owner;
  // The own id comes after the spread, as the copy would otherwise carry Ana's.
  const bo = server.context.sessions.accounts.create(R, { ...ana, id: "bo", email: "bo@bistro.test", name: "Bo" });
  clock = new Date("2026-03-19T12:00:00Z");
  const { order } = (await call("POST", "/api/orders", dish(10))).body;
  // The order was Ana's. From here the requests are Bo's, until `owner` is set back for the refund
  // and for the tests that follow.
  owner = bo;
  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH", deviceId: "till" });
  owner = ana;
  // What is booked in the same millisecond stands in any order.
  clock = new Date("2026-03-19T12:05:00Z");
  await call("POST", `/api/admin/orders/${order.id}/refund`, {});
  const rows = [...salesRows(server.context.store, R, { from: "2026-03-19", to: "2026-03-19" })];
  // The first row is left out. Of the others, the fourth column says what was booked and the last
  // one who did it. No other test sells on 19 March, so exactly two rows remain.
  expect(rows.slice(1).map((row) => [row[3], row.at(-1)])).toEqual([
    ["Vente", "Bo"],
    ["Remboursement", "Ana"],
  ]);
});

it("writes the same accounting files of orders whose copies an earlier version made in another way", async () => {
  // These two lines replace the one `dish` makes, so the order starts at 30 + 5.5 = 35.5.
  const order = await sell("2026-03-20T12:00:00Z", 30, {
    customItems: [30, 5.5].map((price) => ({ name: "Plat", price, quantity: 1 })),
  });

  // Taking off the line of 5.5 and refunding the order a day later give it a history, which a copy
  // made anew from the order must reproduce too.
  await call("PATCH", `/api/orders/${order.id}/adjust`, { remove: [order.items[1].id], add: [] });
  await sell("2026-03-21T12:00:00Z", 12);
  await call("POST", `/api/admin/orders/${order.id}/refund`, {});
  // Fetched as text, because `call` would try to parse the answer as JSON.
  const files = () =>
    Promise.all(
      ["export", "fec"].map(async (name) =>
        (
          await fetch(`${server.url}/api/admin/fiscal/${name}`, {
            headers: { authorization: `Bearer ${server.context.sessions.open(R, owner)}` },
          })
        ).text(),
      ),
    );
  // Sorted by order, so the comparison does not depend on the sequence in which the copies are
  // written.
  const written = () =>
    (
      server.context.store.db
        .prepare("SELECT order_id, body FROM sold_order WHERE restaurant_id = ? ORDER BY order_id")
        .all(R) as object[]
    ).map((row) => JSON.stringify(row));

  await call("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId: "till" });
  const [before, rows] = [await files(), written()];
  // Makes sure that the file holds the adjustment and, after it, the refund. Two files without
  // them could be equal and prove little. `[^]*` also runs across line ends.
  expect(before[0]).toMatch(/Modification[^]*Remboursement/);
  // Empties the copies without deleting their rows. Together with the changed setting, the restart
  // then has to make each of them again.
  server.context.store.db.exec("UPDATE sold_order SET body = '{}'");
  server.context.store.saveSetting("", "copies-in-sold_order", "another way");
  await server.restart();
  expect(written()).toEqual(rows);
  expect(await files()).toEqual(before);
});
