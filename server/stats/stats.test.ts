/*
 * Checks the statistics over HTTP against a test server full of demo data: against the cash
 * closings, against each other, and against orders that the tests place and pay themselves. One
 * server and its store serve the whole run, so what a test sells today is still there for the
 * tests after it. That is why they compare with figures read beforehand, or look only at dishes of
 * their own. The clock tests need no orders and compare `RestaurantClock` with `wallClockOf`.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { businessDateOf, shiftDateKey, wallClockOf } from "@/core/time";
import { cashKinds } from "../cash/records";
import { COMPTOIR } from "../demo/signIn";
import { kinds } from "../model";
import { demoClient } from "../testing/demoClient";
import { productRecord } from "../testing/menuRecords";
import { startTestServer, type TestServer } from "../testing/testServer";
import { QUARTER_MS } from "./ledger";
import { RestaurantClock } from "./period";

let server: TestServer;
let call: ReturnType<typeof demoClient>;
/**
 * Taken once and handed to the server as its clock, so `today` stays the server's business date
 * even when the run passes midnight.
 */
const now = new Date();
const today = businessDateOf(now, "Europe/Paris");

beforeAll(async () => {
  server = await startTestServer({ demo: "full", now: () => now });
  call = demoClient(server);
}, 60_000);
afterAll(() => server.dispose());

/**
 * Names other than these two read as `never`, which fits wherever a type is asked for, so a row's
 * further fields need no declaration.
 */
type Figures = Record<string, never> & { revenue: number; orders: number };
/**
 * Unwraps `data`. The bare `/api/admin/stats` and `offers` answer without that wrapper, so the
 * tests read their bodies directly.
 */
const stats = async <T>(path: string) => ((await call("GET", `/api/admin/stats/${path}`)).body as { data: T }).data;
/**
 * Rounds each amount to whole cents before adding, so that fractions cannot pile up: 0.1 and 0.2
 * give 10 + 20 = 30. Counts go through it too and are divided by 100 afterwards.
 */
const cents = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + Math.round(amount * 100), 0);

// The period ends yesterday, which keeps out whatever the other tests sell today.
it("agrees with the cash reports to the cent, day by day", async () => {
  const { revenueByDay } = (
    await call("GET", `/api/admin/stats?from=${shiftDateKey(today, 30)}&to=${shiftDateKey(today, 1)}`)
  ).body as { revenueByDay: Array<Figures & { date: string }> };
  const closings = cashKinds(server.context.store).closures.list(COMPTOIR.id, { state: "SESSION" });
  // Without enough closings the loop below would check little or nothing and still pass.
  expect(closings.length).toBeGreaterThan(10);

  for (const { report } of closings) {
    // A session belongs to the business day on which it was opened, even if it closed after
    // midnight. The whole day is compared with one report, so this holds as long as a day has a
    // single session with sales.
    const day = revenueByDay.find(({ date }) => date === businessDateOf(new Date(report.openedAt), "Europe/Paris"));
    expect([day?.revenue, day?.orders]).toEqual([report.totalRevenue, report.totalOrders]);
  }

  const period = `from=${shiftDateKey(today, 30)}&to=${shiftDateKey(today, 1)}`;
  const total = cents(revenueByDay.map(({ revenue }) => revenue));
  const orders = cents(revenueByDay.map((day) => day.orders)) / 100;
  const methods = Object.values(
    await stats<Record<string, { total: number; count: number }>>(`payment-methods?${period}`),
  );

  // `count` has an order once, under its first payment, and so adds up to the number of orders.
  // `uses` would come out higher as soon as one order was paid in two ways.
  expect([cents(methods.map((method) => method.total)), cents(methods.map(({ count }) => count)) / 100]).toEqual([
    total,
    orders,
  ]);
  const { byEmployee, byChannel, summary } = await stats<{
    byEmployee: Figures[];
    byChannel: Figures[];
    summary: Figures;
  }>(`operational?${period}`);

  // Each of these reports cuts the same sales differently, by member, channel, hour or weekday, so
  // every cut must add up to the same money and the same orders. The summary is wrapped in a list
  // to pass through the same check.
  for (const rows of [
    byEmployee,
    byChannel,
    [summary],
    await stats<Figures[]>(`revenue-by-hour?${period}`),
    (await stats<{ matrix: Figures[][] }>(`hourly-heatmap?${period}`)).matrix.flat(),
  ]) {
    expect([cents(rows.map(({ revenue }) => revenue)), cents(rows.map((row) => row.orders)) / 100]).toEqual([
      total,
      orders,
    ]);
  }

  // Only the money is compared here, since an order with several dishes stands in several rows.
  // The high limit keeps the list of dishes from being cut off before it reaches the total.
  for (const rows of [`top-products?${period}&limit=500`, `category-sales?${period}`])
    expect(cents((await stats<Figures[]>(rows)).map(({ revenue }) => revenue))).toBe(total);
});

