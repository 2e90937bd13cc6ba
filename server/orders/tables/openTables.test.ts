import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { COMPTOIR } from "../../demo/signIn";
import { kinds } from "../../model";
import { type DemoClient, demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";
import { Desk } from "../rights/desk";
import { openTableOf } from "./openTables";

/** A table is open on one till. Another one can go on with it, and nothing that either of them knew is lost. */

let server: TestServer;
let bar: DemoClient;
beforeAll(async () => {
  server = await startTestServer();
  bar = demoClient(server, "claire");
});
afterAll(() => server.dispose());

const openNow = (orderId: string) => {
  const { store, now } = server.context;

  return openTableOf(
    new Desk({ store, kinds: kinds(store), restaurantId: COMPTOIR.id, now: now(), actor: null, emit: () => undefined }),
    orderId,
  );
};

const table = (tableId: string, more: object = {}) => {
  const session = { tableId, openedAt: "2026-05-01T12:00:00.000Z", items: [{ id: "line", name: "Soupe" }] };

  return {
    sessionId: `visit-${tableId}`,
    joinedIds: [],
    tableId,
    tableName: tableId,
    revision: 1,
    status: "OPEN",
    covers: 2,
    openedAt: session.openedAt,
    orderIds: [],
    taken: 0,
    left: 8.9,
    session,
    ...more,
  };
};

async function tell(deviceId: string, body: object) {
  const { status, body: answer } = await bar("PUT", "/api/admin/table-holds", {
    deviceId,
    tables: [],
    closed: [],
    known: [],
    givenUp: [],
    received: [],
    revision: 0,
    ...body,
  });

  expect(status).toBe(200);
  return answer.data;
}

const take = (deviceId: string, fromDeviceId: string, tableId: string) =>
  bar("POST", "/api/admin/table-holds/take", { deviceId, fromDeviceId, tableId });

async function order(productId: string): Promise<string> {
  const { body } = await bar("POST", "/api/orders", {
    restaurantId: COMPTOIR.id,
    type: "DINE_IN",
    items: [{ productId, quantity: 1 }],
  });

  return body.order?.id ?? body.id;
}

it("knows which table an order is open at, and spreads what was taken over its orders as the settlement does", async () => {
  const [soup, salmon] = [await order("soupe-oignon"), await order("saumon")];
  await tell("bar", { tables: [table("t1", { orderIds: [soup, salmon], taken: 10, revision: 5 })] });
  expect([openNow(soup), openNow(salmon)]).toEqual([
    { tableId: "t1", tableName: "t1", deviceId: "bar", taken: 8.9 },
    expect.objectContaining({ taken: 1.1 }),
  ]);
  // An older state that was under way for long.
  await tell("bar", { tables: [table("t1", { orderIds: [soup], revision: 4 })] });
  expect(openNow(salmon)).toMatchObject({ taken: 1.1 });
  await tell("bar", { closed: ["visit-t1"] });
  expect(openNow(soup)).toBeUndefined();
});

it("brings no table back whose guests have left, when a call of before was under way for long", async () => {
  const soup = await order("soupe-oignon");
  const open = (revision: number) =>
    tell("cellar", { revision, tables: [table("t9", { orderIds: [soup], revision })] });

  await open(5);
  await tell("cellar", { revision: 7, closed: ["visit-t9"] });
  await open(6);
  expect([openNow(soup), (await tell("cellar", { revision: 8 })).yours]).toEqual([undefined, []]);
});

it("hands a table over once, whatever answers are lost, and brings the new till what only the former one knew", async () => {
  await tell("bar", { tables: [table("t2")] });
  const first = await take("terrace", "bar", "t2");
  expect(first.body.data.session).toMatchObject({ tableId: "t2", items: [{ name: "Soupe" }] });
  expect((await take("terrace", "bar", "t2")).body.data).toEqual(first.body.data);
  // The answer was lost for good: the till hears all the same that the table is its own.
  expect((await tell("terrace", {})).yours).toEqual([first.body.data]);
  expect((await take("third", "bar", "t2")).status).toBe(404);

  const late = await tell("bar", { tables: [table("t2", { taken: 8.9, revision: 9 })] });
  expect(late.takenOver).toEqual([{ sessionId: "visit-t2", by: expect.any(String), session: first.body.data.session }]);
  const givenUp = [
    {
      id: "rest-1",
      sessionId: "visit-t2",
      tableName: "t2",
      rest: { payments: [{ legs: [{ method: "CASH", amount: 8.9 }] }] },
    },
  ];

  expect((await tell("bar", { givenUp })).rests).toEqual([]);
  const known = ["visit-t2"];
  const told = await tell("terrace", { known });
  expect(told.rests).toEqual([expect.objectContaining({ id: "rest-1", rest: givenUp[0]?.rest })]);
  await tell("terrace", { known, received: ["rest-1"] });
  // Sent again after a lost answer, it is not there twice.
  await tell("bar", { givenUp });
  expect((await tell("terrace", { known })).rests).toEqual([]);
});

it("gives the money back to the till that took it when the table is over by then", async () => {
  await tell("bar", { tables: [table("t3")] });
  await take("terrace", "bar", "t3");
  await tell("terrace", { closed: ["visit-t3"] });
  const { rests } = await tell("bar", {
    givenUp: [{ id: "rest-2", sessionId: "visit-t3", tableName: "t3", rest: { amountPaid: 5 } }],
  });

  expect(rests).toEqual([expect.objectContaining({ id: "rest-2", tableName: "t3" })]);
});

it("leaves a copied device no second claim to its original's tables", async () => {
  await tell("bar", { tables: [table("t4")] });
  expect((await tell("copy", { tables: [table("t4")] })).takenOver).toHaveLength(1);
  expect(
    (await bar("GET", "/api/admin/table-holds")).body.data.filter(
      ({ tableId }: { tableId: string }) => tableId === "t4",
    ),
  ).toMatchObject([{ deviceId: "bar", left: 8.9, taken: 0 }]);
});

it("lets the next till collect what was granted at the table, and shows no phone number to who may not see customers", async () => {
  const cashier = (deviceId: string) => demoClient(server, "hugo", deviceId);
  await bar("PUT", "/api/admin/team/members/hugo/permissions", {
    granted: [],
    revoked: ["view_customers", "apply_discount"],
  });
  const soup = await order("soupe-oignon");

  const tables = (openedAt: string, discount?: object) => {
    const phone = "06 11 22 33 44";
    const session = {
      tableId: "t5",
      openedAt,
      items: [],
      discount,
      customer: { name: phone, phone },
      loyaltyShares: [{ id: "share", shareKey: "tbl:0611223344:0", phone }],
      payments: [{ id: "part", loyalty: { phone } }],
    };

    return { tables: [table("t5", { openedAt, orderIds: [soup], session })] };
  };

  const now = server.context.now().toISOString();
  const tellAs = (by: DemoClient, deviceId: string, body: object) =>
    by("PUT", "/api/admin/table-holds", {
      deviceId,
      tables: [],
      closed: [],
      known: [],
      givenUp: [],
      received: [],
      revision: 0,
      ...body,
    });
  const granted = { type: "percent", value: 10, grantedBy: "claire" };
  const discount = (by: DemoClient) => by("PATCH", `/api/orders/${soup}/discount`, { discount: granted });

  const second = cashier("second");
  expect((await discount(second)).status).toBe(403);
  // The second till claims that she granted the discount, but she has never signed in there, and the table was never at
  // another till.
  await tellAs(second, "second", tables(now, granted));
  expect((await discount(second)).status).toBe(403);
  await tellAs(second, "second", { closed: ["visit-t5"] });

  await tellAs(demoClient(server, "claire", "first"), "first", tables(now, granted));
  const taken = await second("POST", "/api/admin/table-holds/take", {
    deviceId: "second",
    fromDeviceId: "first",
    tableId: "t5",
  });

  expect(taken.status).toBe(200);
  expect(JSON.stringify(taken.body).replace(/\D/g, "")).not.toContain("0611223344");
  await tellAs(second, "second", {
    tables: [table("t5", { openedAt: now, orderIds: [soup], revision: 2, session: taken.body.data.session })],
  });
  expect((await discount(second)).status).toBe(200);
  expect(
    (
      await demoClient(server, "claire", "third")("POST", "/api/admin/table-holds/take", {
        deviceId: "third",
        fromDeviceId: "second",
        tableId: "t5",
      })
    ).body.data.session,
  ).toMatchObject({ customer: { phone: "06 11 22 33 44" }, discount: granted });
});

it("reads the open tables once for a whole list of orders: the board of a full evening would keep every till waiting", async () => {
  for (const dish of ["soupe-oignon", "saumon", "cola"]) await order(dish);
  const read = vi.spyOn(server.context.store, "kind");

  for (const list of ["/api/admin/kds/active", "/api/admin/orders?status=ACTIVE"]) {
    read.mockClear();
    expect((await bar("GET", list)).body.orders.length).toBeGreaterThan(2);
    expect(read.mock.calls.filter(([kind]) => kind === "table-hold")).toHaveLength(1);
  }

  read.mockRestore();
});

it("lets a member speak only for the till at which they signed in, and for a copied one until somebody signs in there", async () => {
  const PATH = "/api/admin/table-holds";
  const put = async (by: DemoClient, deviceId: string, body: object) =>
    (
      await by("PUT", PATH, {
        deviceId,
        tables: [],
        closed: [],
        known: [],
        givenUp: [],
        received: [],
        revision: 0,
        ...body,
      })
    ).status;
  const [own, other] = [demoClient(server, "lea", "patio"), demoClient(server, "hugo", "garden")];
  expect(await put(own, "patio", { tables: [table("t20")] })).toBe(200);

  for (const stranger of [other, demoClient(server, "hugo")]) {
    expect(await put(stranger, "patio", { tables: [table("t20", { revision: 9, left: 0 })] })).toBe(403);
    expect(await put(stranger, "patio", { closed: ["visit-t20"] })).toBe(403);
    expect(
      (await stranger("POST", `${PATH}/take`, { deviceId: "patio", fromDeviceId: "patio", tableId: "t20" })).status,
    ).toBe(403);
  }

  expect((await own("GET", PATH)).body.data).toContainEqual(
    expect.objectContaining({ tableId: "t20", deviceId: "patio", left: 8.9 }),
  );

  // A copy of the patio's till has its session, and has taken an id of its own.
  expect(await put(own, "copy", { tables: [table("t21")] })).toBe(403);
  await own("POST", "/api/device/heartbeat", {
    type: "CAISSE",
    identifier: "copy",
    name: "Copie",
    platform: "web",
    appVersion: "1",
  });
  expect(await put(own, "copy", { tables: [table("t21")] })).toBe(200);
  const signedInThere = demoClient(server, "karim", "copy");
  expect([await put(own, "copy", {}), await put(signedInThere, "copy", {})]).toEqual([403, 200]);
});
