/*
 * Starts a test server for one demo setup per test and checks, over HTTP and straight in the
 * store, that the invented data holds together. A test sets the shared server itself, and the
 * afterEach hook disposes of it, so no data passes from one test to the next. The HTTP side goes
 * through signIn or demoClient, while the figures come from kinds and cashKinds on
 * server.context.store. Two tests fix the clock, because their results depend on the local day or
 * hour.
 */
import { afterEach, expect, it } from "vitest";
import { cashKinds } from "../cash/records";
import { kinds } from "../model";
import { demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";
import { LARGE, makeLargeRestaurant } from "./large";
import { COMPTOIR, demoPassword, demoSignIn, KIOSQUE } from "./signIn";

/**
 * Set by the test that is running. The hook below reads it afterwards, so a test has to assign it
 * before anything else can fail.
 */
let server: TestServer;
afterEach(() => server.dispose());

/**
 * Posts the shared demo password with the given email and hands back the parsed body. The HTTP
 * status is not looked at: a refused sign-in shows up only when the caller reads user from the
 * body.
 */
const signIn = async (email: string | undefined) =>
  (
    await fetch(`${server.url}/api/auth/login`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ email, password: demoPassword() }),
    })
  ).json() as Promise<{ user: { restaurantId: string } }>;

it("opens with weeks of trade whose figures agree, and leaves an old data folder alone", async () => {
  server = await startTestServer({ demo: "full" });
  for (const { id, members } of [COMPTOIR, KIOSQUE])
    expect((await signIn(members[0]?.email)).user.restaurantId).toBe(id);

  const shared = kinds(server.context.store);
  // Only finalized orders count as paid here, since the payments and fiscal numbers below are
  // compared with this list alone.
  const paid = shared.orders.list(COMPTOIR.id).filter((order) => order.isFinalized);
  // Sums first and rounds once, to whole cents, so that floating point drift cannot make equal
  // sums differ: 0.1 + 0.2 gives 30.000000000000004 and then 30.
  const cents = (amounts: readonly number[]) => Math.round(amounts.reduce((sum, amount) => sum + amount, 0) * 100);
  expect(paid.length).toBeGreaterThan(200);
  // Money received has to equal totals plus tips less refunds. For an order of 20 with a tip of 2
  // and 5 refunded, the payments must add up to 17.
  expect(cents(shared.payments.list(COMPTOIR.id).map(({ amount }) => amount))).toBe(
    cents(paid.map((order) => order.total + order.tip - (order.refundedAmount ?? 0))),
  );
  // Sorted, the fiscal numbers must read 1, 2, 3 and so on up to the number of paid orders. A gap,
  // a duplicate or a missing number, which counts as 0, breaks the match.
  expect(paid.map((order) => order.fiscalNumber ?? 0).sort((a, b) => a - b)).toEqual(paid.map((_, index) => index + 1));

  const closings = cashKinds(server.context.store).closures.list(COMPTOIR.id);
  expect(closings.length).toBeGreaterThan(10);
  expect(closings.every(({ report }) => Math.abs(report.cashDifference) <= 2)).toBe(true);

  const count = shared.orders.count(COMPTOIR.id);
  // The count is read again through server.context after the restart: demo data made a second time
  // would raise it.
  await server.restart();
  expect(kinds(server.context.store).orders.count(COMPTOIR.id)).toBe(count);
});

it("leaves the days that it has closed as they were counted, when it is made just after midnight", async () => {
  // Ten past midnight on 4 March at +01:00 is still 23:10 UTC on 3 March, so a day taken from UTC
  // would land on the wrong date.
  server = await startTestServer({ demo: "full", now: () => new Date("2026-03-04T00:10:00+01:00") });
  const { revenueByDay } = (await demoClient(server)("GET", "/api/admin/stats?from=2026-03-03&to=2026-03-04")).body;
  const lastClosing = cashKinds(server.context.store)
    .closures.list(COMPTOIR.id, { state: "SESSION" })
    .find(({ at }) => at.startsWith("2026-03-03"));

  // An array given to toMatchObject must also match in length: exactly two days come back, the
  // closed one with the figures of its closing and the new one with 4 orders.
  expect(revenueByDay).toMatchObject([
    { revenue: lastClosing?.report.totalRevenue, orders: lastClosing?.report.totalOrders },
    { orders: 4 },
  ]);
}, 60_000);

it("shows how to sign in until the owner has another password", async () => {
  server = await startTestServer();
  expect(demoSignIn(server.context)).toContain(demoPassword());
  // Changes the stored digest directly, which is enough for demoSignIn to stop showing the
  // password.
  server.context.sessions.accounts.patch(COMPTOIR.id, "claire", { passwordDigest: "another" });
  expect(demoSignIn(server.context)).toBeNull();
});

it("serves the demo menu as tills read it", async () => {
  server = await startTestServer({ now: () => new Date("2026-03-03T17:30:00Z") });
  const owner = demoClient(server);
  const { products, categories } = (await owner("GET", `/api/menu/${COMPTOIR.id}`)).body;
  // The category ids that the menu itself delivers. A product that points outside this set would
  // have no category to stand under on a till.
  const known = new Set(categories.map(({ id }: { id: string }) => id));
  expect(products.every(({ categoryId }: { categoryId: string }) => known.has(categoryId))).toBe(true);
  // Half past six in Lyon.
  expect(products.find(({ id }: { id: string }) => id === "blonde")).toMatchObject({
    price: 4,
    effectivePrice: 3,
    isHappyHour: true,
  });
  // The combo must carry the product's own name beside its id, so a till needs no second lookup.
  const { combos } = (await owner("GET", "/api/admin/combos")).body;
  expect(combos[1].steps[0].products[0]).toMatchObject({
    productId: "burger-comptoir",
    product: { name: "Burger du Comptoir" },
  });
});

it("makes the restaurant that the till is measured with", async () => {
  // Without demo data the large restaurant is built on its own, and its counts must equal LARGE,
  // the default size.
  server = await startTestServer({ demo: "none" });
  const { restaurantId } = makeLargeRestaurant(server.context);
  const { products, categories, formulas, orders } = kinds(server.context.store);
  expect([products, categories, formulas, orders].map((kind) => kind.count(restaurantId))).toEqual([
    LARGE.products,
    LARGE.categories,
    LARGE.formulas,
    LARGE.liveOrders,
  ]);
});