it("counts an order paid in two ways once, and gives back what was refunded", async () => {
  const at = (path: string) => `${path}?from=${today}&to=${today}`;
  const before = (await stats<{ summary: Figures }>(at("operational"))).summary;

  // Sells two pieces at 20, so 40 in all, as a custom item that needs no product on the menu. The
  // payment is opened first and then confirmed; `payment` says how the money came in.
  const sell = async (payment: object) => {
    const { order } = (
      await call("POST", "/api/orders", {
        restaurantId: COMPTOIR.id,
        items: [],
        customItems: [{ name: "Essai", price: 20, quantity: 2 }],
      })
    ).body as { order: { id: string } };

    await call("POST", "/api/payments/counter", { orderId: order.id });
    await call("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", ...payment });
    return order.id;
  };

  type Methods = Record<string, { count: number; uses: number }>;
  // Gives four numbers in a fixed order: count and uses of cash, then count and uses of cards. A
  // method without sales is absent from the answer and counts as zero.
  const methods = async () =>
    Object.values(await stats<Methods>(at("payment-methods")).then(({ CASH, CARD }) => [CASH, CARD]))
      .map((method) => [method?.count ?? 0, method?.uses ?? 0])
      .flat();
  const used = await methods();
  await sell({
    paymentMethod: "MIXED",
    paymentDetails: {
      payments: [
        { method: "CASH", amount: 10 },
        { method: "CARD", amount: 20 },
        { method: "CASH", amount: 10 },
      ],
    },
  });
  // Cash came first, so the order counts there and not under cards: 1 and 0. Each method was used
  // by one order, so `uses` grows by 1 for both, although cash was handed over twice.
  expect((await methods()).map((count, index) => count - (used[index] ?? 0))).toEqual([1, 1, 0, 1]);
  const taken = (await stats<{ summary: Figures }>(at("operational"))).summary;
  expect([taken.orders - before.orders, cents([taken.revenue, -before.revenue])]).toEqual([1, 4000]);
  const gift = (
    await call("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "fondant", quantity: 1, lineDiscount: { type: "free", value: 0 } }],
    })
  ).body as { order: { id: string } };

  await call("POST", "/api/payments/counter", { orderId: gift.order.id });
  await call("POST", "/api/payments/counter/confirm", {
    orderId: gift.order.id,
    deviceId: "till",
    paymentMethod: "CASH",
  });
  const { gifted } = (await call("GET", at("/api/admin/stats/offers"))).body;
  expect(gifted.lines[0]).toMatchObject({ productName: "Fondant au chocolat", quantity: 1, by: "Claire" });
  // Only a lower bound, because the demo data may hold gifts of today as well.
  expect(gifted.quantity).toBeGreaterThanOrEqual(1);
  // The cashier rings it up, and the owner offers a dish of it.
  const { order } = (
    await demoClient(server, "lea")("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "fondant", quantity: 1 }],
    })
  ).body;

  await call("PATCH", `/api/orders/${order.id}/items/${order.items[0].id}/discount`, {
    discount: { type: "free", value: 0 },
  });
  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", paymentMethod: "CASH" });
  const { lines } = (await call("GET", at("/api/admin/stats/offers"))).body.gifted;
  // Looked up by its order, since the gift from before is on the list too.
  expect(lines.find(({ orderId }: { orderId: string }) => orderId === order.id)).toMatchObject({ by: "Claire" });

  // The mixed sale and this one make four pieces for 80. Refunding this one as a whole must leave
  // the two pieces and 40 of the first.
  const refunded = await sell({ paymentMethod: "CASH" });
  expect((await call("POST", `/api/admin/orders/${refunded}/refund`, {})).status).toBeLessThan(300);
  const product = (await stats<Array<{ name: string; quantity: number; revenue: number }>>(at("top-products"))).find(
    ({ name }) => name === "Essai",
  );

  expect(product).toMatchObject({ quantity: 2, revenue: 40 });
});

