import { afterAll, beforeAll, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import { normalizeOrder } from "@/core/orders/service/normalizeOrder";
import type { UserRole } from "@/core/permissions/catalogue";
import { orderVatBreakdown } from "@/orders/detail/orderMoney";
import { moneyOfLines } from "@/pricing/refundShare";
import { orderVat } from "@/printing/model/orderAmounts";
import { kinds, type OrderRecord } from "../model";
import { categoryRecord, productRecord } from "../testing/menuRecords";
import { startTestServer, type TestServer } from "../testing/testServer";
import { salesFigures } from "./figures";

let server: TestServer;
let clock = new Date("2026-03-02T10:00:00Z");
let owner = "";
let cashier = "";

const R = "bistro";
const minutesLater = (minutes: number) => (clock = new Date(clock.getTime() + minutes * 60_000));

function memberToken(role: UserRole): string {
  const { sessions } = server.context;
  const account = sessions.accounts.create(R, {
    email: `${role}@bistro.test`,
    name: role,
    role,
    active: true,
    passwordDigest: "",
    createdAt: clock.toISOString(),
  });

  return sessions.open(R, account);
}

type Answer = Record<string, any>; // oxlint-disable-line typescript/no-explicit-any -- the expectations check it

async function call(
  method: string,
  path: string,
  body?: unknown,
  token = owner,
): Promise<{ status: number; body: Answer }> {
  const response = await fetch(`${server.url}${path}`, {
    method,
    headers: {
      authorization: `Bearer ${token}`,
      ...(body === undefined ? {} : { "content-type": "application/json" }),
    },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
  });

  return { status: response.status, body: (await response.json()) as Answer };
}

const cash = (method: string, path: string, body?: unknown) => call(method, `/api/admin/cash/${path}`, body);

async function sell(item: object, method: string, more: object = {}, deviceId = "till-1") {
  const { order } = (
    await call("POST", "/api/orders", {
      restaurantId: R,
      items: [{ productId: "steak", quantity: 1, ...item }],
      ...more,
    })
  ).body;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  const paid = await call("POST", "/api/payments/counter/confirm", {
    orderId: order.id,
    paymentMethod: method,
    deviceId,
  });

  expect(paid.status).toBe(200);
  return paid.body.order;
}

const openTill = async (deviceId: string, openingFloat = 100) =>
  (await cash("POST", "open", { openingFloat, deviceId })).body as { sessionId: string; openedAt: string };
const closeTill = async (session: { sessionId: string; openedAt: string }, closingFloat: number) =>
  (await cash("POST", "close", { closingFloat, ...session })).body.zReport;

beforeAll(async () => {
  server = await startTestServer({ now: () => clock });
  owner = memberToken("ADMIN");
  cashier = memberToken("CASHIER");
  const { products, categories } = kinds(server.context.store);
  categories.put(R, categoryRecord("meat"));
  products.put(R, productRecord("steak", 22, { name: "Steak", categoryId: "meat" }));
});
afterAll(() => server.dispose());

it("accounts for one drawer from its float to its closing, once and for good", async () => {
  const session = await openTill("till-1");
  expect((await cash("POST", "open", { openingFloat: 5, deviceId: "till-1" })).status).toBe(409);
  expect((await cash("GET", "current-session?deviceId=till-1")).body.session).toEqual({
    ...session,
    openingFloat: 100,
  });
  expect((await cash("GET", "current-session?deviceId=till-2")).body.session).toBeNull();

  minutesLater(5);
  await sell({ lineDiscount: { type: "percent", value: 50 } }, "CASH", { tip: 2 }); // 11 + 2
  const refunded = await sell({ quantity: 2 }, "CARD"); // 44
  await sell({}, "CASH", {}, "till-2"); // another drawer
  minutesLater(5);
  await call("POST", `/api/admin/orders/${refunded.id}/refund`, {
    itemIds: [refunded.items[0].id],
    deviceId: "till-1",
  });
  const movement = {
    id: "0b8e6f0e-8a5c-4a55-9d3c-0e6f5a1b2c3d",
    type: "OUT",
    amount: 20,
    reason: "Fournitures",
    deviceId: "till-1",
  };
  const first = await cash("POST", "movements", movement);
  expect(await cash("POST", "movements", movement)).toEqual(first);

  const { xReport } = (await cash("GET", `x-report?openedAt=${session.openedAt}`)).body;
  expect(xReport).toMatchObject({
    openedAt: session.openedAt,
    totalRevenue: 11,
    totalOrders: 2,
    totalCash: 13,
    totalCard: 0,
    totalTips: 2,
    totalRefunds: 44,
    totalMovementsOut: 20,
    expectedCash: 93,
  });
  expect(xReport.sales).toMatchObject({
    grossSales: 22,
    netSales: 11,
    totalHT: 10,
    totalTVA: 1,
    discounts: { line: 11, total: 11 },
    vat: [{ rate: 10, ht: 10, tva: 1 }],
  });
  expect((await cash("GET", `movements?openedAt=${session.openedAt}`)).body.movements).toHaveLength(1);

  expect((await call("POST", "/api/admin/cash/close", { closingFloat: 90, ...session }, cashier)).status).toBe(403);
  minutesLater(1);
  const zReport = await closeTill(session, 90);
  expect(zReport).toMatchObject({
    zLevel: "SESSION",
    zNumber: 1,
    closingFloat: 90,
    cashDifference: -3,
    totalRevenue: 11,
    grandTotal: { totalRevenue: 11, totalRefunds: 44 },
  });

  // Closed again after a lost answer, and sold on afterwards: the closing stays what it was.
  minutesLater(1);
  await sell({}, "CASH");
  expect(await closeTill(session, 1000)).toEqual(zReport);
  expect((await cash("GET", "closures?level=SESSION")).body.data).toEqual([zReport]);
  expect((await call("GET", "/api/admin/fiscal/grand-total")).body.grandTotal.totalRevenue).toBe(11);

  // What was sold between two sessions is in the next one's turnover; its cash was in the counted float.
  minutesLater(1);
  const late = {
    type: "IN",
    reason: "Autre",
    deviceId: "till-1",
    createdAt: session.openedAt,
    sessionOpenedAt: session.openedAt,
  };

  await cash("POST", "movements", { ...late, amount: 3 });
  const next = await openTill("till-1", 112);
  await cash("POST", "movements", { ...late, amount: 4 });
  await cash("POST", "movements", { ...late, amount: 5, sessionOpenedAt: next.openedAt });
  // Made offline and refused at first: so does a sale that arrives a session late.
  await sell({}, "CASH", { offlineCreatedAt: session.openedAt });
  minutesLater(1);
  const second = await closeTill(next, 117);
  expect(second).toMatchObject({
    zNumber: 2,
    totalRevenue: 44,
    totalMovementsIn: 12,
    expectedCash: 117,
    cashDifference: 0,
    previousClosureHash: zReport.fiscalHash,
  });
});

it("counts a deposit as cash when it is taken and as turnover when the order is paid", async () => {
  minutesLater(60);
  const session = await openTill("till-3", 0);
  const { order } = (
    await call("POST", "/api/orders", { restaurantId: R, items: [{ productId: "steak", quantity: 1 }] })
  ).body;

  await cash("POST", "deposits", { orderId: order.id, amount: 10, deviceId: "till-3" });
  expect((await cash("GET", `x-report?openedAt=${session.openedAt}`)).body.xReport).toMatchObject({
    totalRevenue: 0,
    totalMovementsIn: 10,
    expectedCash: 10,
  });
  minutesLater(1);
  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CARD", deviceId: "till-3" });
  const { xReport } = (await cash("GET", `x-report?openedAt=${session.openedAt}`)).body;
  expect(xReport).toMatchObject({
    totalRevenue: 22,
    totalOrders: 1,
    totalCash: 10,
    totalCard: 12,
    totalMovementsIn: 10,
    totalMovementsOut: 10,
    expectedCash: 10,
  });
  expect(xReport.movements.map((movement: Answer) => movement.reason)).toEqual([
    `Acompte imputé commande ${order.orderNumber}`,
    `Acompte commande ${order.orderNumber}`,
  ]);
  await closeTill(session, 10);
});

it("freezes a period once, when it is over, and says when tills were closed after that", async () => {
  const { store } = server.context;
  const settings = store.setting<object>(R, "business", {});
  store.saveSetting(R, "business", { ...settings, dayStartMinutes: 180 });
  clock = new Date("2026-03-10T09:00:00Z");
  const day = { from: "2026-03-09T23:00:00.000Z", to: "2026-03-10T22:59:59.999Z" };
  const report = async () =>
    (await cash("GET", `report?type=Z&zLevel=DAILY&from=${day.from}&to=${day.to}`)).body.report;

  expect((await cash("POST", "z-closures", { level: "DAILY", ...day })).status).toBe(409);

  const tillDay = async (deviceId: string) => {
    const session = await openTill(deviceId);
    minutesLater(1);
    await sell({}, "CASH", {}, deviceId);
    minutesLater(1);
    return closeTill(session, 122);
  };

  const sessions = [await tillDay("till-1"), await tillDay("till-4")];
  const live = await report();
  expect(live).toMatchObject({
    totalRevenue: 44,
    totalOrders: 2,
    expectedCash: 244,
    cashDifference: 0,
    sourceClosureIds: sessions.map((z) => z.closureId),
  });
  expect(live.closureId).toBeUndefined();

  // What is sold later, or is in an open till, would be in no Z of the day.
  const freeze = () => cash("POST", "z-closures", { level: "DAILY", ...day });
  expect(await freeze()).toMatchObject({
    status: 409,
    body: { code: "PERIOD_NOT_OVER", message: expect.stringContaining("après minuit") },
  });
  const forgotten = await openTill("till-1");
  clock = new Date("2026-03-10T23:10:00Z");
  expect((await freeze()).body.code).toBe("TILL_OPEN");
  sessions.push(await closeTill(forgotten, 100));

  const { report: frozen, existing } = (await freeze()).body;
  expect([existing, frozen.zNumber, frozen.periodKey, frozen.from]).toEqual([false, 1, "2026-03-10", day.from]);
  expect(await report()).toEqual(frozen);

  await tillDay("till-1");
  expect((await cash("POST", "z-closures", { level: "DAILY", ...day })).body).toEqual({
    existing: true,
    report: { ...frozen, liveTotals: { totalRevenue: 66, totalOrders: 3 } },
  });
  expect(
    (await cash("POST", "z-closures", { level: "DAILY", from: "2026-03-01T00:00:00Z", to: "2026-03-08T00:00:00Z" }))
      .status,
  ).toBe(400);
  expect((await cash("POST", `closures/${frozen.closureId}/reprint`)).body.report).toEqual(frozen);

  // One of its days would stand for the whole month, which is closed only once.
  const month = { level: "MONTHLY", from: "2026-02-28T23:00:00.000Z", to: "2026-03-31T21:59:59.999Z" };
  expect((await cash("POST", "z-closures", { ...month, ...day })).body).toMatchObject({ code: "PERIOD_INCOMPLETE" });
  expect((await cash("POST", "z-closures", { ...month, from: "2026-02-14T23:00:00.000Z" })).status).toBe(400);
  expect((await cash("POST", "z-closures", month)).body.code).toBe("PERIOD_NOT_OVER");
  clock = new Date("2026-04-01T10:00:00Z");
  expect((await cash("POST", "z-closures", month)).body).toMatchObject({
    existing: false,
    report: { periodKey: "2026-03", zNumber: 1 },
  });
  store.saveSetting(R, "business", settings);
});

it("takes typed hours as they are, and freezes no day over a part of it", async () => {
  const { store } = server.context;
  const settings = store.setting<object>(R, "business", {});
  store.saveSetting(R, "business", { ...settings, dayStartMinutes: 180 });
  clock = new Date("2026-03-18T08:00:00Z");

  const closeAt = async (at: string) => {
    const session = await openTill("till-6", 0);
    clock = new Date(at);
    await sell({}, "CASH", {}, "till-6");
    return closeTill(session, 22);
  };

  // In Paris: 13:00, 16:00, and 01:00 of the night that still belongs to the day.
  const [noon, afternoon, night] = [
    await closeAt("2026-03-18T12:00:00Z"),
    await closeAt("2026-03-18T15:00:00Z"),
    await closeAt("2026-03-19T00:00:00Z"),
  ];
  const report = async (from: string, to: string) =>
    (await cash("GET", `report?type=Z&zLevel=DAILY&from=${from}&to=${to}`)).body.report.sourceClosureIds;

  expect(await report("2026-03-18T11:30:00.000Z", "2026-03-18T13:59:59.999Z")).toEqual([noon.closureId]);
  expect(await report("2026-03-18T14:00:00.000Z", "2026-03-18T22:59:59.999Z")).toEqual([
    afternoon.closureId,
    night.closureId,
  ]);

  const freeze = (from: string, to: string) => cash("POST", "z-closures", { level: "DAILY", from, to });
  expect((await freeze("2026-03-18T11:30:00.000Z", "2026-03-18T13:59:59.999Z")).body.code).toBe("PERIOD_INCOMPLETE");
  const { report: frozen } = (await freeze("2026-03-17T23:00:00.000Z", "2026-03-18T22:59:59.999Z")).body;
  expect([frozen.periodKey, frozen.sourceClosureIds]).toEqual([
    "2026-03-18",
    [noon, afternoon, night].map((z) => z.closureId),
  ]);
  store.saveSetting(R, "business", settings);
});

it("counts an evening on its own day, even where the drawer is counted after midnight", async () => {
  clock = new Date("2026-03-19T18:00:00Z");
  const session = await openTill("till-9", 0);
  await sell({}, "CASH", {}, "till-9");
  // In Paris: ten past midnight, in a restaurant that closes at eleven.
  clock = new Date("2026-03-19T23:10:00Z");
  const { closureId } = await closeTill(session, 22);
  const closingsOf = async (from: string, to: string) =>
    (await cash("GET", `report?type=Z&zLevel=DAILY&from=${from}&to=${to}`)).body.report.sourceClosureIds;

  expect(await closingsOf("2026-03-18T23:00:00.000Z", "2026-03-19T22:59:59.999Z")).toEqual([closureId]);
  expect(await closingsOf("2026-03-19T23:00:00.000Z", "2026-03-20T22:59:59.999Z")).toEqual([]);
});

it("says the same of the VAT on receipts, in the order's panel, and on X and Z", async () => {
  clock = new Date("2026-03-20T10:00:00Z");
  const { products } = kinds(server.context.store);
  for (const [id, price, vatRate] of [
    ["juice", 3.35, 5.5],
    ["soup", 7.15, 10],
    ["wine", 4.45, 20],
  ] as const)
    products.put(R, productRecord(id, price, { categoryId: "meat", vatRate }));
  const session = await openTill("till-7", 0);
  const receipts = { ht: 0, tva: 0 };
  const byRate = new Map<number, number>();

  for (let index = 0; index < 24; index++) {
    const items = ["juice", "soup", "wine"]
      .slice(index % 3)
      .map((productId) => ({ productId, quantity: 1 + (index % 4) }));
    const answer = await sell(
      {},
      "CARD",
      { items, ...(index % 2 ? { discount: { type: "percent", value: 7 } } : {}) },
      "till-7",
    );
    const order = normalizeOrder(answer);
    const { subtotal, tax, tvaBreakdown } = orderVat(order);
    expect(orderVatBreakdown(order)).toMatchObject({ totalHt: subtotal, totalVat: tax });
    receipts.ht += subtotal;
    receipts.tva += tax;
    for (const [rate, { tva }] of Object.entries(tvaBreakdown))
      byRate.set(Number(rate), round2((byRate.get(Number(rate)) ?? 0) + tva));
  }

  const zReport = await closeTill(session, 0);
  expect(zReport.sales).toMatchObject({ totalHT: round2(receipts.ht), totalTVA: round2(receipts.tva) });
  expect(zReport.sales.vat.map(({ rate, tva }: Answer) => [rate, tva])).toEqual(
    [20, 10, 5.5].map((rate) => [rate, byRate.get(rate)]),
  );
});

it("gives the VAT of a dish back at the dish's own rate", async () => {
  clock = new Date("2026-03-24T10:00:00Z");
  const session = await openTill("till-8", 0);
  const { id, items } = await sell(
    {},
    "CASH",
    {
      items: [
        { productId: "soup", quantity: 1 },
        { productId: "wine", quantity: 2 },
      ],
      discount: { type: "percent", value: 10 },
    },
    "till-8",
  );
  const refund = (body: object) => call("POST", `/api/admin/orders/${id}/refund`, { ...body, deviceId: "till-8" });
  const vat = async () => (await cash("GET", `x-report?openedAt=${session.openedAt}`)).body.xReport.sales.vat;
  await refund({ itemIds: [items[1].id] });
  // 7.15 less ten percent, of which 10 % VAT; nothing is left of the wine.
  expect(await vat()).toEqual([
    { rate: 20, ht: 0, tva: 0 },
    { rate: 10, ht: 5.85, tva: 0.58 },
  ]);
  // A credit note for the whole order is for the soup: the wine is settled.
  await call("POST", "/api/admin/credit-notes", { orderId: id, amount: 2.2, reason: "Attente" });
  expect(await vat()).toEqual([
    { rate: 20, ht: 0, tva: 0 },
    { rate: 10, ht: 3.85, tva: 0.38 },
  ]);
  await refund({});
  expect(await vat()).toEqual([
    { rate: 20, ht: 0, tva: 0 },
    { rate: 10, ht: 0, tva: 0 },
  ]);
  const { sales } = await closeTill(session, 0);
  expect(sales).toMatchObject({ grossSales: 0, netSales: 0, discounts: { total: 0 } });
});

it("lists what was given away, and what became of the orders to be paid later", async () => {
  clock = new Date("2026-04-02T12:00:00Z");
  await sell({ lineDiscount: { type: "free", value: 0 } }, "CASH");
  await sell({}, "CASH", { discount: { type: "amount", value: 5 } });
  const refunded = await sell({}, "CASH");
  await call("POST", `/api/admin/orders/${refunded.id}/refund`, { reason: "Froid" });
  const { entries, totals } = (await cash("GET", "controls?days=1")).body;
  expect(totals).toEqual({
    Remboursement: { count: 1, amount: 22 },
    Remise: { count: 1, amount: 5 },
    Offert: { count: 1, amount: 22 },
  });
  // Not paid yet: nothing was given away.
  await call("POST", "/api/orders", {
    restaurantId: R,
    items: [{ productId: "steak", quantity: 1, lineDiscount: { type: "percent", value: 50 } }],
  });
  expect((await cash("GET", "controls?days=1")).body.totals).toEqual(totals);
  expect(entries.find((entry: Answer) => entry.kind === "Remboursement")).toMatchObject({
    reason: "Froid",
    operator: "ADMIN",
    orderNumber: refunded.displayOrderNumber,
  });
  // A dish on the house that the guests gave back after the payment was not given away either.
  const { id, items } = await sell({}, "CASH", {
    items: [
      { productId: "steak", quantity: 1 },
      { productId: "soup", quantity: 1, lineDiscount: { type: "free", value: 0 } },
    ],
  });
  const offered = async () => (await cash("GET", "controls?days=1")).body.totals.Offert.count;
  expect(await offered()).toBe(2);
  await call("PATCH", `/api/orders/${id}/adjust`, { remove: [items[1].id] });
  expect(await offered()).toBe(1);

  const deferred = { paymentDeferred: true, customerName: "Ana" };
  await sell({}, "CASH", deferred);
  await call("POST", "/api/orders", { restaurantId: R, items: [{ productId: "steak", quantity: 1 }], ...deferred });
  const summary = (await cash("GET", "deferred")).body;
  expect(summary.stats).toEqual({ settledThisMonth: { count: 1, amount: 22 }, recoveryRate: 50 });
  expect(summary.settled).toMatchObject([{ customerName: "Ana", total: 22, settledAt: clock.toISOString() }]);
});

it("exports every sale, and accounting entries that balance", async () => {
  const file = async (path: string) => {
    const response = await fetch(`${server.url}/api/admin/fiscal/${path}`, {
      headers: { authorization: `Bearer ${owner}` },
    });

    return {
      name: /filename="(.+)"/.exec(response.headers.get("content-disposition") ?? "")?.[1],
      text: await response.text(),
    };
  };

  const sales = await file("export?from=2026-03-02&to=2026-03-02&format=csv");
  // Six sales, and one of them given back.
  expect(sales.text.split("\n")).toHaveLength(1 + 7);
  const { name, text } = await file("fec?from=2026-03-02&to=2026-04-02");
  expect(name).toBe("FEC20260402.txt");
  const [header, ...rows] = text.split("\r\n").map((row) => row.split("\t"));
  expect(header).toHaveLength(18);
  const cents = (row: string[], column: number) => Math.round(Number(row[column]?.replace(",", ".")) * 100);
  const balance = new Map<string, number>();
  for (const row of rows) balance.set(row[2] ?? "", (balance.get(row[2] ?? "") ?? 0) + cents(row, 11) - cents(row, 12));
  expect([...balance.keys()]).toEqual(
    ["0302", "0310", "0311", "0318", "0319", "0320", "0324", "0402"].map((day) => `VE2026${day}`),
  );
  expect([...new Set(balance.values())]).toEqual([0]);
});

it("has every sale in a closing, whatever the clock of the machine does", async () => {
  clock = new Date("2026-05-04T09:00:00Z");
  const session = await openTill("till-5", 0);
  await sell({}, "CASH", {}, "till-5");
  minutesLater(-60);
  await sell({}, "CASH", {}, "till-5");
  minutesLater(20 * 1440);
  await sell({}, "CASH", {}, "till-5");
  minutesLater(-20 * 1440);
  expect((await cash("GET", "current-session?deviceId=till-5")).body.session.sessionId).toBe(session.sessionId);
  await sell({}, "CASH", {}, "till-5");
  expect(await closeTill(session, 88)).toMatchObject({ totalOrders: 4, totalCash: 88, cashDifference: 0 });

  // A day ahead for a while: what is sold afterwards is not dated into a day that was closed meanwhile.
  minutesLater(1440);
  const ahead = await openTill("till-5", 0);
  await closeTill(ahead, 0);
  minutesLater(-1440);
  const next = await openTill("till-5", 0);
  const { orderNumber } = await sell({}, "CASH", {}, "till-5");
  expect(orderNumber.slice(0, 8)).toBe(ahead.openedAt.slice(0, 10).replaceAll("-", ""));
  await closeTill(next, 22);
});

it("has what the office gives back in the closing of a till", async () => {
  clock = new Date("2026-05-12T10:00:00Z");
  const session = await openTill("till-5", 0);
  const [first, second] = [await sell({}, "CASH", {}, "till-5"), await sell({}, "CASH", {}, "till-5")];
  const refund = (id: string) => call("POST", `/api/admin/orders/${id}/refund`, { deviceId: "office" });
  await refund(first.id);
  expect(await closeTill(session, 22)).toMatchObject({ totalRevenue: 22, totalRefunds: 22, cashDifference: 0 });
  // With every till closed it waits for the next one, whose float was counted afterwards.
  minutesLater(10);
  await refund(second.id);
  minutesLater(10);
  expect(await closeTill(await openTill("till-5", 0), 0)).toMatchObject({ totalRevenue: -22, cashDifference: 0 });
});

it("has nothing of what a customer paid outside, whoever gives it back", async () => {
  clock = new Date("2026-05-13T10:00:00Z");
  const session = await openTill("till-6", 0);
  await sell({}, "CASH", {}, "till-6");

  for (const request of [{}, { deviceId: "till-6" }]) {
    const { order } = (
      await call("POST", "/api/outside/orders", {
        source: "CLICK_COLLECT",
        serviceMode: "TAKEAWAY",
        isPaid: true,
        items: [{ productId: "steak", quantity: 1 }],
        idempotencyKey: `web ${request.deviceId ?? ""}`,
      })
    ).body;

    expect((await call("POST", `/api/admin/orders/${order.id}/refund`, request)).body.refundAmount).toBe(22);
  }

  const { sales, ...report } = await closeTill(session, 22);
  expect(report).toMatchObject({ totalRevenue: 22, totalCard: 0, totalRefunds: 0, cashDifference: 0 });
  expect(sales).toMatchObject({ netSales: 22, vat: [{ rate: 10, ht: 20, tva: 2 }] });
});

it("adds up to the cent whatever part of the orders was given back", () => {
  const line = (grossUnitPrice: number, taxRate: number, groupAmount: number) => ({
    grossUnitPrice,
    unitPrice: grossUnitPrice,
    quantity: 1,
    taxRate,
    formulaAmount: 0,
    groupAmount,
    subtotal: round2(grossUnitPrice - groupAmount),
  });
  const order = {
    items: [line(16.5, 10, 1.65), line(9, 20, 0.9), line(3.33, 5.5, 0)],
    discountAmount: 2.63,
    promoDiscountAmount: 0,
    loyaltyDiscountAmount: 1.05,
    deliveryFee: 3.5,
    total: 26.1,
  } as unknown as OrderRecord;

  for (let kept = 0; kept <= 2610; kept += 7) {
    const { grossSales, discounts, netSales, deliveryFees, totalHT, totalTVA } = salesFigures([
      { order, paid: kept / 100 },
    ]);

    expect([round2(grossSales - discounts.total), round2(totalHT + totalTVA), round2(netSales + deliveryFees)]).toEqual(
      [netSales, kept / 100, kept / 100],
    );
  }

  // A credit note for one dish may be worth more than the dish: the rest was for no delivery.
  const unlucky = {
    ...order,
    items: order.items.map((item, index) => ({ ...item, id: String(index) })),
    total: 22.6,
    deliveryFee: 0,
  };

  expect(salesFigures([{ order: unlucky, paid: -20, itemIds: ["2"] }])).toMatchObject({
    deliveryFees: 0,
    netSales: -20,
  });
});

it("counts at its price on the menu what is left of an order with a discount", () => {
  const prices = [8.9, 9, 3.5];
  const items = prices.map((price, index) => ({
    id: String(index),
    grossUnitPrice: price,
    unitPrice: price,
    quantity: 1,
    taxRate: 10,
    formulaAmount: 0,
    groupAmount: 0,
    subtotal: price,
  }));
  const order = {
    items,
    discountAmount: 3.21,
    promoDiscountAmount: 0,
    loyaltyDiscountAmount: 0,
    deliveryFee: 0,
    total: 18.19,
  } as unknown as OrderRecord;
  const dishes = { lines: prices.map((totalPrice, id) => ({ id: String(id), totalPrice })), paidForLines: order.total };

  for (const [first, second, last] of [
    ["0", "1", "2"],
    ["1", "2", "0"],
    ["2", "0", "1"],
  ] as const) {
    const refunds = [
      { order, paid: -moneyOfLines(dishes, [first]), itemIds: [first] },
      {
        order,
        paid: -moneyOfLines({ ...dishes, refundedIds: [first] }, [second]),
        itemIds: [second],
        refundedItemIds: [first],
      },
    ];

    expect(salesFigures([{ order, paid: order.total }, ...refunds]).grossSales).toBe(prices[Number(last)]);
    expect(salesFigures(refunds).grossSales).toBe(-round2(prices[Number(first)]! + prices[Number(second)]!));
  }
});

it("has the money of a broken tablet in the Z of its day, counted once and from another till", async () => {
  clock = new Date("2026-05-19T17:00:00Z");
  const { store, sessions } = server.context;
  const devices = store.kind<{ id: string; identifier: string; name: string; lastHeartbeat: string }>("device", {
    ref: (device) => device.identifier,
  });

  devices.put(R, { id: "t", identifier: "tablet", name: "Terrasse", lastHeartbeat: clock.toISOString() });
  devices.put(R, { id: "c", identifier: "bar", name: "Comptoir", lastHeartbeat: clock.toISOString() });
  const [manager] = sessions.accounts.list(R).filter(({ role }) => role === "ADMIN");
  const atBar = sessions.open(R, manager as NonNullable<typeof manager>, "bar");
  const [tablet, bar] = [await openTill("tablet"), await openTill("bar", 0)];
  await sell({}, "CASH", {}, "tablet");

  clock = new Date("2026-05-20T21:00:00Z");
  const day = { level: "DAILY", from: "2026-05-18T22:00:00.000Z", to: "2026-05-19T21:59:59.999Z" };
  expect((await cash("POST", "z-closures", day)).body.code).toBe("TILL_OPEN");
  const openTills = () => call("GET", "/api/admin/cash/open-tills", undefined, atBar);
  expect((await openTills()).body.tills).toMatchObject([
    { sessionId: tablet.sessionId, name: "Terrasse", openedBy: "ADMIN", heardAt: "2026-05-19T17:00:00.000Z" },
    { name: "Comptoir" },
  ]);
  const close = (closingFloat: number, token = atBar) =>
    call("POST", "/api/admin/cash/close", { closingFloat, ...tablet }, token);

  expect((await close(144, cashier)).status).toBe(403);
  // Its drawer has the cash of a sale, too, that it could not send any more. Two people count at the same time.
  const [first, second] = await Promise.all([close(144), close(140)]);
  expect(first.body.zReport).toEqual(second.body.zReport);
  expect(first.body.zReport).toMatchObject({ periodKey: "2026-05-19", totalOrders: 1, expectedCash: 122 });
  expect((await openTills()).body.tills).toMatchObject([{ name: "Comptoir" }]);

  // It comes back, says what happened, and sends the sale. Nobody opens its drawer again.
  expect((await cash("GET", "current-session?deviceId=tablet")).body).toEqual({
    session: null,
    closedElsewhere: { openedAt: tablet.openedAt, closedAt: clock.toISOString(), by: "ADMIN", from: "Comptoir" },
  });
  minutesLater(5);
  await sell({}, "CASH", { offlineCreatedAt: tablet.openedAt }, "tablet");
  await cash("POST", "movements", {
    type: "OUT",
    amount: 5,
    reason: "Autre",
    deviceId: "tablet",
    sessionOpenedAt: tablet.openedAt,
  });
  expect(await closeTill(bar, 0)).toMatchObject({ totalRevenue: 22, totalMovementsOut: 5, expectedCash: 0 });
  expect(await closeTill(await openTill("tablet", 0), 0)).toMatchObject({ totalRevenue: 0, totalMovementsOut: 0 });
  expect((await cash("GET", "current-session?deviceId=tablet")).body.closedElsewhere).toBeUndefined();
  expect((await cash("POST", "z-closures", day)).body.report).toMatchObject({
    totalRevenue: 44,
    sourceClosureIds: expect.arrayContaining([first.body.zReport.closureId]),
  });
});
