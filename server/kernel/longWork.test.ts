/*
 * Checks that work done in small steps survives the loss of power, first through whole servers and
 * then on LongWorks alone. The first test fills a folder with past orders, has child processes
 * begin a conversion and later a deletion, kills them midway, and lets a new server finish from
 * what is stored under "long-work". The list of open work becoming empty is the sign that it is
 * over; only then are the results counted. The second test makes writing impossible for a while
 * and shows that the entry waits for the next start.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it, vi } from "vitest";
import { wait } from "@/core/lib/wait";
import { COMPTOIR, demoPassword } from "../demo/signIn";
import { kinds, LOYALTY_SETTING, type OrderRecord } from "../model";
import { indexOrder } from "../orders/search";
import { demoClient } from "../testing/demoClient";
import { startTestServer } from "../testing/testServer";
import { closeDatabase, openDatabase } from "./database";
import { LongWorks } from "./longWork";
import { Store } from "./store";

const dataDir = mkdtempSync(join(tmpdir(), "varno-long-"));
afterAll(() => rmSync(dataDir, { recursive: true, force: true }));

/**
 * Typed with spaces on purpose: the loyalty account is looked up by the digits alone, while the
 * search after the deletion looks for the spaced form.
 */
const PHONE = "06 99 00 11 22";
const ORDERS = 1500;
const ID = COMPTOIR.id;

/** A restaurant with many past orders of one customer, who never had points. */
async function prepare(): Promise<string> {
  const server = await startTestServer({ dataDir });
  const owner = demoClient(server);
  const { store } = server.context;
  const shared = kinds(store);
  const program = store.setting(ID, LOYALTY_SETTING, {});
  // Switched off while the order is sold and paid, so that it earns nothing at the till and all
  // points must come from the conversion. The program is put back before the stop.
  store.saveSetting(ID, LOYALTY_SETTING, { ...program, enabled: false });
  const { customer } = (await owner("POST", "/api/admin/customers", { name: "Zoé Zanzibar", phone: PHONE })).body as {
    customer: { id: string };
  };
  const { order } = (
    await owner("POST", "/api/orders", {
      restaurantId: ID,
      items: [],
      customItems: [{ name: "Menu", price: 10, quantity: 1 }],
      customerId: customer.id,
    })
  ).body as { order: { id: string } };

  await owner("POST", "/api/payments/counter", { orderId: order.id });
  await owner("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH", deviceId: "till" });
  // Read after the payment is confirmed, so the copies are paid orders too.
  const sold = shared.orders.get(ID, order.id);
  store.transaction(() => {
    // Begins at 1 because the order that was really sold is the first of the 1500.
    for (let index = 1; index < ORDERS; index++) {
      const copy: OrderRecord = { ...sold, id: `copy-${index}`, orderNumber: `copy-${index}` };
      shared.orders.put(ID, copy);
      // The search index is a table of its own that put is not relied on to fill; the deletion has
      // to clean it as well.
      indexOrder(store, ID, copy);
    }
  });
  store.saveSetting(ID, LOYALTY_SETTING, program);
  await server.stop();
  return customer.id;
}

/** Starts the work in a back end of its own, and takes its power away in the middle. */
async function cutOff(method: string, path: string, body: object, afterMs: number): Promise<void> {
  const program = `import { startServer } from ${JSON.stringify(new URL("../server.ts", import.meta.url).href)}; console.log((await startServer({ dataDir: ${JSON.stringify(dataDir)}, port: 0, demo: "quick" })).url);`;
  const child = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "--eval", program], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const [said] = (await once(child.stdout, "data")) as [Buffer];
  const url = String(said).trim();
  const ask = (verb: string, at: string, content: object, token = "") =>
    fetch(url + at, {
      method: verb,
      headers: { "content-type": "application/json", authorization: `Bearer ${token}` },
      body: JSON.stringify(content),
    });
  const { token } = (await (
    await ask("POST", "/api/auth/login", { email: COMPTOIR.members[0]?.email, password: demoPassword() })
  ).json()) as { token: string };

  // The reading thread is there by then, and the steps begin at once.
  await (
    await fetch(`${url}/api/admin/stats/payment-methods?from=2026-01-01&to=2026-01-02`, {
      headers: { authorization: `Bearer ${token}` },
    })
  ).text();
  // The kill breaks the connection and fetch rejects. The catch is attached at once, so that this
  // does not count as an unhandled rejection.
  const asked = ask(method, path, body, token).catch(() => undefined);
  await wait(afterMs);
  // Listens before the kill, and the exit is awaited, because the next server needs the folder's
  // lock.
  const ended = once(child, "exit");
  child.kill("SIGKILL");
  await Promise.all([ended, asked]);
}

