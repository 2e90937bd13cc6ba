import { io } from "socket.io-client";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer({ allowedOrigins: ["https://caisse.example"] });
});
afterAll(() => server.dispose());

const post = (path: string, body: string, headers: Record<string, string> = {}) =>
  fetch(server.url + path, { method: "POST", headers: { "content-type": "application/json", ...headers }, body });

it("answers its health, and survives a restart on the same port", async () => {
  expect(await (await fetch(`${server.url}/health`)).json()).toMatchObject({
    status: "ok",
    db: "connected",
    checks: { disk: { ok: true } },
  });
  await server.restart();
  expect((await fetch(`${server.url}/health`)).status).toBe(200);
});

it("loses an answer when told to", async () => {
  server.faults.dropAnswer = ({ url }) => url === "/health";
  await expect(fetch(`${server.url}/health`)).rejects.toThrow();
  server.faults.dropAnswer = () => false;
});

it("reads nothing of a stranger's request, and no more than a till has to say", async () => {
  const parse = vi.spyOn(JSON, "parse");
  const long = JSON.stringify({ items: "x".repeat(3_000_000) });
  expect((await post("/api/orders", long)).status).toBe(401);
  expect((await post("/api/orders", long, { authorization: "Bearer nobody" })).status).toBe(401);
  for (const url of ["/api/auth/login", "/api/nowhere", "/health"]) expect((await post(url, long)).status).toBe(413);
  const { token } = demoClient(server);
  expect((await post("/api/orders", long, { authorization: `Bearer ${token}` })).status).toBe(413);
  expect(parse.mock.calls.filter(([text]) => String(text).length > 100_000)).toEqual([]);
  parse.mockRestore();

  const nested = `{"restaurantId":"x","items":[{"productId":"p","quantity":1,"selectedOptions":[${'{"id":"o","subOptions":['.repeat(5000)}${"]}".repeat(5000)}]}]}`;
  expect((await post("/api/orders", nested, { authorization: `Bearer ${token}` })).status).toBe(400);
});

it("goes on answering while passwords are tried, and shuts out the device that tries them", async () => {
  const statuses = await Promise.all(
    Array.from(
      { length: 40 },
      async (_, index) =>
        (await post("/api/auth/login", JSON.stringify({ email: `m${index}@comptoir.example`, password: "guess" })))
          .status,
    ),
  );

  expect(statuses.filter((status) => status === 401)).toHaveLength(30);
  expect(statuses.filter((status) => status === 429)).toHaveLength(10);
});

it("answers pages of the till, and no other website", async () => {
  const health = (origin: string) => fetch(`${server.url}/health`, { headers: { origin } });
  const allowed = [server.url, "http://localhost:5173", "https://caisse.example"];
  for (const origin of allowed) expect((await health(origin)).headers.get("access-control-allow-origin")).toBe(origin);

  for (const origin of ["https://evil.example", "https://caisse.example.evil.example", "null"]) {
    const refused = await health(origin);
    expect([refused.status, refused.headers.get("access-control-allow-origin")]).toEqual([403, null]);
  }

  const connect = (origin: string) =>
    new Promise<string>((resolve) => {
      const socket = io(server.url, {
        transports: ["websocket"],
        reconnection: false,
        extraHeaders: { origin },
        auth: { token: demoClient(server).token },
      });

      const end = (how: string) => () => {
        socket.disconnect();
        resolve(how);
      };

      socket.on("connect", end("connected")).on("connect_error", end("refused"));
    });

  expect([await connect(server.url), await connect("https://evil.example")]).toEqual(["connected", "refused"]);
});

it("tells news once, and hangs up on whoever talks on the channel for listeners", async () => {
  const socket = io(server.url, {
    transports: ["websocket"],
    reconnection: false,
    auth: { token: demoClient(server).token },
  });

  await new Promise<void>((resolve) => socket.on("connect", resolve));
  const heard: string[] = [];
  socket.onAny((event: string) => heard.push(event));
  for (let index = 0; index < 1000; index++) server.context.realtime.emit(COMPTOIR.id, "menu:updated", {});
  server.context.realtime.emit(COMPTOIR.id, "last", {});
  await vi.waitFor(() => expect(heard).toContain("last"));
  expect(heard).toEqual(["menu:updated", "last"]);
  const ended = new Promise((resolve) => socket.on("disconnect", resolve));
  for (let index = 0; index < 100; index++) socket.emit("noise", "x");
  expect(await ended).toBe("io server disconnect");
});

