import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { openWindow, ordersOf, saleOf, type TillWindow } from "@/core/testing/tillWindow";

const RESTAURANT = "resto-1";
let backEnd: BackEnd;
let windows: TillWindow[];

const open = async () => {
  const window = await openWindow();
  windows.push(window);
  return window;
};

const reload = async (window: TillWindow) => {
  window.close();
  return open();
};

const sell = (window: TillWindow, name: string) => {
  window.connection.getState().addToOfflineQueue(saleOf(RESTAURANT, name), "CASH");
  return window.connection.getState().offlineQueue.at(-1)?.createdAt;
};

/** How many orders were sent, and what is answered in place of the back end. */
let requests: number;
let interceptor: (
  url: string,
) => [status: number, body?: object | string, headers?: Record<string, string>] | undefined;

beforeEach(async () => {
  windows = [];
  requests = 0;
  interceptor = () => undefined;
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async (request, reply) => {
        if (request.method === "POST" && request.url === "/api/orders") requests += 1;
        const [status, body = {}, headers = {}] = interceptor(request.url) ?? [];
        if (status !== undefined) return reply.status(status).headers(headers).send(body);
      });
    },
  });
  backEnd.addMember(RESTAURANT, "ana@example.com");
});
afterEach(async () => {
  vi.useRealTimers();
  for (const window of windows) window.close();
  await backEnd.dispose();
});

const isEmpty = (window: TillWindow) => window.connection.getState().offlineQueue.length === 0;

/** Every sale arrived once, in the order and with the time in which it was made, and is paid. */
async function expectArrived(names: string[]) {
  const orders = (await ordersOf(backEnd, RESTAURANT)).sort((a, b) => (a.fiscalNumber ?? 0) - (b.fiscalNumber ?? 0));
  expect(orders.map((order) => order.items[0]?.productName)).toEqual(names);
  expect(orders.every((order) => order.isFinalized && order.paymentMethod === "CASH")).toBe(true);
  expect(orders.map((order) => order.createdAt)).toEqual(orders.map((order) => order.createdAt).sort());
  expect(JSON.parse(localStorage.getItem("caisse_offline_queue") ?? "[]")).toEqual([]);
}

it("brings every sale over once when the server returns and loses an answer", async () => {
  let till = await open();
  await till.signIn("ana@example.com");
  await backEnd.stop();
  const madeAt = [];

  for (const name of ["Un", "Deux", "Trois"]) {
    madeAt.push(sell(till, name));
    await new Promise((resolve) => setTimeout(resolve, 5));
  }

  till = await reload(till);
  expect(till.connection.getState().offlineQueue).toHaveLength(3);
  let lost = 0;
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/confirm") && lost++ === 0;
  await backEnd.restart();
  till.watchServer();
  await vi.waitFor(() => expect(isEmpty(till)).toBe(true), 10_000);
  expect(lost).toBeGreaterThan(1);
  await expectArrived(["Un", "Deux", "Trois"]);
  expect((await ordersOf(backEnd, RESTAURANT)).map((order) => order.createdAt).sort()).toEqual(madeAt);
});

it("sends what an earlier version has written down, and finds nothing wrong with its price", async () => {
  let till = await open();
  await till.signIn("ana@example.com");
  await backEnd.stop();
  sell(till, "Un");
  const [{ total: _total, ...entry }] = JSON.parse(localStorage.getItem("caisse_offline_queue") ?? "");
  till.close();
  localStorage.setItem("caisse_offline_queue", JSON.stringify([entry]));
  till = await open();
  await backEnd.restart();
  till.watchServer();
  await vi.waitFor(() => expect(isEmpty(till)).toBe(true), 10_000);
  await expectArrived(["Un"]);
  expect(till.toasts()).toEqual([]);
});

it("keeps the cart when the expired session is noticed before the register is there", async () => {
  const till = await open();
  await till.signIn("ana@example.com");
  localStorage.setItem("caisse_cart", JSON.stringify([{ cartId: "the" }]));
  const { accounts } = backEnd.context.sessions;
  backEnd.context.sessions.closeAll(RESTAURANT, accounts.list(RESTAURANT)[0]?.id ?? "");
  await till.connection.getState().processOfflineQueue();
  sell(till, "Un");
  await till.connection.getState().processOfflineQueue();
  expect([till.auth.getState().user?.email, localStorage.getItem("caisse_cart")]).toEqual([
    "ana@example.com",
    '[{"cartId":"the"}]',
  ]);
  expect(till.connection.getState().offlineQueue).toHaveLength(1);
});