it("goes on after a power cut where it was, and does nothing twice", async () => {
  const customerId = await prepare();
  // The second child finds the work of the first still open and takes it up at its start, so it is
  // cut off twice, at different points.
  for (const afterMs of [150, 350])
    await cutOff("POST", "/api/admin/loyalty/convert-history", { months: 3, dryRun: false }, afterMs);
  const server = await startTestServer({ dataDir });
  const { store } = server.context;
  const shared = kinds(store);
  // An entry is removed when its work has succeeded or was refused with an ApiError, so an empty
  // list alone does not prove success; the counts below do.
  const isOver = () =>
    vi.waitFor(() => expect(store.restaurants("long-work")).toEqual([]), { timeout: 60_000, interval: 100 });

  await isOver();
  const account = shared.loyaltyAccounts.findByRef("0699001122", ID)?.record;
  const earned = shared.loyaltyTransactions.list(ID, { state: account?.id ?? "" });
  // As many different orders as entries means that none was counted twice. An order of 10 gives 10
  // points, so the balance must be 15000.
  expect([earned.length, new Set(earned.map(({ orderId }) => orderId)).size, account?.points]).toEqual([
    ORDERS,
    ORDERS,
    ORDERS * 10,
  ]);
  await server.stop();

  await cutOff("DELETE", `/api/admin/customers/${customerId}`, {}, 600);
  await server.restart();
  // Reads server.context anew, as isOver is bound to the store taken before the stop.
  await vi.waitFor(() => expect(server.context.store.restaurants("long-work")).toEqual([]), {
    timeout: 60_000,
    interval: 100,
  });
  const { db } = server.context.store;
  // The end of the number is enough to find it behind any prefix. The index is searched in small
  // letters, because instr heeds case.
  expect(
    db.prepare("SELECT COUNT(*) AS n FROM records WHERE instr(body, 'Zanzibar') OR instr(body, '99 00 11 22')").get(),
  ).toMatchObject({ n: 0 });
  expect(db.prepare("SELECT COUNT(*) AS n FROM order_index WHERE instr(text, 'zanzibar')").get()).toMatchObject({
    n: 0,
  });
  // Erasing the customer from past orders must leave the fiscal chain verifiable.
  expect((await demoClient(server)("GET", "/api/admin/fiscal/chain-status")).body.valid).toBe(true);
  await server.stop();
}, 180_000);

it("lets the till start although nothing can be written, and goes on when that is over", async () => {
  const folder = mkdtempSync(join(tmpdir(), "varno-long-"));
  const store = new Store(openDatabase(folder));
  const open = store.kind("long-work", { state: () => "count" });
  // Stands in for work that an earlier process left open, with an id of the form that define
  // gives.
  open.put(ID, { id: "count 1", name: "count", question: 1 } as { id: string });
  // A new LongWorks over the same store acts as a restart: define looks up the open entries and
  // runs them a little later.
  const start = () =>
    new LongWorks(store).define("count", (restaurantId, question: number, step) =>
      step(() => store.saveSetting(restaurantId, "counted", question)),
    );
  const shown = vi.spyOn(console, "error").mockImplementation(() => {});
  // Reading still works but every write fails, and not with an ApiError, so the entry is kept for
  // another try.
  store.db.exec("PRAGMA query_only = ON");
  start();
  await vi.waitFor(() => expect(shown).toHaveBeenCalled());
  expect(open.count(ID)).toBe(1);
  shown.mockRestore();
  store.db.exec("PRAGMA query_only = OFF");
  start();
  // The entry goes only after the work has resolved, so both values are awaited together.
  await vi.waitFor(() => expect([store.setting(ID, "counted", 0), open.count(ID)]).toEqual([1, 0]));
  closeDatabase(store.db);
  rmSync(folder, { recursive: true, force: true });
});