it("gives a repeat its first answer, and nothing to another write under the same key", async () => {
  const { token } = demoClient(server);
  const headers = { authorization: `Bearer ${token}`, "idempotency-key": "one" };
  const movement = (amount: number) => JSON.stringify({ type: "IN", amount, reason: "Autre", deviceId: "till" });
  const first = await post("/api/admin/cash/movements", movement(5), headers);
  const repeat = await post("/api/admin/cash/movements", movement(5), headers);
  expect(await repeat.json()).toEqual(await first.json());
  const other = await post("/api/admin/cash/movements", movement(500), headers);
  expect([other.status, ((await other.json()) as { code: string }).code]).toEqual([409, "KEY_ALREADY_USED"]);

  // Nor to a colleague; but their till may ask again when somebody else is signed in there.
  const sentBy = async (memberId: string, deviceId?: string) =>
    (
      await post("/api/admin/cash/movements", movement(7), {
        authorization: `Bearer ${demoClient(server, memberId, deviceId).token}`,
        "idempotency-key": "two",
      })
    ).status;

  expect([
    await sentBy("lea", "till-1"),
    await sentBy("hugo"),
    await sentBy("hugo", "till-2"),
    await sentBy("karim", "till-1"),
  ]).toEqual([200, 409, 409, 200]);

  // A session is never an answer that somebody can ask for again.
  const signIn = (pin: string) => post("/api/auth/pin-login", JSON.stringify({ userId: "claire", pin }), headers);
  const tokens = [await signIn("1234"), await signIn("1234")].map(
    async (answer) => ((await answer.json()) as { token: string }).token,
  );

  expect(await tokens[0]).not.toBe(await tokens[1]);
});

it("says that the disk is full, loses nothing, and goes on when there is room again", async () => {
  const owner = demoClient(server);
  const { db } = server.context.store;
  const { page_count: pages } = db.prepare("PRAGMA page_count").get() as { page_count: number };
  const shown = vi.spyOn(console, "error").mockImplementation(() => {});
  db.exec(`PRAGMA max_page_count = ${pages}`);
  const sell = () =>
    owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [{ productId: "the", quantity: 1 }] });

  let refused = await sell();
  for (let tries = 0; tries < 500 && refused.status === 200; tries++) refused = await sell();
  expect([refused.status, refused.body.code]).toEqual([507, "DISK_FULL"]);
  expect((await owner("GET", "/health")).body).toMatchObject({ status: "disk-full", checks: { disk: { ok: false } } });
  expect(shown.mock.calls.flat().map(String).join()).not.toMatch(/rollback/i);
  shown.mockRestore();
  db.exec("PRAGMA max_page_count = 1073741823");
  expect((await owner("GET", "/health")).body.status).toBe("ok");
  expect((await sell()).status).toBe(200);
});

it("remembers answers by days of trade, whatever year a wrong clock wrote on one of them", async () => {
  const { store } = server.context;
  const day = (index: number) => new Date(Date.parse("2026-01-01T10:00:00Z") + index * 86_400_000);
  const givenTo = { memberId: "claire", content: "" };
  store.db.exec("DELETE FROM answers");
  for (let index = 0; index < 100; index++) store.remember(COMPTOIR.id, `key-${index}`, givenTo, 200, {}, day(index));
  store.remember(COMPTOIR.id, "key-ahead", givenTo, 200, {}, new Date("2027-06-01T10:00:00Z"));
  await server.restart();
  const known = (key: string) => server.context.store.recall(COMPTOIR.id, key) !== undefined;
  expect([known("key-99"), known("key-11"), known("key-10"), known("key-ahead")]).toEqual([true, true, false, true]);
});
