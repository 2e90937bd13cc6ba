/*
 * Exercises the settings routes on one running server that all the cases share. Claire makes most
 * of the calls, Lea is the member with fewer rights, and a socket opened with Lea's token collects
 * each `config:updated` in `heard`. The cases run in order and leave their changes behind: the day
 * start that the hours case sets is expected again in the next one. Events are polled for, because
 * they may arrive after the HTTP answer.
 */
import { io, type Socket } from "socket.io-client";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../../demo/signIn";
import { runDailyRestock } from "../../menu/dailyRestock";
import { kinds } from "../../model";
import { type DemoClient, demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";

let server: TestServer;
let claire: DemoClient;
let lea: DemoClient;
let otherTill: Socket;
const heard: Array<Record<string, unknown>> = [];

beforeAll(async () => {
  server = await startTestServer();
  claire = demoClient(server);
  lea = demoClient(server, "lea");
  otherTill = io(server.url, { auth: { token: lea.token }, transports: ["websocket"] });
  // Listens before the wait for the connection below, so that no early event slips by. The cases
  // look at the last entry only.
  otherTill.on("config:updated", (payload: Record<string, unknown>) => heard.push(payload));
  // Without this wait a case could save before the socket is connected and then poll for an event
  // that the till never got.
  await new Promise<void>((resolve) => otherTill.on("connect", resolve));
});
afterAll(async () => {
  otherTill.disconnect();
  await server.dispose();
});

const put = async (path: string, body: object, who = claire) => who("PUT", path, body);

// Saving no day at all still computes the day start again from the stored hours. An unchanged
// result shows that the demonstration's two values agreed from the beginning.
it("opens a demonstration whose business day is that of its hours", async () => {
  const dayStart = async () =>
    (await claire("GET", "/api/admin/settings/business-config")).body.data.dayStartMinutes as number;
  const before = await dayStart();
  await put("/api/admin/settings/hours", { openingHours: {} });
  expect(await dayStart()).toBe(before);
});

it("moves the business day with the hours, for every till, and leaves the other days alone", async () => {
  // Closes at 02:00 on Saturday morning, so the business day has to begin later than that: 180
  // minutes, or 03:00. The first request below turns the closing into 18:00, equal to the opening,
  // and is refused.
  const friday = { open: "18:00", close: "02:00", closed: false };
  expect(
    (await put("/api/admin/settings/hours", { openingHours: { friday: { ...friday, close: "18:00" } } })).status,
  ).toBe(400);
  // The same valid hours, sent by Lea, who does not have the right yet.
  expect((await put("/api/admin/settings/hours", { openingHours: { friday } }, lea)).status).toBe(403);
  const saved = await put("/api/admin/settings/hours", { openingHours: { friday } });
  // Only Friday was sent; Sunday and Monday show that the stored days survive the merge.
  expect(saved.body.openingHours).toMatchObject({
    friday,
    sunday: { closed: true },
    monday: { open: "11:00", close: "23:00" },
  });
  await expect.poll(() => heard.at(-1)).toMatchObject({ config: { dayStartMinutes: 180, openingHours: { friday } } });
  expect((await claire("GET", "/api/admin/settings/business-config")).body.data.dayStartMinutes).toBe(180);
});

it("tells every till of another currency or zone, and takes no unknown ones", async () => {
  // Both values fail in the validation of the body, so nothing is saved and no event goes out.
  expect((await put("/api/admin/settings/currency", { currency: "XXX" })).status).toBe(400);
  expect((await put("/api/admin/settings/time-zone", { timeZone: "Mars/Olympus" })).status).toBe(400);
  await put("/api/admin/settings/time-zone", { timeZone: "Indian/Reunion" });
  // The day start is still the 180 of the case before: another zone does not touch it.
  await expect.poll(() => heard.at(-1)).toMatchObject({ config: { timeZone: "Indian/Reunion", dayStartMinutes: 180 } });
  // A change of the menu's taxes reaches the tills by the same event, and the country decides the
  // label of the tax number.
  await put("/api/admin/settings/menu", { country: "AE", vatRates: [0, 5], defaultVatRate: 5 });
  await expect.poll(() => heard.at(-1)).toMatchObject({ config: { taxCountry: "AE", taxIdLabel: "TRN" } });
});

it("leaves look, money and clock to the owner and the managers, whatever else a cashier may set", async () => {
  // Replaces what Lea is granted beyond her role; an empty list takes it all back.
  const rights = (granted: string[]) => put("/api/admin/team/members/lea/permissions", { granted, revoked: [] });
  await rights(["access_settings"]);
  // All four are sent while Lea holds `access_settings`. Only the hours pass, as the other three
  // routes are also marked for managers. The statuses are compared after her rights are withdrawn,
  // so a failure here does not leave her with the extra right.
  const answers = [
    await put("/api/admin/settings/hours", { openingHours: {} }, lea),
    await put("/api/admin/brand-theme", { accent: "#E04848", primary: null, radius: "sharp" }, lea),
    await put("/api/admin/settings/currency", { currency: "USD" }, lea),
    await put("/api/admin/settings/time-zone", { timeZone: "Asia/Dubai" }, lea),
  ];

  await rights([]);
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 403, 403]);
});

