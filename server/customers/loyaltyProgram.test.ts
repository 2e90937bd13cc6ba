/*
 * Runs the loyalty program through the API on a clock that the tests set themselves: changes of
 * mode and percentage, conversion of past orders, and expiry of balances. Every test calls open
 * first, which fills the shared server, owner and now; the helpers read these at the moment of the
 * call. The demo catalogue gives the numbers used throughout: at the starting rate an entrecote
 * earns 26 points and a tartare 18.
 */
import { afterEach, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { kinds, LOYALTY_SETTING, type LoyaltyProgramSetting } from "../model";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";
import { expireLoyalty } from "./loyaltyExpiry";

let server: TestServer;
let owner: DemoClient;
let now: Date;

async function open() {
  now = new Date("2026-03-10T12:00:00Z");
  // The server gets a function and not a date, so assigning now moves its clock without a restart.
  server = await startTestServer({ now: () => now });
  owner = demoClient(server);
}

afterEach(() => server.dispose());

/** A session ends after a while: the owner signs in again. */
function later(time: string) {
  now = new Date(time);
  owner = demoClient(server);
}

const SETTINGS = "/api/admin/settings/loyalty";
/**
 * Gives the body whether the save passed or not: a success is read under data, a refusal by its
 * code and count.
 */
const save = async (changes: object) => (await owner("PUT", SETTINGS, changes)).body;
const account = async (phone: string) =>
  (await owner("GET", `/api/loyalty/lookup?phone=${encodeURIComponent(phone)}`)).body.data;
const history = async (id: string) => (await owner("GET", `/api/loyalty/transactions/${id}`)).body.data;

/**
 * Orders, opens a counter payment and confirms it in cash, since an order has to be paid before it
 * counts for loyalty.
 */
async function sell(productId: string, more: object = {}) {
  const { body } = await owner("POST", "/api/orders", {
    restaurantId: COMPTOIR.id,
    items: [{ productId, quantity: 1 }],
    ...more,
  });
  const { id } = body.order ?? body;
  await owner("POST", "/api/payments/counter", { orderId: id });
  await owner("POST", "/api/payments/counter/confirm", {
    orderId: id,
    paymentMethod: "CASH",
    paymentDetails: {},
    deviceId: "till-1",
  });
  return id as string;
}

const STAMPS = {
  enabled: true,
  mode: "STAMPS",
  stampsRequired: 10,
  rewardProductId: "the",
  expiryMonths: null,
  kioskRedeem: false,
  collectPhone: false,
};

it("asks before points become stamps, says why in each history, and keeps old orders off the new balances", async () => {
  await open();
  const orderId = await sell("entrecote", { customerId: "ines-ferreira" });
  const cancelled = await sell("tartare", { customerId: "ines-ferreira" });
  expect((await owner("GET", SETTINGS)).body.data).toMatchObject({
    cashbackPercent: 5,
    accountsWithBalance: 1,
    stats: { members: 22, outstandingPoints: 44, redeemedThisMonth: 0 },
  });

  // Half an hour separates the sales from the reset, so that balancesSince falls after both
  // orders.
  now = new Date("2026-03-10T12:30:00Z");
  // 44 is 26 + 18. The refusal comes before anything is written, which the unchanged balance on
  // the next line shows.
  expect(await save(STAMPS)).toMatchObject({ code: "LOYALTY_MODE_HAS_BALANCES", count: 1 });
  expect((await account("0639980421")).points).toBe(44);
  expect((await save({ ...STAMPS, resetBalances: true })).data).toMatchObject({
    mode: "STAMPS",
    rewardProduct: { id: "the" },
    accountsWithBalance: 0,
  });
  const { id, ...emptied } = await account("0639980421");
  expect(emptied).toMatchObject({ points: 0, totalEarned: 0, totalRedeemed: 0 });
  expect((await history(id))[0]).toMatchObject({
    type: "ADJUST",
    points: -44,
    note: expect.stringContaining("remis à zéro"),
  });

  now = new Date("2026-03-10T13:00:00Z");
  await sell("the", { customerId: "ines-ferreira" });
  // Both orders earned their points before the reset. Taking 26 and 18 off now would hit a balance
  // that counts stamps, so the single stamp must remain.
  for (const old of [orderId, cancelled]) await owner("POST", `/api/admin/orders/${old}/refund`, {});
  expect((await account("0639980421")).points).toBe(1);
  // Forty-four points were never forty-four stamps.
  expect((await history(id)).slice(0, 2)).toMatchObject([
    { points: 1, unit: "stamps" },
    { points: -44, unit: "points" },
  ]);
});

it("keeps what balances are worth when the percentage or the kind of program changes", async () => {
  await open();

  const rate = async () => {
    const { pointsPerEuro, eurosPer100, cashbackPercent } = (await owner("GET", SETTINGS)).body.data;
    return [pointsPerEuro, eurosPer100, cashbackPercent];
  };

  const rewards = { mode: "REWARDS", pointsPerEuro: 10, rewards: [{ productId: "the", pointsCost: 300 }] };
  // The worth of a point stays at 5 euros per hundred, so 10 % means 10 / 5 = 2 points for an
  // euro.
  await save({ mode: "POINTS", cashbackPercent: 10 });
  expect(await rate()).toEqual([2, 5, 10]);
  // There and back again without a sale: nobody's money changes.
  await save(rewards);
  await save({ mode: "POINTS", cashbackPercent: 5 });
  expect(await rate()).toEqual([1, 5, 5]);
  // Ten points for an euro spent are 5 % of that euro, not half of it.
  await save(rewards);
  await sell("entrecote", { customerId: "ines-ferreira" });
  // The sale left an EARN since the rewards program began, so the 10 points per euro are kept and
  // the worth becomes 5 / 10 = 0.5 euro per hundred.
  await save({ mode: "POINTS", cashbackPercent: 5 });
  expect(await rate()).toEqual([10, 0.5, 5]);
});

it("switches off whatever is missing, for every till, and only for those with the right", async () => {
  await open();
  const karim = demoClient(server, "lea");
  expect((await karim("PUT", SETTINGS, { enabled: false })).status).toBe(403);
  expect((await save({ ...STAMPS, rewardProductId: "disparu" })).code).toBe("LOYALTY_STAMPS_CONFIG_INVALID");
  expect((await save({ mode: "REWARDS", rewards: [{ productId: "disparu", pointsCost: 5 }] })).code).toBe(
    "LOYALTY_REWARDS_CONFIG_INVALID",
  );
  // The mode is still POINTS because the two refused saves above stored nothing.
  expect((await save({ enabled: false, collectPhone: true })).data).toMatchObject({
    enabled: false,
    collectPhone: true,
    mode: "POINTS",
  });
  expect((await owner("GET", "/api/admin/settings/business-config")).body.data.features.loyalty).toBe(false);
  expect(await account("0639980421")).toBeNull();
  // Even a dry run is refused while the program is off.
  expect((await owner("POST", "/api/admin/loyalty/convert-history", { months: 3, dryRun: true })).body.code).toBe(
    "LOYALTY_DISABLED",
  );
});

it("converts past orders once, and takes back what it gave for one that is refunded", async () => {
  await open();
  // With the program off these sales earn nothing, which leaves them for the conversion to find.
  await save({ enabled: false });
  const old = await sell("entrecote", { customerPhone: "06 39 98 09 09", customerName: "Zoé" });
  await sell("tartare", { customerId: "ines-ferreira" });
  // Sold without a customer: there is no number to credit, so the conversion passes over it.
  await sell("the");
  later("2026-05-10T12:00:00Z");
  await save({ enabled: true });
  // Earns at the sale itself, and an order that already has an EARN is not converted.
  await sell("the", { customerId: "ines-ferreira" });
  const convert = async (months: number, dryRun = false) =>
    (await owner("POST", "/api/admin/loyalty/convert-history", { months, dryRun })).body.data;
  // Zoé's 26 and Ines's 18 make 44; Zoé is the one new account.
  const expected = { orders: 2, customers: 2, points: 44, newAccounts: 1, truncated: false };
  // The orders of March lie outside one month, and the one of May has already earned.
  expect(await convert(1)).toMatchObject({ orders: 0 });
  // The calls run in this order: the dry run writes nothing, so the real one finds the same
  // orders, and the third finds them already credited.
  expect([await convert(3, true), await convert(3), await convert(3)]).toEqual([
    expected,
    expected,
    { orders: 0, customers: 0, points: 0, newAccounts: 0, truncated: false },
  ]);
  expect((await account("0639980909")).points).toBe(26);
  await owner("POST", `/api/admin/orders/${old}/refund`, {});
  expect((await account("0639980909")).points).toBe(0);
  expect(await convert(12)).toMatchObject({ orders: 0 });
});

it("says again what a conversion has credited, to the customer's number of today, when its answer was lost", async () => {
  await open();
  await save({ enabled: false });
  await sell("entrecote", { customerId: "ines-ferreira" });
  // The order was placed under the old number, the credit must reach the new one. The account
  // follows the customer, hence no new account in the result.
  await owner("PUT", "/api/admin/customers/ines-ferreira", { phone: "0639980777" });
  await save({ enabled: true });
  const convert = (key: string) =>
    demoClient(server, "claire", undefined, { "idempotency-key": key })("POST", "/api/admin/loyalty/convert-history", {
      months: 3,
      dryRun: false,
    });

  // The work is done but its answer never arrives, as when a connection breaks. The same key must
  // then report what was credited, while a new key finds nothing left to convert.
  server.faults.dropAnswer = ({ url }) => url.endsWith("convert-history");
  await expect(convert("conversion-1")).rejects.toThrow();
  server.faults.dropAnswer = () => false;
  expect((await convert("conversion-1")).body.data).toEqual({
    orders: 1,
    customers: 1,
    points: 26,
    newAccounts: 0,
    truncated: false,
  });
  expect((await convert("conversion-2")).body.data).toMatchObject({ orders: 0, points: 0 });
  expect([(await account("0639980777")).points, await account("0639980421")]).toEqual([26, null]);
});

it("takes the balance of whoever stays away, and leaves a day to think it over", async () => {
  await open();
  // Calls the expiry directly instead of waiting for its hourly turn.
  const expire = () => expireLoyalty(server.context, kinds(server.context.store));
  await sell("entrecote", { customerId: "ines-ferreira" });
  later("2026-08-01T12:00:00Z");
  await sell("tartare", { customerId: "yuki-tanaka" });
  later("2026-09-11T12:00:00Z");
  // Ines last came on 10 March, more than six months ago, so she is due at once. Only the day of
  // grace after a save protects her 26 points.
  await save({ expiryMonths: 6 });
  expire();
  expect((await account("0639980421")).points).toBe(26);
  // Twenty-five hours after the save the grace is over. The limit is now 12 March: Ines falls
  // before it, Yuki's visit of 1 August does not.
  later("2026-09-12T13:00:00Z");
  expire();
  const { id, points } = await account("0639980421");
  expect([points, (await account("0639980609")).points]).toEqual([0, 18]);
  expect((await history(id))[0]).toMatchObject({ type: "EXPIRE", points: -26 });
  expect(
    server.context.store.setting<Partial<LoyaltyProgramSetting>>(COMPTOIR.id, LOYALTY_SETTING, {}).expiryMonths,
  ).toBe(6);
});