it("lets two windows sell and one of them send", async () => {
  const first = await open();
  await first.signIn("ana@example.com");
  const second = await open();
  await backEnd.stop();

  for (const [window, name] of [
    [first, "A1"],
    [second, "B1"],
    [first, "A2"],
    [second, "B2"],
    [first, "A3"],
  ] as const) {
    sell(window, name);
    await new Promise((resolve) => setTimeout(resolve, 2));
  }

  let sent = 0;

  backEnd.faults.dropAnswer = ({ method, url }) => {
    if (method === "POST" && url === "/api/orders") sent += 1;
    return false;
  };

  await backEnd.restart();
  for (const window of [first, second]) window.watchServer();
  await vi.waitFor(() => expect(localStorage.getItem("caisse_offline_queue")).toBe("[]"), 10_000);
  expect(sent).toBe(5);
  await expectArrived(["A1", "B1", "A2", "B2", "A3"]);
  // A window that writes its list next must not bring back what the other has sent.
  sell(second, "B3");
  expect(second.connection.getState().offlineQueue).toHaveLength(1);
  await second.connection.getState().processOfflineQueue();
  await expectArrived(["A1", "B1", "A2", "B2", "A3", "B3"]);
});

it("keeps an entry that another window's write has undone", async () => {
  const first = await open();
  const second = await open();
  sell(first, "Un");
  const before = localStorage.getItem("caisse_offline_queue");
  sell(second, "Deux");
  // Browsers copy storage between windows late: the first one's list has just overwritten the second's.
  localStorage.setItem("caisse_offline_queue", before ?? "");
  globalThis.dispatchEvent(new StorageEvent("storage", { key: "caisse_offline_queue" }));
  const stored = JSON.parse(localStorage.getItem("caisse_offline_queue") ?? "") as Array<{
    payload: { items: Array<{ name: string }> };
  }>;

  expect(stored.map(({ payload }) => payload.items[0]?.name)).toEqual(["Un", "Deux"]);
});

/** Answers instead of the endpoint, as long as the list lasts. */
const answering = (
  path: string,
  ...answers: Array<[status: number, body?: object | string, headers?: Record<string, string>]>
) => {
  interceptor = (url) => (url === path ? answers.shift() : undefined);
};

it("tells a server that cannot take a sale now from one that refuses it", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const till = await open();
  await till.signIn("ana@example.com");
  const run = () => till.connection.getState().processOfflineQueue();
  const later = (ms: number) => vi.setSystemTime(Date.now() + ms);
  const queued = () =>
    till.connection
      .getState()
      .offlineQueue.map(({ payload, serverFailures }) => `${payload.items[0]?.name}${serverFailures ?? ""}`);

  for (const name of ["Un", "Deux", "Trois"]) sell(till, name);

  answering("/api/orders", [429, {}, { "retry-after": "120" }]);
  await run();
  expect([queued(), requests]).toEqual([["Un", "Deux", "Trois"], 1]);
  later(119_000);
  await run();
  expect(requests).toBe(1);

  later(2000);

  for (let failures = 1; failures < 5; failures += 1) {
    answering("/api/orders", [503]);
    await run();
    expect(queued()).toEqual([`Un${failures}`, "Deux", "Trois"]);
    later(31_000);
  }

  answering("/api/orders", [401, { code: "OTHER" }]);
  await run();
  expect(queued()).toEqual(["Un4", "Deux", "Trois"]);
  answering("/api/orders", [503, { code: "DOWN", message: "Panne" }], [422, { message: "Article inconnu" }]);
  await run();
  expect(queued()).toEqual([]);
  expect(till.connection.getState().rejectedOfflineOrders.map(({ rejectionReason }) => rejectionReason)).toEqual([
    "503 DOWN Panne",
    "422 Article inconnu",
  ]);
  expect((await ordersOf(backEnd, RESTAURANT)).map((order) => order.items[0]?.productName)).toEqual(["Trois"]);

  till.connection.getState().retryRejectedOfflineOrders();
  await vi.waitFor(() => expect(queued()).toEqual([]));
  await vi.waitFor(async () => expect(await ordersOf(backEnd, RESTAURANT)).toHaveLength(3));
  expect(till.connection.getState().rejectedOfflineOrders).toEqual([]);
});

