import { afterAll, beforeAll, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import type { UserRole } from "@/core/permissions/catalogue";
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
  const account = sessions.accounts.create(R, { email: `${role}@bistro.test`, name: role, role, active: true, passwordDigest: "", createdAt: clock.toISOString() });
  return sessions.open(R, account);
}

type Answer = Record<string, any>; // oxlint-disable-line typescript/no-explicit-any -- answers are checked by the expectations

async function call(method: string, path: string, body?: unknown, token = owner): Promise<{ status: number; body: Answer }> {
  const response = await fetch(`${server.url}${path}`, {
    method,
    headers: { authorization: `Bearer ${token}`, ...(body === undefined ? {} : { "content-type": "application/json" }) },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
  });
  return { status: response.status, body: (await response.json()) as Answer };
}
const cash = (method: string, path: string, body?: unknown) => call(method, `/api/admin/cash/${path}`, body);

async function sell(item: object, method: string, more: object = {}, deviceId = "till-1") {
  const { order } = (await call("POST", "/api/orders", { restaurantId: R, items: [{ productId: "steak", quantity: 1, ...item }], ...more })).body;
  await call("POST", "/api/payments/counter", { orderId: order.id });
  const paid = await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: method, deviceId });
  expect(paid.status).toBe(200);
  return paid.body.order;
}

const openTill = async (deviceId: string, openingFloat = 100) => (await cash("POST", "open", { openingFloat, deviceId })).body as { sessionId: string; openedAt: string };
const closeTill = async (session: { sessionId: string; openedAt: string }, closingFloat: number) => (await cash("POST", "close", { closingFloat, ...session })).body.zReport;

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
  expect((await cash("GET", "current-session?deviceId=till-1")).body.session).toEqual({ ...session, openingFloat: 100 });
  expect((await cash("GET", "current-session?deviceId=till-2")).body.session).toBeNull();

  minutesLater(5);
  await sell({ lineDiscount: { type: "percent", value: 50 } }, "CASH", { tip: 2 }); // 11 + 2
  const refunded = await sell({ quantity: 2 }, "CARD"); // 44
  await sell({}, "CASH", {}, "till-2"); // another drawer
  minutesLater(5);
  await call("POST", `/api/admin/orders/${refunded.id}/refund`, { itemIds: [refunded.items[0].id], deviceId: "till-1" });
  const movement = { id: "0b8e6f0e-8a5c-4a55-9d3c-0e6f5a1b2c3d", type: "OUT", amount: 20, reason: "Fournitures", deviceId: "till-1" };
  const first = await cash("POST", "movements", movement);
  expect(await cash("POST", "movements", movement)).toEqual(first);

  const { xReport } = (await cash("GET", `x-report?openedAt=${session.openedAt}`)).body;
  expect(xReport).toMatchObject({ openedAt: session.openedAt, totalRevenue: 11, totalOrders: 2, totalCash: 13, totalCard: 0, totalTips: 2, totalRefunds: 44, totalMovementsOut: 20, expectedCash: 93 });
  expect(xReport.sales).toMatchObject({ grossSales: 22, netSales: 11, totalHT: 10, totalTVA: 1, discounts: { line: 11, total: 11 }, vat: [{ rate: 10, ht: 10, tva: 1 }] });
  expect((await cash("GET", `movements?openedAt=${session.openedAt}`)).body.movements).toHaveLength(1);

  expect((await call("POST", "/api/admin/cash/close", { closingFloat: 90, ...session }, cashier)).status).toBe(403);
  minutesLater(1);
  const zReport = await closeTill(session, 90);
  expect(zReport).toMatchObject({ zLevel: "SESSION", zNumber: 1, closingFloat: 90, cashDifference: -3, totalRevenue: 11, grandTotal: { totalRevenue: 11, totalRefunds: 44 } });

  // Closed again after a lost answer, and sold on afterwards: the closing stays what it was.
  minutesLater(1);
  await sell({}, "CASH");
  expect(await closeTill(session, 1000)).toEqual(zReport);
  expect((await cash("GET", "closures?level=SESSION")).body.data).toEqual([zReport]);
  expect((await call("GET", "/api/admin/fiscal/grand-total")).body.grandTotal.totalRevenue).toBe(11);

  // What was sold between two sessions is in the next one's turnover; its cash was in the counted float.
  minutesLater(1);
  const late = { type: "IN", reason: "Autre", deviceId: "till-1", createdAt: session.openedAt, sessionOpenedAt: session.openedAt };
  await cash("POST", "movements", { ...late, amount: 3 });
  const next = await openTill("till-1", 112);
  await cash("POST", "movements", { ...late, amount: 4 });
  await cash("POST", "movements", { ...late, amount: 5, sessionOpenedAt: next.openedAt });
  // Made offline and refused at first: so does a sale that arrives a session late.
  await sell({}, "CASH", { offlineCreatedAt: session.openedAt });
  minutesLater(1);
  const second = await closeTill(next, 117);
  expect(second).toMatchObject({ zNumber: 2, totalRevenue: 44, totalMovementsIn: 12, expectedCash: 117, cashDifference: 0, previousClosureHash: zReport.fiscalHash });
});

