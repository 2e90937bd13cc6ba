import { afterAll, beforeAll, expect, it } from "vitest";
import { businessDateOf, instantOf, shiftDateKey } from "@/core/time";
import { Till } from "../cash/till";
import type { Account } from "../kernel/sessions";
import { type Kinds, kinds as sharedKinds, type OrderRecord, type PaymentMethod } from "../model";
import { createOrder } from "../orders/create";
import { adjustOrder, collectAdjustment } from "../orders/edit";
import { confirmPayment, startPayment } from "../orders/money/payments";
import { creditOrder, refundOrder } from "../orders/money/refund";
import { itemsEdit, newOrder } from "../orders/requests";
import { Desk } from "../orders/rights/desk";
import { saveBusinessSettings } from "../settings/business";
import { categoryRecord, productRecord } from "../testing/menuRecords";
import { startTestServer, type TestServer } from "../testing/testServer";

/* A year of evenings, in which every book must say the same of every month, to the cent, and never change its mind. */

const R = "bistro";
const ZONE = "Europe/Paris";
const DAY_START = 300;
const FIRST_DAY = "2026-01-01";
const TILL = "till";
const DISHES = { soup: [7.15, 10], wine: [4.45, 20], juice: [3.35, 5.5], steak: [22.9, 10] } as const;

let server: TestServer;
let owner: Account;
let kinds: Kinds;
let clock = instantOf(FIRST_DAY, 600, ZONE);

type Answer = Record<string, any>; // oxlint-disable-line typescript/no-explicit-any -- the expectations check it

async function read(method: string, path: string, body?: object): Promise<Answer> {
  const response = await fetch(server.url + path, {
    method,
    headers: {
      authorization: `Bearer ${server.context.sessions.open(R, owner)}`,
      ...(body ? { "content-type": "application/json" } : {}),
    },
    ...(body ? { body: JSON.stringify(body) } : {}),
  });

  if (!response.ok) throw new Error(`${path}: ${await response.text()}`);

  return response.headers.get("content-type")?.includes("json")
    ? ((await response.json()) as Answer)
    : { text: await response.text() };
}

const cents = (amount: number): number => Math.round(amount * 100);
const decimal = (text: string | undefined): number => Number(text?.replace(",", "."));
const monthOf = (moment: Date): string => businessDateOf(moment, ZONE, DAY_START).slice(0, 7);

/** What this test knows of the money itself. */
const sold = new Map<string, number>();
const closed = new Map<string, number>();
const count = (book: Map<string, number>, month: string, amount: number) =>
  void book.set(month, (book.get(month) ?? 0) + cents(amount));

/** Work at the till, or in the office, at a moment. */
function at<T>(moment: Date, work: (desk: Desk) => T, deviceId = TILL): T {
  clock = moment;
  const { store } = server.context;

  return work(
    new Desk({
      store,
      kinds,
      restaurantId: R,
      now: server.context.now(),
      actor: { id: owner.id, name: "Ana", role: "ADMIN", can: () => true },
      deviceId,
      emit: () => undefined,
    }),
  );
}

interface Evening {
  day: string;
  month: string;
  session: { openedAt: string };
  drawer: number;
}

/**
 * The money of an evening is in its Z, whatever the hour; elsewhere it is in the month of the day on which it was made.
 */
function book({ month }: Evening, moment: Date, amount: number): void {
  count(sold, monthOf(moment), amount);
  count(closed, month, amount);
}

const ring = (desk: Desk, dishes: ReadonlyArray<keyof typeof DISHES>, more: object = {}): OrderRecord =>
  createOrder(
    desk,
    newOrder.parse({ restaurantId: R, items: dishes.map((productId) => ({ productId, quantity: 1 })), ...more }),
  );

function pay(
  evening: Evening,
  moment: Date,
  id: string,
  paymentMethod: PaymentMethod,
  details: object = {},
  madeAt = moment,
): OrderRecord {
  return at(moment, (desk) => {
    startPayment(desk, { orderId: id });
    const { order } = confirmPayment(desk, { orderId: id, paymentMethod, deviceId: TILL, ...details });
    book(evening, madeAt, order.total);
    if (paymentMethod === "CASH") evening.drawer += cents(order.total + order.tip);
    return order;
  });
}

beforeAll(async () => {
  server = await startTestServer({ now: () => clock, demo: "none" });
  const { store, sessions } = server.context;
  owner = sessions.accounts.create(R, {
    email: "ana@bistro.test",
    name: "Ana",
    role: "ADMIN",
    active: true,
    passwordDigest: "",
    createdAt: clock.toISOString(),
  });
  saveBusinessSettings(store, R, { dayStartMinutes: DAY_START, timeZone: ZONE });
  kinds = sharedKinds(store);
  kinds.categories.put(R, categoryRecord("all"));
  for (const [id, [price, vatRate]] of Object.entries(DISHES))
    kinds.products.put(R, productRecord(id, price, { categoryId: "all", vatRate }));
});
afterAll(() => server.dispose());