it("sends no stored key to a new address, nor to another provider, and shows none", async () => {
  const terminal = "/api/admin/tpe/config";
  // Sends just the provider and the given fields, so a key missing from `extra` is one that the
  // caller did not type again.
  const gateway = (extra: object) => put(terminal, { provider: "generic", extra });
  expect((await gateway({ baseUrl: "javascript:alert(1)" })).status).toBe(400);
  expect((await gateway({ baseUrl: "https://old.test/pay", apiKey: "clé-un" })).body.data.hasGenericApiKey).toBe(true);
  // Another path on the same host: the stored key stays.
  expect((await gateway({ baseUrl: "https://old.test/v2" })).body.data.hasGenericApiKey).toBe(true);
  // Same host and path, but http in place of https: that alone drops the key.
  expect((await gateway({ baseUrl: "http://old.test/v2" })).body.data.hasGenericApiKey).toBe(false);
  // Stores the key again, since the step before dropped it; otherwise the next check would find no
  // key whatever the server did.
  await gateway({ apiKey: "clé-un" });
  expect((await gateway({ baseUrl: "https://new.test" })).body.data.hasGenericApiKey).toBe(false);
  await put(terminal, { provider: "zettle", extra: { clientSecret: "clé-deux" } });
  // The new provider starts without a secret, while the one typed for zettle stays under its own
  // entry in `providers`.
  const moved = await put(terminal, { provider: "worldline" });
  expect(moved.body.data).toMatchObject({
    provider: "worldline",
    hasClientSecret: false,
    providers: { zettle: { hasClientSecret: true } },
  });

  const delivery = "/api/delivery/admin/config";
  await put(delivery, { source: "OTTER", apiBaseUrl: "https://old.test", accessToken: "clé-trois" });
  // Leaves out both address and token: the token is kept because the platform and its address are
  // the same.
  expect((await put(delivery, { source: "OTTER", externalStoreId: "7" })).body.config).toMatchObject({
    hasAccessToken: true,
    externalStoreId: "7",
    isReachable: false,
  });
  expect((await put(delivery, { source: "OTTER", apiBaseUrl: "https://new.test" })).body.config.hasAccessToken).toBe(
    false,
  );
  expect((await put(delivery, { source: "CUSTOM" })).body.config.hasAccessToken).toBe(false);
  const everything = JSON.stringify([
    moved.body,
    (await claire("GET", terminal)).body,
    (await claire("GET", delivery)).body,
  ]);

  // The keys typed above all begin with "clé-", so one search covers every one of them in the
  // three answers.
  expect(everything).not.toContain("clé-");
  expect(await claire("POST", "/api/delivery/admin/test", {})).toMatchObject({
    status: 409,
    body: { code: "NOT_CONFIGURED" },
  });
});

