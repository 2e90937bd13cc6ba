import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR, KIOSQUE } from "../demo/signIn";
import type { Row } from "../kernel/row";
import { startTestServer, type TestServer } from "../testing/testServer";

interface Route {
  method: string;
  url: string;
}

let server: TestServer;
const routes: Route[] = [];

beforeAll(async () => {
  server = await startTestServer({
    demo: "full",
    extend: (app) => {
      app.addHook("onRoute", ({ method, url }) => {
        if (method !== "HEAD") routes.push({ method: String(method), url });
      });
    },
  });
}, 60_000);
afterAll(() => server.dispose());

const call = ({ method, url }: Route, id: string, token?: string, body?: object) =>
  fetch(server.url + url.replaceAll(/:\w+/g, id), {
    method,
    headers: {
      ...(token ? { authorization: `Bearer ${token}` } : {}),
      ...(method === "GET" ? {} : { "content-type": "application/json" }),
    },
    ...(method === "GET" ? {} : { body: JSON.stringify(body ?? {}) }),
  });

it("asks for a session everywhere but where nobody can have one yet", async () => {
  const open: string[] = [];
  for (const route of routes) if ((await call(route, "x")).status !== 401) open.push(`${route.method} ${route.url}`);
  expect(open.sort()).toEqual([
    "GET /api/menu/:restaurantId",
    "GET /api/menu/:restaurantId/upsell",
    "GET /health",
    "GET /uploads/:name",
    "POST /api/auth/forgot-password",
    "POST /api/auth/login",
    "POST /api/client-errors",
  ]);
});

/** Something for every field that an endpoint insists on, so that none refuses the call for its form. */
const ANYTHING = {
  name: "x",
  reason: "essai",
  email: "x@y.example",
  method: "CASH",
  amount: 1,
  quantity: 1,
  points: 1,
  tip: 0,
  covers: 2,
  total: 0,
  seats: 2,
  version: 1,
  x: 0,
  y: 0,
  width: 10,
  height: 10,
  rotation: 0,
  status: "READY",
  shape: "rect",
  kind: "wall",
  scope: "ALL",
  discountPercent: 5,
  stackable: true,
  active: true,
  consentGiven: true,
  isVisible: true,
  priceOverride: null,
  discount: null,
  granted: [],
  revoked: [],
  items: [],
  productIds: [],
  categoryIds: [],
  itemIds: [],
  suggestedProductIds: ["x"],
  settings: {},
  openedAt: "",
  deviceId: "x",
};

const ANYTHING_ELSE: ReadonlyArray<readonly [url: string, fields: object]> = [
  ["/floor/", { points: null }],
  ["/reservations/", { status: "SEATED" }],
  [
    "/table-bills/",
    { orderIds: ["x"], lines: [], eventId: "x", type: "x", toName: "x", paidAmount: 0, toTableId: "x" },
  ],
  ["/waiter/", { idempotencyKey: "x", items: [{ productId: "x", quantity: 1 }] }],
  ["/kiosks/", { cardPayment: false }],
  [
    "/kiosk-profiles/",
    {
      hoursFrom: null,
      hoursTo: null,
      serviceModes: { dineIn: true, takeaway: true },
      hiddenCategoryIds: [],
      flow: { upsell: true, loyalty: true },
      kioskIds: [],
    },
  ],
  ["/stock/", { type: "IN", quantity: 1, supplierId: null }],
  ["/formulas/", { kind: "FIXED_PRICE", groups: [{ role: "COMPONENT", name: "x", quantity: 1 }] }],
];

it("keeps the restaurants apart, whichever ids a call names", async () => {
  const { sessions, store } = server.context;
  const stranger = sessions.open(KIOSQUE.id, sessions.accounts.get(KIOSQUE.id, "adele"));
  const everything = () =>
    store.db
      .prepare("SELECT kind, id, body FROM records WHERE restaurant_id = ? ORDER BY kind, id")
      .all(COMPTOIR.id) as Row[];
  const before = everything();
  const ids = new Map(before.map(({ kind, id }) => [kind, String(id)]));
  const answered = new Set<string>();

  for (const route of routes.filter(({ url }) => url.includes(":") && !url.startsWith("/api/menu/"))) {
    const more = ANYTHING_ELSE.find(([url]) => route.url.includes(url))?.[1];

    for (const id of ids.values()) {
      const { status } = await call(route, encodeURIComponent(id), stranger, {
        ...ANYTHING,
        orderId: id,
        customerId: id,
        productId: id,
        categoryId: id,
        ...more,
      });

      if (status !== 404) answered.add(`${route.method} ${route.url} ${status}`);
    }
  }

  // Deleting what is not there is done already; a till's settings are its own; an unknown credit note is not valid.
  expect([...answered].filter((answer) => !answer.startsWith("DELETE")).sort()).toEqual([
    "GET /api/admin/credit-notes/:code/validate 200",
    "GET /api/device/settings/:deviceId 200",
    "POST /api/admin/tpe/payment/:requestId/lookup 200",
    "PUT /api/device/settings/:deviceId 200",
  ]);
  expect(everything()).toEqual(before);
}, 60_000);