it("shows the dishes that were eaten, under the name that they have now", async () => {
  const at = (path: string) => `${path}?from=${today}&to=${today}&limit=1000`;
  const { products } = kinds(server.context.store);
  // The common ending lets `eaten` pick out these dishes from everything else sold today.
  for (const [id, price] of [
    ["frites-maison", 4],
    ["steak-maison", 20],
    ["tarte-maison", 4],
  ] as const)
    products.put(COMPTOIR.id, productRecord(id, price, { name: id, categoryId: "desserts" }));

  const eaten = async () => {
    const rows = await stats<Array<{ productId: string; name: string; quantity: number; revenue: number }>>(
      at("top-products"),
    );

    // Without a comparator, `sort` compares the rows as text, and capitals come before small
    // letters. That is why "Tarte fine" stands before "steak-maison" further down.
    return rows
      .filter(({ productId }) => productId.endsWith("-maison"))
      .map(({ name, quantity, revenue }) => [name, quantity, revenue])
      .sort();
  };

  const line = (productId: string, quantity: number) => ({ productId, quantity });
  const { order } = (
    await call("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [line("frites-maison", 2)] })
  ).body;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  // Keeps the order as it was after payment, because removing the frites later needs the id of
  // their line.
  const paid = (
    await call("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", paymentMethod: "CARD" })
  ).body.order;
  const change = async (body: object) => (await call("PATCH", `/api/orders/${order.id}/adjust`, body)).body;

  // A steak on top, then a tart in place of the frites: once with money to collect, once without.
  await change({ remove: [], add: [line("steak-maison", 1)] });
  await call("POST", `/api/orders/${order.id}/adjust/collect`, { method: "CASH", amount: 20, deviceId: "till" });
  expect(await eaten()).toEqual([
    ["frites-maison", 2, 8],
    ["steak-maison", 1, 20],
  ]);
  // Two tarts at 4 replace two portions of frites at 4: 8 against 8, so no payment follows. The
  // dishes must change all the same, though no money moved.
  await change({ remove: [paid.items[0].id], add: [line("tarte-maison", 2)] });
  expect(await eaten()).toEqual([
    ["steak-maison", 1, 20],
    ["tarte-maison", 2, 8],
  ]);

  // Renames the product after two tarts were sold under the old name. Those two and the one sold
  // next must end up in one row under the new name: 3 tarts for 12.
  products.patch(COMPTOIR.id, "tarte-maison", { name: "Tarte fine" });
  await call("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [line("tarte-maison", 1)] }).then(
    async ({ body }) => {
      await call("POST", "/api/payments/counter", { orderId: body.order.id });
      await call("POST", "/api/payments/counter/confirm", {
        orderId: body.order.id,
        deviceId: "till",
        paymentMethod: "CARD",
      });
    },
  );
  expect(await eaten()).toEqual([
    ["Tarte fine", 3, 12],
    ["steak-maison", 1, 20],
  ]);
});

it("adds the dishes up to the turnover when a discount splits cents, and gives none to those that cost nothing", async () => {
  const at = `from=${today}&to=${today}&limit=1000`;
  const { products } = kinds(server.context.store);
  const prices = { soupe: 8.9, tourte: 7.9, glace: 3.5, pain: 1.3, offert: 5 };
  for (const [id, price] of Object.entries(prices)) products.put(COMPTOIR.id, productRecord(`${id}-remise`, price));

  const { order } = (
    await call("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: Object.keys(prices).map((id) => ({
        productId: `${id}-remise`,
        quantity: 1,
        ...(id === "offert" ? { lineDiscount: { type: "free", value: 0 } } : {}),
      })),
      discount: { type: "percent", value: 15 },
    })
  ).body;

  // The four paid dishes cost 21.60, and 15 percent off leaves 18.36. Their exact shares are
  // 7.565, 6.715, 2.975 and 1.105; rounding each one up would give 18.38, two cents more than was
  // paid.
  expect(order.total).toBe(18.36);
  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", paymentMethod: "CASH" });

  // Each call also checks that dishes and categories add up to the turnover of the whole day, so
  // the sums are tested again after the partial refund.
  const sold = async () => {
    const { revenue } = (await stats<{ summary: Figures }>(`operational?${at}`)).summary;
    const dishes = await stats<Array<Figures & { productId: string }>>(`top-products?${at}`);
    const categories = await stats<Figures[]>(`category-sales?${at}`);
    for (const rows of [dishes, categories]) expect(cents(rows.map((row) => row.revenue))).toBe(cents([revenue]));
    return dishes.filter(({ productId }) => productId.endsWith("-remise"));
  };

  // A cent left over from the split must not land on the dish that was free.
  expect((await sold()).find(({ productId }) => productId === "offert-remise")?.revenue).toBe(0);
  // The lines keep the order in which `prices` names them, so the third is the ice cream.
  const [, , iceCream] = order.items;
  await call("POST", `/api/admin/orders/${order.id}/refund`, { itemIds: [iceCream.id] });
  // The refunded ice cream leaves the list, while the free dish stays in it with a revenue of
  // zero: a dish is dropped for being given back, not for bringing in nothing.
  expect((await sold()).map(({ productId }) => productId).sort()).toEqual([
    "offert-remise",
    "pain-remise",
    "soupe-remise",
    "tourte-remise",
  ]);
});