/**
 * What each book says of a month: the file of the sales, the accounting entries, the official closing, the statistics.
 */
async function books(month: string) {
  const [year, number] = month.split("-").map(Number) as [number, number];
  const from = `${month}-01`;
  const to = shiftDateKey(number === 12 ? `${year + 1}-01-01` : `${year}-${String(number + 1).padStart(2, "0")}-01`, 1);
  const days = `from=${from}&to=${to}`;
  const file = (await read("GET", `/api/admin/fiscal/export?format=csv&${days}`)).text as string;
  const entries = (await read("GET", `/api/admin/fiscal/fec?${days}`)).text as string;
  const { closing } = await read("POST", "/api/admin/fiscal/monthly-closing", { year, month: number });
  const byDay = (await read("GET", `/api/admin/stats?${days}`)).revenueByDay as Array<{ revenue: number }>;
  const methods = Object.values(
    (await read("GET", `/api/admin/stats/payment-methods?${days}`)).data as Record<string, { total: number }>,
  );
  const products = (await read("GET", `/api/admin/stats/top-products?limit=1000&${days}`)).data as Array<{
    quantity: number;
    revenue: number;
  }>;
  const zone = (day: string, minutes: number, ms = 0) =>
    new Date(instantOf(day, minutes, ZONE).getTime() + ms).toISOString();
  const { report } = await read("POST", "/api/admin/cash/z-closures", {
    level: "MONTHLY",
    from: zone(from, 0),
    to: zone(to, 1439, 59_999),
  });
  const total = (list: readonly number[]) => list.reduce((sum, amount) => sum + cents(amount), 0);
  const [header = [], ...rows] = file
    .replace("\uFEFF", "")
    .trim()
    .split(/\r?\n/)
    .map((line) => line.split(";"));
  const column = (name: string) => total(rows.map((row) => decimal(row[header.indexOf(name)])));
  const postings = entries
    .split("\r\n")
    .slice(1)
    .map((line) => line.split("\t"));
  const account = (prefix: string) =>
    total(postings.filter((row) => row[4]?.startsWith(prefix)).map((row) => decimal(row[12]) - decimal(row[11])));

  return {
    texts: [file, entries],
    products: total(products.map(({ revenue }) => revenue)),
    turnover: [
      column("Total TTC"),
      account("707") + account("4457"),
      cents(closing.totalTTC),
      total(byDay.map(({ revenue }) => revenue)),
      total(methods.map((method) => method.total)),
    ],
    vat: [column("TVA"), account("4457"), cents(closing.totalTVA)],
    net: [column("Total HT"), account("707"), cents(closing.totalHT)],
    z: { turnover: cents(report.totalRevenue), vat: cents(report.sales.totalTVA) },
  };
}

const owed: Array<{ id: string; due: string }> = [];
const paid: OrderRecord[] = [];
let waiting: { madeAt: Date; session: string } | undefined;