it("keeps what two people set at the same time", async () => {
  await put("/api/admin/brand-theme", { accent: "#E04848" });
  await put("/api/admin/brand-theme", { radius: "round" });
  // Each request sent one field, and the event holds both: the second save did not put the accent
  // back to its default.
  await expect.poll(() => heard.at(-1)).toEqual({ brandTheme: { accent: "#E04848", primary: null, radius: "round" } });
  // The same check across two sections, and below across two fields of the reports.
  await put("/api/admin/kds/settings", { kds: { lateAlertMinutes: 20 } });
  await put("/api/admin/kds/settings", { cds: { sound: false } });
  expect((await claire("GET", "/api/admin/kds/settings")).body.settings).toMatchObject({
    kds: { lateAlertMinutes: 20, sound: true },
    cds: { sound: false },
  });
  await put("/api/admin/settings/reports", { reportEmail: "a@b.fr" });
  const reports = await put("/api/admin/settings/reports", { reportFrequency: "MONTHLY" });
  expect(reports.body).toMatchObject({ reportEmail: "a@b.fr", reportFrequency: "MONTHLY", isEmailConfigured: false });
});

it("keeps a table whose bill is open at another till", async () => {
  const table = (await claire("GET", "/api/admin/floor/rooms")).body.data[0].tables[0] as { id: string };
  const path = `/api/admin/floor/tables/${table.id}`;
  // Lea opens the bill from another till; until that status is deleted, Claire's removal of the
  // table is answered with a conflict.
  await lea("PUT", `${path}/status`, { status: "OPEN", openedAt: "", covers: 2, total: 30, deviceId: "till-2" });
  expect(await claire("DELETE", path)).toMatchObject({ status: 409, body: { code: "TABLE_IN_USE" } });
  await lea("DELETE", `${path}/status`);
  expect((await claire("DELETE", path)).status).toBe(200);
});

it("puts back on sale each morning what was taken off by hand, and nothing that is used up", () => {
  const shared = kinds(server.context.store);
  const { products } = shared;
  const [first, second, third] = products.list(COMPTOIR.id);
  if (!first || !second || !third) throw new Error("no products");

  // Taken off by hand: no quantity is counted and no return date is set. The second product gets a
  // quantity of 0 and the third a date in June, the two reasons to stay off sale.
  const off = { quantity: null, isAvailable: false, temporaryUnavailableUntil: null };
  const isOnSale = () => [first, second, third].map(({ id }) => products.get(COMPTOIR.id, id).stock?.isAvailable);
  // Runs the restock directly, with the server's context but a clock of its own, so the morning
  // does not have to be waited for.
  const at = (now: string) => runDailyRestock({ ...server.context, now: () => new Date(now) }, shared);
  server.context.store.saveSetting(COMPTOIR.id, "menu", {
    vatRates: [10],
    defaultVatRate: 10,
    country: "FR",
    autoRestock: "DAILY",
  });
  at("2031-05-04T20:00:00Z");
  products.put(COMPTOIR.id, { ...first, stock: off });
  products.put(COMPTOIR.id, { ...second, stock: { ...off, quantity: 0 } });
  products.put(COMPTOIR.id, { ...third, stock: { ...off, temporaryUnavailableUntil: "2031-06-01T08:00:00.000Z" } });
  // With the zone and day start left by the earlier cases, 21:30 UTC is 01:30 on 5 May, before
  // 03:00. It is still the business day of 4 May, and nothing comes back.
  at("2031-05-04T21:30:00Z");
  expect(isOnSale()).toEqual([false, false, false]);
  // Now 10:00 on 5 May over there, in the next business day: the first product returns, the
  // used-up one and the one put off until June do not.
  at("2031-05-05T06:00:00Z");
  expect(isOnSale()).toEqual([true, false, false]);
});