it("keeps a dish as sold for which the customer got a credit note as a gesture", async () => {
  const sold = async () =>
    (
      await stats<Array<{ name: string; quantity: number; revenue: number }>>(
        `top-products?from=${today}&to=${today}&limit=1000`,
      )
    ).find(({ name }) => name === "Côte de veau");
  const { order } = (
    await call("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [],
      customItems: [{ name: "Côte de veau", price: 20, quantity: 1 }],
    })
  ).body;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", paymentMethod: "CASH" });
  await call("POST", "/api/admin/credit-notes", { orderId: order.id, amount: 12, reason: "Trop cuite" });
  // The credit note of 12 lowers the money from 20 to 8 but leaves the quantity alone, because the
  // dish was served. Only the refund of the rest takes the row away.
  expect(await sold()).toMatchObject({ quantity: 1, revenue: 8 });
  await call("POST", `/api/admin/orders/${order.id}/refund`, {});
  expect(await sold()).toBeUndefined();
});

it("gave nothing to a customer who has all the money back", async () => {
  const at = `/api/admin/stats/offers?from=${today}&to=${today}`;

  const given = async () => {
    const { gifted, promos, totals } = (await call("GET", at)).body;
    return [gifted, promos, totals];
  };

  const before = await given();
  const items = [
    { productId: "fondant", quantity: 1, lineDiscount: { type: "free", value: 0 } },
    { productId: "expresso", quantity: 1 },
  ];
  const { order } = (await call("POST", "/api/orders", { restaurantId: COMPTOIR.id, items })).body;
  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", paymentMethod: "CASH" });
  // Makes sure that the free dish did show up; otherwise the comparison after the refund would
  // pass without proving anything.
  expect(await given()).not.toEqual(before);
  await call("POST", `/api/admin/orders/${order.id}/refund`, {});
  expect(await given()).toEqual(before);
});

it("knows the hour of the restaurant also in the nights on which clocks change", () => {
  const clock = new RestaurantClock(server.context.store, COMPTOIR.id);

  // Paris changes its clocks at 01:00 UTC on these dates. In March the local hour 2 is missing,
  // and in October it comes twice, so a fixed offset for the day would give wrong hours.
  for (const night of ["2026-03-29T00:00:00Z", "2026-10-25T00:00:00Z"]) {
    for (
      let quarter = Date.parse(night) / QUARTER_MS - 12;
      quarter <= Date.parse(night) / QUARTER_MS + 108;
      quarter++
    ) {
      const { date, minutes } = wallClockOf(new Date(quarter * QUARTER_MS), "Europe/Paris");
      expect(clock.hourOf(quarter)).toEqual({
        hour: Math.floor(minutes / 60),
        weekday: new Date(`${date}T12:00:00Z`).getUTCDay(),
      });
    }
  }
});

it("is not kept busy by a year that somebody is still typing", async () => {
  const ask = (period: string) => call("GET", `/api/admin/stats?${period}`);
  // The first period would span more than two thousand years. The second is a single day, so it is
  // refused for its year and not for its length.
  for (const period of ["from=0002-12-25&to=2026-12-25", "from=9999-12-31&to=9999-12-31"])
    expect((await ask(period)).status).toBe(400);
  expect((await ask("from=2020-01-01&to=2026-12-25")).status).toBe(200);
});

it("names who gave a refund, not who had sold", async () => {
  const counts = async () => {
    const { byEmployee } = await stats<{ byEmployee: Array<{ id: string; refundCount: number }> }>(
      `operational?from=${today}&to=${today}`,
    );

    // A member without a row counts as zero.
    return ["lea", "karim"].map((member) => byEmployee.find(({ id }) => id === member)?.refundCount ?? 0);
  };

  const [byLea = 0, byKarim = 0] = await counts();
  const items = [{ productId: "expresso", quantity: 1 }];
  const lea = demoClient(server, "lea");
  const { order } = (await lea("POST", "/api/orders", { restaurantId: COMPTOIR.id, items })).body;
  await lea("POST", "/api/payments/counter", { orderId: order.id });
  await lea("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", paymentMethod: "CASH" });
  await demoClient(server, "karim")("POST", `/api/admin/orders/${order.id}/refund`, {});
  // One member sold and took the money, another gave it back: only the second one's count may
  // rise.
  expect(await counts()).toEqual([byLea, byKarim + 1]);
});