it("waits between tries while other calls are answered and a sale is not, and sends it soon after", async () => {
  const till = await open();
  await till.signIn("ana@example.com");
  till.watchServer();
  backEnd.faults.dropAnswer = ({ url }) => url === "/api/orders";
  sell(till, "Un");

  for (let answers = 0; answers < 20; answers += 1) {
    await till.ask();
    await new Promise((resolve) => setTimeout(resolve, 20));
  }

  // Each run tries three times, and each answer would start one.
  expect(requests).toBeGreaterThanOrEqual(3);
  expect(requests).toBeLessThan(20);
  backEnd.faults.dropAnswer = () => false;
  await vi.waitFor(() => expect(isEmpty(till)).toBe(true), 10_000);
  await expectArrived(["Un"]);
});

const isUserRead = (url: string) => url === "/api/auth/me";

it.each([
  ["fails at what waits", (url: string) => !isUserRead(url) && url !== "/health"],
  ["fails at every third call", (_url: string, count: number) => count % 3 === 0],
  ["says that it is ill, and answers others", (url: string) => url === "/health"],
])("tries again every few seconds, and believes one thing, while the server %s", async (_name, fails) => {
  const till = await open();
  const { onConnection } = await import("@/core/connection/openWork");
  const { getClient } = await import("@/core/http/client");
  await till.signIn("ana@example.com");
  let tries = 0;
  let isDone = false;
  onConnection(async () => {
    tries += 1;
    for (let call = 0; call < 3; call += 1) await getClient().get("/api/admin/orders");
    isDone = true;
  });
  let changes = 0;
  till.connection.subscribe((now, before) => {
    if (now.isServerReachable !== before.isServerReachable) changes += 1;
  });
  let calls = 0;
  interceptor = (url) => (fails(url, ++calls) ? [503] : undefined);
  till.watchServer();

  // So do the screens.
  for (let reads = 0; reads < 40; reads += 1) {
    await till.ask().catch(() => undefined);
    await new Promise((resolve) => setTimeout(resolve, 25));
  }

  expect(tries).toBeLessThan(3);
  expect(changes).toBeLessThan(2);
  interceptor = () => undefined;
  await vi.waitFor(() => expect(isDone).toBe(true), 10_000);
});

it("tries again what was still failing when all else was tried", async () => {
  const till = await open();
  const { goOnWithWorks, onConnection } = await import("@/core/connection/openWork");
  await till.signIn("ana@example.com");
  till.watchServer();
  await till.ask();
  interceptor = (url) => (url === "/health" ? undefined : [503]);
  await till.ask().catch(() => undefined);
  await new Promise((resolve) => setTimeout(resolve, 2000));
  let ends = 0;
  onConnection(async () => {
    const isAnswered = await till.ask().then(
      () => true,
      () => false,
    );

    interceptor = () => undefined;
    if (isAnswered) ends += 1;
    else await new Promise((resolve) => setTimeout(resolve, 2000));
  });
  void goOnWithWorks();
  await vi.waitFor(() => expect(ends).toBeGreaterThan(0), 10_000);
});

it("sends a restaurant's sales in its own sessions only", async () => {
  backEnd.addMember("resto-2", "bob@example.com");
  const till = await open();
  await till.signIn("ana@example.com");
  sell(till, "Un");
  till.auth.getState().logout();
  expect(till.toasts().some((toast) => toast.startsWith("1 commande(s) hors-ligne"))).toBe(true);
  await till.signIn("bob@example.com");
  await till.connection.getState().processOfflineQueue();
  expect(requests).toBe(0);
  await till.signIn("ana@example.com");
  await till.connection.getState().processOfflineQueue();
  await expectArrived(["Un"]);
});

it("finds room for a sale in a full storage, or says that it found none", async () => {
  const content = new Map([["caisse_history_orders_cache", "x".repeat(2000)]]);
  let room = 2100;
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => content.get(key) ?? null,
    removeItem: (key: string) => void content.delete(key),
    setItem: (key: string, value: string) => {
      const others = [...content].reduce((sum, [name, text]) => sum + (name === key ? 0 : text.length), 0);
      if (others + value.length > room) throw new Error("QuotaExceededError");
      content.set(key, value);
    },
    clear: () => content.clear(),
  });

  try {
    const till = await open();
    sell(till, "Un");
    expect(content.get("caisse_offline_queue")).toContain("Un");
    expect(till.toasts()).toEqual([]);
    room = 0;
    sell(till, "Deux");
    expect(till.connection.getState().offlineQueue).toHaveLength(2);
    expect(till.toasts().some((toast) => toast.startsWith("Stockage de la caisse plein"))).toBe(true);
  } finally {
    vi.unstubAllGlobals();
  }
});