function playEvening(day: string, index: number): void {
  const hour = (hours: number) => instantOf(day, hours * 60, ZONE);
  // Clocks change in the last nights of March and October, while the last guests pay.
  const evening: Evening = {
    day,
    month: day.slice(0, 7),
    session: at(hour(18), (desk) => new Till(desk).open(TILL, 100)),
    drawer: 10_000,
  };

  // A sale of last night that found no network until now: its cash is in the float.
  if (waiting) {
    const { madeAt, session } = waiting;
    waiting = undefined;
    const order = at(hour(18.2), (desk) => ring(desk, ["steak"], { offlineCreatedAt: madeAt.toISOString() }));
    pay(evening, hour(18.2), order.id, "CASH", { sessionOpenedAt: session }, madeAt);
    evening.drawer -= cents(order.total);
  }

  paid.push(pay(evening, hour(19), at(hour(19), (desk) => ring(desk, ["soup", "wine"], { tip: 1 })).id, "CASH"));
  paid.push(
    pay(
      evening,
      hour(20),
      at(hour(20), (desk) =>
        ring(desk, ["steak", "juice", "wine"], { discount: { type: "percent", value: index % 9 } }),
      ).id,
      "CARD",
    ),
  );
  pay(evening, hour(26.5), at(hour(26.5), (desk) => ring(desk, ["juice", "juice"])).id, "MEAL_VOUCHER");

  if (index % 6 === 0) {
    // Sold and sent in one evening, by a tablet whose clock is three hours behind.
    const madeAt = hour(17.5);
    pay(
      evening,
      hour(21),
      at(hour(21), (desk) => ring(desk, ["wine"], { offlineCreatedAt: madeAt.toISOString() })).id,
      "CASH",
      { sessionOpenedAt: evening.session.openedAt },
      madeAt,
    );
  }

  if (index % 10 === 0)
    owed.push({
      id: at(hour(21.2), (desk) => ring(desk, ["steak", "wine"], { paymentDeferred: true, customerName: "Ana" })).id,
      due: shiftDateKey(day, -13),
    });
  for (const { id } of owed.filter(({ due }) => due === day)) pay(evening, hour(21.5), id, "CARD");

  const earlier = paid.at(-45);

  if (earlier && index % 7 === 0) {
    // From the office, where there is no drawer: the money is taken out of the till's.
    const device = index % 2 ? "office" : TILL;
    const line = index % 3 ? { itemIds: [earlier.items[0]?.id ?? ""] } : {};
    const { refundAmount } = at(hour(22), (desk) => refundOrder(desk, earlier.id, line), device);
    book(evening, hour(22), -refundAmount);
    if (earlier.paymentMethod === "CASH") evening.drawer -= cents(refundAmount);
  }

  const other = paid.at(-40);

  if (other && index % 11 === 0) {
    // Another dish than the one that was paid three weeks ago, at another rate.
    const [line] = other.items;
    const change = { remove: [line?.id ?? ""], add: [{ productId: index % 2 ? "wine" : "steak", quantity: 1 }] };
    const { delta, order } = at(hour(22.2), (desk) => adjustOrder(desk, other.id, itemsEdit.parse(change)));
    if (delta > 0)
      at(hour(22.3), (desk) => collectAdjustment(desk, order.id, { method: "CARD", amount: delta, deviceId: TILL }));
    book(evening, hour(22.2), delta);
  }

  const unhappy = paid.at(-30);

  if (unhappy && index % 13 === 0) {
    at(hour(22.5), (desk) => creditOrder(desk, unhappy.id, { amount: 1.23, reason: "Attente", itemIds: [] }), "office");
    book(evening, hour(22.5), -1.23);
  }

  if (index % 15 === 14 || shiftDateKey(day, -1).endsWith("-01"))
    waiting = { madeAt: hour(23), session: evening.session.openedAt };

  const closing = hour(27);
  const x = at(closing, (desk) => new Till(desk).figures(new Till(desk).session(undefined, evening.session.openedAt)));
  const z = at(closing, (desk) =>
    new Till(desk).close(new Till(desk).session(undefined, evening.session.openedAt), evening.drawer / 100),
  );

  expect([day, z.cashDifference, z.totalRevenue, z.sales]).toEqual([day, 0, x.totalRevenue, x.sales]);
}

it("says the same of each month in every book, whenever it was sold, paid, given back or changed", async () => {
  const known = new Map<string, Awaited<ReturnType<typeof books>>>();

  for (let index = 0; index < 366; index += 1) {
    const day = shiftDateKey(FIRST_DAY, -index);
    server.context.store.transaction(() => playEvening(day, index));

    // The accountant asks for last month once everything of it has arrived.
    if (day.endsWith("-03") && index > 5) {
      clock = instantOf(day, 30 * 60, ZONE);
      const month = shiftDateKey(day, 5).slice(0, 7);
      known.set(month, await books(month));
    }
  }

  expect([...known.keys()]).toHaveLength(11);

  for (const [month, { turnover, products, vat, net, z }] of known) {
    const all = sold.get(month);
    expect([month, ...turnover]).toEqual([month, all, all, all, all, all]);
    expect([month, ...vat, ...net]).toEqual([month, vat[0], vat[0], vat[0], net[0], net[0], net[0]]);
    expect([month, (vat[0] ?? 0) + (net[0] ?? 0)]).toEqual([month, all]);
    // Each of the four dishes is rounded by itself.
    expect(Math.abs(products - (all ?? 0))).toBeLessThanOrEqual(4);
    // An offline sale is in the Z of the month in which it arrived: a steak at 22.90, of which 2.08 VAT.
    const steaks = ((closed.get(month) ?? 0) - (all ?? 0)) / 2290;
    expect([month, z.turnover, z.vat]).toEqual([month, closed.get(month), (vat[0] ?? 0) + steaks * 208]);
    // A year later, each file reads as it did.
    expect((await books(month)).texts).toEqual(known.get(month)?.texts);
  }

  // Nor does any closed month change with the opening hours, which move the nights to other days.
  for (const dayStartMinutes of [0, 480]) {
    saveBusinessSettings(server.context.store, R, { dayStartMinutes });
    for (const [month, before] of known) expect([month, await books(month)]).toEqual([month, before]);
  }

  saveBusinessSettings(server.context.store, R, { dayStartMinutes: DAY_START });
  expect(await read("GET", "/api/admin/fiscal/chain-status")).toMatchObject({ valid: true });
}, 120_000);