it("adds up a member's own page from the same money as the reports, with the table of each tip", async () => {
  const span = `from=${shiftDateKey(today, 30)}&to=${today}`;
  const { byEmployee } = await stats<{ byEmployee: Array<Figures & { id: string; refundCount: number }> }>(
    `operational?${span}`,
  );
  const clock = new RestaurantClock(server.context.store, COMPTOIR.id);
  // The member page asks for moments and the report for dates. Turning the dates into moments with
  // the restaurant's clock makes both cover the same time.
  const { start, end } = clock.spanOf({ from: shiftDateKey(today, 30), to: today });
  const activityOf = async (id: string) =>
    (
      await call(
        "GET",
        `/api/admin/team/members/${id}/activity?from=${new Date(start).toISOString()}&to=${new Date(end).toISOString()}`,
      )
    ).body.data;

  for (const { id, revenue, orders, refundCount } of byEmployee) {
    const { stats: own } = await activityOf(id);
    // The id is part of the comparison so that a failure shows whose page differs.
    expect([id, own.revenue, own.orders, own.refunds]).toEqual([id, revenue, orders, refundCount]);
    expect(cents(own.byPaymentMethod.map((method: Figures) => method.revenue))).toBe(cents([revenue]));
  }

  const before = (await activityOf("claire")).stats.discountAmount;
  const { order } = (
    await call("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [
        { productId: "fondant", quantity: 2, lineDiscount: { type: "percent", value: 10 } },
        { productId: "expresso", quantity: 1, lineDiscount: { type: "free", value: 0 } },
      ],
      tip: 3,
      table: { id: "table-4" },
    })
  ).body;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", paymentMethod: "CASH" });
  const { tips, stats: own } = await activityOf("claire");
  expect(tips[0]).toMatchObject({ amount: 3, tableName: "4", paymentMethod: "CASH" });
  // Not measured against an earlier value, so this must be the member's only tip in the period.
  expect(own.tips).toBe(3);
  // The coffee on the house is no discount, there as in the controls.
  expect(cents([own.discountAmount, -before])).toBe(170);

  // A discount is on the page of who gave it, whoever took the order.
  const givenBy = async () => [
    (await activityOf("lea")).stats.discountAmount,
    (await activityOf("karim")).stats.discountAmount,
  ];
  const [byLea, byKarim] = await givenBy();
  const items = [{ productId: "curry", quantity: 1 }];
  const taken = (await demoClient(server, "lea")("POST", "/api/orders", { restaurantId: COMPTOIR.id, items })).body;
  const path = `/api/orders/${taken.order.id}`;
  const discount = { type: "amount", value: 2 };
  const karim = demoClient(server, "karim");
  // Two discounts of 2, one on the line and one on the whole order, make the 4 expected below. The
  // member who took the order must gain nothing.
  await karim("PATCH", `${path}/items/${taken.order.items[0].id}/discount`, { discount });
  await karim("PATCH", `${path}/discount`, { discount });
  await call("POST", "/api/payments/counter", { orderId: taken.order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: taken.order.id, paymentMethod: "CASH" });
  expect(await givenBy()).toEqual([byLea, byKarim + 4]);
});

it("puts a period together from whole days and the hours around them", async () => {
  const sold = async (query: string) =>
    cents((await stats<Figures[]>(`top-products?limit=1000&${query}`)).map(({ revenue }) => revenue));
  const taken = async (query: string) =>
    cents((await stats<Figures[]>(`revenue-by-hour?${query}`)).map(({ revenue }) => revenue));
  const [from, to] = [shiftDateKey(today, 9), shiftDateKey(today, 2)];

  // The cases are whole days, days cut at odd minutes, a short stretch at midday, and an end at
  // night. In `read` of soldLines.ts, a span inside one UTC day has `firstDay` after `lastDay`;
  // `before` and `after` then both equal `end`, and only the first edge brings rows.
  for (const query of [
    `from=${from}&to=${to}`,
    `from=${from}&to=${to}&fromTime=12:30&toTime=20:07`,
    `from=${to}&to=${to}&fromTime=12:00&toTime=13:15`,
    `from=${to}&to=${to}&toTime=01:30`,
  ]) {
    // Compared with a tolerance of less than 60 cents, unlike the first test, which wants whole
    // days to agree exactly.
    expect(Math.abs((await sold(query)) - (await taken(query)))).toBeLessThan(60);
  }
});
