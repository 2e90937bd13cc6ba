import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { z } from "zod";
import { PERMISSION_KEYS } from "@/core/permissions/catalogue";
import { COMPTOIR, KIOSQUE } from "../demo/signIn";
import type { Row } from "../kernel/row";
import { runDailyRestock } from "../menu/dailyRestock";
import { kinds } from "../model";
import { demoClient } from "../testing/demoClient";
import { ENDPOINT_RIGHTS } from "../testing/endpointRights";
import { bodyWith, pathsOf, sampleBody } from "../testing/sampleBody";
import { startTestServer, type TestServer } from "../testing/testServer";

interface Route {
  method: string;
  url: string;
  body: z.ZodType | undefined;
}

let server: TestServer;
const routes: Route[] = [];
/** They ask for a secret: each try counts, and takes its time. */
const ASKS_FOR_SECRET = /\/api\/(auth|admin\/account)\//;
const writes = () => routes.filter(({ method, url }) => method !== "GET" && !ASKS_FOR_SECRET.test(url));

beforeAll(async () => {
  server = await startTestServer({
    extend: (app) => {
      app.addHook("onRoute", ({ method, url, config }) => {
        if (method !== "HEAD" && config && "body" in config)
          routes.push({ method: String(method), url, body: config.body as z.ZodType | undefined });
      });
    },
  });
}, 60_000);
afterAll(() => server.dispose());

it("asks for a right wherever something is changed, save for what a till notes by itself", async () => {
  const { accounts } = server.context.sessions;
  accounts.patch(COMPTOIR.id, "lea", { overrides: { granted: [], revoked: [...PERMISSION_KEYS] } });
  const powerless = demoClient(server, "lea");
  const allowed: string[] = [];

  for (const { method, url, body } of writes()) {
    const { status } = await powerless(method, url.replaceAll(/:\w+/g, "x"), sampleBody(body));
    if (status !== 403) allowed.push(`${method} ${url}`);
  }

  // What the table of rights says of everybody, or decides by what is sent.
  expect(allowed.filter((endpoint) => typeof ENDPOINT_RIGHTS[endpoint] !== "string")).toEqual([]);
}, 60_000);

/** Each in place of every value that a call may carry. */
const ODD = [
  null,
  "",
  -1,
  1e308,
  0.123456,
  true,
  {},
  [],
  "9999-12-31T23:59:59.999Z",
  "0002-01-01",
  "2026-02-31",
  "99:99",
  "__proto__",
  "a\u0000\uD800",
];

it("survives whatever stands in a call, and still reads everything afterwards", async () => {
  const shown = vi.spyOn(console, "error").mockImplementation(() => {});
  const owner = demoClient(server);
  const broken = new Set<string>();
  const ids = (
    server.context.store.db
      .prepare("SELECT kind, min(id) AS id FROM records WHERE restaurant_id = ? GROUP BY kind")
      .all(COMPTOIR.id) as Row[]
  ).map(({ id }) => encodeURIComponent(String(id)));

  const ask = async (method: string, url: string, body?: object) => {
    const { status } = await owner(method, url, body);
    // 501 and 503 say that this machine lacks a service.
    if (status >= 500 && status !== 501 && status !== 503) broken.add(`${method} ${url} ${JSON.stringify(body)}`);
    return status;
  };

  for (const { method, url, body } of writes().filter((route) => route.method !== "DELETE" && route.body)) {
    const plain = sampleBody(body);
    let path = url;

    // The record that the endpoint is about, if there is one.
    for (const id of url.includes(":") ? ids : []) {
      path = url.replaceAll(/:\w+/g, id);
      if ((await ask(method, path, plain)) !== 404) break;
    }

    // What the schema refuses goes no further.
    for (const place of pathsOf(plain))
      for (const odd of ODD)
        if (body?.safeParse(bodyWith(plain, place, odd)).success) await ask(method, path, bodyWith(plain, place, odd));
  }

  for (const { url } of routes.filter(({ method }) => method === "GET")) await ask("GET", url.replaceAll(/:\w+/g, "x"));
  for (const url of [`/api/menu/${COMPTOIR.id}`, `/api/menu/${COMPTOIR.id}/upsell`]) await ask("GET", url);
  expect([...broken]).toEqual([]);
  shown.mockRestore();
}, 300_000);

/** What ids inside bodies name. */
const NAMED = [
  "product",
  "category",
  "customer",
  "customer-group",
  "floor-table",
  "floor-room",
  "option-group",
  "option-catalog",
  "supplier",
  "order",
  "kiosk",
  "account",
];

it("gives nothing of another restaurant to ids inside a call", async () => {
  const { sessions, store } = server.context;
  const token = sessions.open(KIOSQUE.id, sessions.accounts.get(KIOSQUE.id, "adele"));

  const call = async (method: string, url: string, body: object) => {
    const answer = await fetch(server.url + url, {
      method,
      headers: { authorization: `Bearer ${token}`, "content-type": "application/json" },
      body: JSON.stringify(body),
    });

    return { status: answer.status, text: await answer.text() };
  };

  await call("POST", "/api/orders", {
    restaurantId: KIOSQUE.id,
    items: [],
    customItems: [{ name: "x", price: 1, quantity: 1 }],
  });
  // Nobody else has these ids, nor this name.
  for (const kind of NAMED)
    store.db
      .prepare(
        "INSERT INTO records SELECT restaurant_id, kind, 'foreign-' || kind, 'foreign-' || kind, state, at, json_set(body, '$.id', 'foreign-' || kind, '$.name', 'Zanzibar', '$.customerName', 'Zanzibar') FROM records WHERE restaurant_id = ? AND kind = ? LIMIT 1",
      )
      .run(COMPTOIR.id, kind);
  // It writes down each new day within the first minute, which a slow machine needs for this.
  runDailyRestock(server.context, kinds(store));
  const theirs = () =>
    store.db.prepare("SELECT kind, id, body FROM records WHERE restaurant_id = ? ORDER BY kind, id").all(COMPTOIR.id);
  const before = theirs();
  const own = (
    store.db
      .prepare("SELECT kind, max(id) AS id FROM records WHERE restaurant_id = ? GROUP BY kind")
      .all(KIOSQUE.id) as Row[]
  ).map(({ id }) => encodeURIComponent(String(id)));
  const told: string[] = [];

  for (const { method, url, body } of writes().filter((route) => route.method !== "DELETE" && route.body)) {
    const plain = sampleBody(body);
    const places = pathsOf(plain).filter(
      (place) =>
        /Ids?$/.test(String(place.findLast((key) => typeof key === "string"))) &&
        typeof place.reduce<unknown>((value, key) => (value as Record<string | number, unknown>)[key], plain) ===
          "string",
    );

    if (places.length === 0) continue;

    for (const kind of NAMED) {
      const foreign = places.reduce(
        (whole, place) => bodyWith(whole, place, place.at(-1) === "restaurantId" ? KIOSQUE.id : `foreign-${kind}`),
        plain,
      );

      for (const id of url.includes(":") ? own : [""]) {
        const { text } = await call(method, url.replaceAll(/:\w+/g, id), foreign);
        if (text.includes("Zanzibar")) told.push(`${method} ${url} ${kind}`);
      }
    }
  }

  expect(told).toEqual([]);
  expect(theirs()).toEqual(before);
}, 300_000);
