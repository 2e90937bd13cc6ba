import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";
import { SIMULATOR_SETTING, type SimulatorSetting } from "./simulator";

let server: TestServer;
let call: DemoClient;

beforeAll(async () => {
  server = await startTestServer();
  call = demoClient(server);
});
afterEach(() => vi.unstubAllEnvs());
afterAll(() => server.dispose());

const simulate = (setting: SimulatorSetting) =>
  server.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, setting);
const pay = (orderId: string, requestId: string, amount = 1250, more: object = {}) =>
  call("POST", "/api/admin/tpe/payment", { orderId, orderNumber: "1", amount, currency: "EUR", requestId, ...more });
const lookUp = async (orderId: string, requestId: string) =>
  (await call("POST", `/api/admin/tpe/payment/${requestId}/lookup`, { orderId })).body.data;

it("charges once for a request and for an order, whoever asks again", async () => {
  simulate({ seconds: 0 });
  const first = await pay("o1", "r1");
  expect(first.body.data).toMatchObject({ success: true, transactionId: expect.stringMatching(/^SIM-/) });
  expect((await pay("o1", "r1")).body).toEqual(first.body);
  expect((await pay("o1", "from-another-till")).body).toEqual(first.body);
  expect(await pay("o1", "r2", 999)).toMatchObject({ status: 409, body: { code: "TPE_ALREADY_CHARGED" } });
  expect(await lookUp("o1", "r1")).toEqual({ state: "DONE", result: first.body.data });
});

it("says what became of a payment whose answer never came, also after a restart", async () => {
  simulate({ outcome: "silent", seconds: 1 });
  void pay("o2", "silent").catch(() => undefined);
  await vi.waitFor(async () =>
    expect(server.context.store.kind("tpe-payment").find(COMPTOIR.id, "silent")).toBeDefined(),
  );
  expect(await lookUp("o2", "silent")).toEqual({ state: "PENDING" });
  expect(await pay("o2", "again")).toMatchObject({ status: 409, body: { code: "TPE_PAYMENT_PENDING" } });
  await server.restart();
  call = demoClient(server);
  await vi.waitFor(
    async () => expect(await lookUp("o2", "silent")).toMatchObject({ state: "DONE", result: { success: true } }),
    { interval: 100 },
  );
});

it("charges nobody for a request that arrives after the till has given it up", async () => {
  expect(await lookUp("o3", "late")).toEqual({ state: "NONE" });
  expect(await pay("o3", "late")).toMatchObject({ status: 409, body: { code: "TPE_REQUEST_VOID" } });
  simulate({ seconds: 0 });
  expect((await pay("o3", "new")).body.data.success).toBe(true);
});

it("lets the cents of the amount choose, and a refused card try again", async () => {
  simulate({ seconds: 0 });
  expect((await pay("o4", "a", 1266)).body.data).toMatchObject({
    success: false,
    transactionId: null,
    errorMessage: "Paiement refusé par la banque",
  });
  simulate({ seconds: 0, outcome: "accept" });
  expect((await pay("o4", "b", 1266)).body.data.success).toBe(true);
});

it("keeps secrets to itself, and has no simulator where the restaurant trades", async () => {
  expect((await call("GET", "/api/admin/tpe/status")).body.data).toMatchObject({
    provider: "simulator",
    connected: true,
  });
  const cashier = demoClient(server, "lea");
  expect((await cashier("PUT", "/api/admin/tpe/config", { provider: "manual" })).status).toBe(403);
  const saved = await call("PUT", "/api/admin/tpe/config", {
    provider: "sumup",
    merchantId: "M1",
    extra: { sumupMode: "android_payment_switch", sumupAffiliateKey: "clé-secrète" },
  });

  expect(saved.body.data).toMatchObject({ provider: "sumup", merchantId: "M1", hasSumupAffiliateKey: true });
  await call("PUT", "/api/admin/tpe/config", {
    provider: "sumup",
    extra: { sumupMode: "android_payment_switch", sumupAppId: "app" },
  });
  const config = await call("GET", "/api/admin/tpe/config");
  expect(JSON.stringify(config.body)).not.toContain("clé-secrète");
  expect((await cashier("GET", "/api/admin/tpe/sumup-payment-switch-config")).body.data).toEqual({
    affiliateKey: "clé-secrète",
    appId: "app",
  });
  expect(await pay("o5", "x")).toMatchObject({ status: 409, body: { code: "TPE_UNAVAILABLE" } });

  vi.stubEnv("TPE_SIMULATOR", "false");
  await call("PUT", "/api/admin/tpe/config", { provider: "simulator" });
  expect((await call("GET", "/api/admin/tpe/status")).body.data.connected).toBe(false);
  expect((await call("GET", "/api/admin/tpe/providers")).body.data.map(({ type }: { type: string }) => type)).toEqual([
    "manual",
    "sumup",
  ]);
});