it("counts a deposit as cash when it is taken and as turnover when the order is paid", async () => {
  minutesLater(60);
  const session = await openTill("till-3", 0);
  const { order } = (await call("POST", "/api/orders", { restaurantId: R, items: [{ productId: "steak", quantity: 1 }] })).body;
  await cash("POST", "deposits", { orderId: order.id, amount: 10, deviceId: "till-3" });
  expect((await cash("GET", `x-report?openedAt=${session.openedAt}`)).body.xReport).toMatchObject({ totalRevenue: 0, totalMovementsIn: 10, expectedCash: 10 });
  minutesLater(1);
  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CARD", deviceId: "till-3" });
  const { xReport } = (await cash("GET", `x-report?openedAt=${session.openedAt}`)).body;
  expect(xReport).toMatchObject({ totalRevenue: 22, totalOrders: 1, totalCash: 10, totalCard: 12, totalMovementsIn: 10, totalMovementsOut: 10, expectedCash: 10 });
  expect(xReport.movements.map((movement: Answer) => movement.reason)).toEqual([`Acompte imputé commande ${order.orderNumber}`, `Acompte commande ${order.orderNumber}`]);
  await closeTill(session, 10);
});

it("freezes a period once, and says when tills were closed after that", async () => {
  clock = new Date("2026-03-10T09:00:00Z");
  const day = { from: "2026-03-09T23:00:00.000Z", to: "2026-03-10T22:59:59.999Z" };
  const report = async () => (await cash("GET", `report?type=Z&zLevel=DAILY&from=${day.from}&to=${day.to}`)).body.report;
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
  expect(live).toMatchObject({ totalRevenue: 44, totalOrders: 2, expectedCash: 244, cashDifference: 0, sourceClosureIds: sessions.map((z) => z.closureId) });
  expect(live.closureId).toBeUndefined();

  const { report: frozen, existing } = (await cash("POST", "z-closures", { level: "DAILY", ...day })).body;
  expect([existing, frozen.zNumber, frozen.periodKey, frozen.from]).toEqual([false, 1, "2026-03-10", day.from]);
  expect(await report()).toEqual(frozen);

  await tillDay("till-1");
  expect((await cash("POST", "z-closures", { level: "DAILY", ...day })).body).toEqual({ existing: true, report: { ...frozen, liveTotals: { totalRevenue: 66, totalOrders: 3 } } });
  expect((await cash("POST", "z-closures", { level: "DAILY", from: "2026-03-01T00:00:00Z", to: "2026-03-08T00:00:00Z" })).status).toBe(400);
  expect((await cash("POST", `closures/${frozen.closureId}/reprint`)).body.report).toEqual(frozen);

  // One of its days would stand for the whole month, which is closed only once.
  const month = { level: "MONTHLY", from: "2026-02-28T23:00:00.000Z", to: "2026-03-31T21:59:59.999Z" };
  expect((await cash("POST", "z-closures", { ...month, ...day })).body).toMatchObject({ code: "PERIOD_INCOMPLETE" });
  expect((await cash("POST", "z-closures", { ...month, from: "2026-02-14T23:00:00.000Z" })).status).toBe(400);
  expect((await cash("POST", "z-closures", month)).body).toMatchObject({ existing: false, report: { periodKey: "2026-03", zNumber: 1 } });
});