it("believes what the health check says, and asks it once", async () => {
  const till = await open();
  await till.signIn("ana@example.com");
  const believed: boolean[] = [];
  till.connection.subscribe(({ isServerReachable }, previous) => {
    if (isServerReachable !== previous.isServerReachable) believed.push(isServerReachable);
  });
  let probes = 0;
  interceptor = (url) => (url === "/health" ? (++probes, [200, { status: "ok", db: "down" }]) : undefined);
  till.watchServer();
  await vi.waitFor(() => expect(believed).toEqual([false]));
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([believed, probes]).toEqual([[false], 1]);
  interceptor = () => undefined;
  globalThis.dispatchEvent(new Event("focus"));
  await vi.waitFor(() => expect(believed).toEqual([false, true]));
});

it("keeps what waits while a page about maintenance answers in the server's place", async () => {
  const till = await open();
  await till.signIn("ana@example.com");
  interceptor = () => [200, "<html>Maintenance</html>", { "content-type": "text/html" }];
  sell(till, "Un");
  await till.connection.getState().processOfflineQueue();
  till.watchServer();
  await vi.waitFor(() => expect(till.connection.getState().isServerReachable).toBe(false));
  expect([till.connection.getState().offlineQueue.length, till.connection.getState().rejectedOfflineOrders]).toEqual([
    1,
    [],
  ]);
  interceptor = () => undefined;
  globalThis.dispatchEvent(new Event("focus"));
  await vi.waitFor(() => expect(isEmpty(till)).toBe(true));
  await expectArrived(["Un"]);
});

it("sends what the server has put off as soon as the device's clock was set back", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const till = await open();
  await till.signIn("ana@example.com");
  sell(till, "Un");
  interceptor = (url) => (url === "/api/orders" ? [429, {}, { "retry-after": "120" }] : undefined);
  await till.connection.getState().processOfflineQueue();
  interceptor = () => undefined;
  vi.setSystemTime(Date.now() - 3_600_000);
  await till.connection.getState().processOfflineQueue();
  expect(isEmpty(till)).toBe(true);
});

it("sells on beside its own server on a computer without any network, and notices at once when the server is gone", async () => {
  vi.spyOn(globalThis.navigator, "onLine", "get").mockReturnValue(false);
  const till = await open();
  await till.signIn("ana@example.com");
  till.connection.getState().markServerUnreachable();
  till.watchServer();
  await vi.waitFor(() => expect(till.connection.getState().isServerReachable).toBe(true));
  backEnd.faults.dropAnswer = () => true;
  globalThis.dispatchEvent(new Event("offline"));
  await vi.waitFor(() => expect(till.connection.getState().isServerReachable).toBe(false));
  vi.restoreAllMocks();
});

it("leaves the till's work to the till's own window", async () => {
  const till = await open();
  await till.signIn("ana@example.com");
  sell(till, "Un");
  globalThis.location.hash = "#/display";
  till.watchServer();
  await till.connection.getState().processOfflineQueue();
  expect(requests).toBe(0);
  globalThis.location.hash = "";
});

/** A small generator of its own, so that a failing run can be repeated. */
const random = (seed: number) => () => {
  seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0;
  return seed / 2 ** 32;
};

it("loses, doubles and swaps none of some hundred sales among lost answers, restarts and reloads", async () => {
  const next = random(20_260_401);
  let tills = [await open()];
  await tills[0]?.signIn("ana@example.com");
  tills.push(await open());
  for (const till of tills) till.watchServer();
  let lost = 0;
  backEnd.faults.dropAnswer = ({ url }) => /orders|payments/.test(url) && next() < 0.12 && ++lost > 0;
  const names: string[] = [];

  for (let turn = 0; turn < 160; turn += 1) {
    const index = next() < 0.5 ? 0 : 1;
    const till = tills[index] as TillWindow;
    names.push(`Vente ${turn}`);
    sell(till, `Vente ${turn}`);
    const chance = next();
    if (chance < 0.04) await backEnd.restart();
    else if (chance < 0.1) {
      const reloaded = await reload(till);
      reloaded.watchServer();
      tills = tills.map((other) => (other === till ? reloaded : other));
    } else if (chance < 0.6) await new Promise((resolve) => setTimeout(resolve, next() * 40));
    if (chance > 0.9) globalThis.dispatchEvent(new Event("focus"));
  }

  await vi.waitFor(
    () => {
      if (JSON.parse(localStorage.getItem("caisse_offline_queue") ?? "[]").length < 10)
        backEnd.faults.dropAnswer = () => false;
      globalThis.dispatchEvent(new Event("focus"));
      expect(localStorage.getItem("caisse_offline_queue")).toBe("[]");
    },
    { timeout: 60_000, interval: 500 },
  );
  expect(lost).toBeGreaterThan(10);
  await expectArrived(names);
}, 120_000);