it("lists what was given away, and what became of the orders to be paid later", async () => {
  clock = new Date("2026-04-02T12:00:00Z");
  await sell({ lineDiscount: { type: "free", value: 0 } }, "CASH");
  await sell({}, "CASH", { discount: { type: "amount", value: 5 } });
  const refunded = await sell({}, "CASH");
  await call("POST", `/api/admin/orders/${refunded.id}/refund`, { reason: "Froid" });
  const { entries, totals } = (await cash("GET", "controls?days=1")).body;
  expect(totals).toEqual({ Remboursement: { count: 1, amount: 22 }, Remise: { count: 1, amount: 5 }, Offert: { count: 1, amount: 22 } });
  expect(entries.find((entry: Answer) => entry.kind === "Remboursement")).toMatchObject({ reason: "Froid", operator: "ADMIN", orderNumber: refunded.displayOrderNumber });

  const deferred = { paymentDeferred: true, customerName: "Ana" };
  await sell({}, "CASH", deferred);
  await call("POST", "/api/orders", { restaurantId: R, items: [{ productId: "steak", quantity: 1 }], ...deferred });
  const summary = (await cash("GET", "deferred")).body;
  expect(summary.stats).toEqual({ settledThisMonth: { count: 1, amount: 22 }, recoveryRate: 50 });
  expect(summary.settled).toMatchObject([{ customerName: "Ana", total: 22, settledAt: clock.toISOString() }]);
});

it("exports every sale, and accounting entries that balance", async () => {
  const file = async (path: string) => {
    const response = await fetch(`${server.url}/api/admin/fiscal/${path}`, { headers: { authorization: `Bearer ${owner}` } });
    return { name: /filename="(.+)"/.exec(response.headers.get("content-disposition") ?? "")?.[1], text: await response.text() };
  };
  const sales = await file("export?from=2026-03-02&to=2026-03-02&format=csv");
  expect(sales.text.split("\n")).toHaveLength(1 + 6);
  const { name, text } = await file("fec?from=2026-03-02&to=2026-04-02");
  expect(name).toBe("FEC20260402.txt");
  const [header, ...rows] = text.split("\r\n").map((row) => row.split("\t"));
  expect(header).toHaveLength(18);
  const cents = (row: string[], column: number) => Math.round(Number(row[column]?.replace(",", ".")) * 100);
  const balance = new Map<string, number>();
  for (const row of rows) balance.set(row[2] ?? "", (balance.get(row[2] ?? "") ?? 0) + cents(row, 11) - cents(row, 12));
  expect([...balance]).toEqual([
    ["VE20260302", 0],
    ["VE20260310", 0],
    ["VE20260402", 0],
  ]);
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

it("adds up to the cent whatever part of the orders was given back", () => {
  const line = (grossUnitPrice: number, taxRate: number, groupAmount: number) => ({ grossUnitPrice, unitPrice: grossUnitPrice, quantity: 1, taxRate, formulaAmount: 0, groupAmount, subtotal: round2(grossUnitPrice - groupAmount) });
  const order = { items: [line(16.5, 10, 1.65), line(9, 20, 0.9), line(3.33, 5.5, 0)], discountAmount: 2.63, promoDiscountAmount: 0, loyaltyDiscountAmount: 1.05, deliveryFee: 3.5, total: 26.1 } as unknown as OrderRecord;
  for (let kept = 0; kept <= 2610; kept += 7) {
    const { grossSales, discounts, netSales, deliveryFees, totalHT, totalTVA } = salesFigures([{ order, share: kept / 2610 }]);
    expect([round2(grossSales - discounts.total), round2(totalHT + totalTVA), round2(netSales + deliveryFees)]).toEqual([netSales, kept / 100, kept / 100]);
  }
});
