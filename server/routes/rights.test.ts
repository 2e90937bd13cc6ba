/*
 * Checks over HTTP who may do what, on one test server shared by all tests. Most tests first
 * narrow two accounts to chosen rights with grantOnly, then compare what those accounts get with
 * what the owner gets. The body schemas gathered while the routes are registered serve twice: to
 * check that the table of rights is complete, and to build sample requests for it. Rights, stored
 * data and the clock carry over from one test to the next, so each test sets the rights it relies
 * on.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { z } from "zod";
import { DEFAULT_ROLE_PERMISSIONS, PERMISSION_KEYS, type PermissionKey } from "@/core/permissions/catalogue";
import { cashKinds } from "../cash/records";
import { COMPTOIR, demoPassword } from "../demo/signIn";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { ANYBODY, BY_CONTENT, ENDPOINT_RIGHTS, type Needs } from "../testing/endpointRights";
import { sampleBody } from "../testing/sampleBody";
import { startTestServer, type TestServer } from "../testing/testServer";

/**
 * The server reads its time from here, so a test can let hours pass by adding milliseconds.
 */
let clock = Date.parse("2026-03-03T09:00:00Z");
let server: TestServer;
let owner: DemoClient;
let cashier: DemoClient;
const bodies = new Map<string, z.ZodType | undefined>();

beforeAll(async () => {
  server = await startTestServer({
    now: () => new Date(clock),
    extend: (app) => {
      // The hook sees only routes registered after it, which is why it is put in through extend
      // while the server is being built. Keys have the form "POST /api/orders", the same as in
      // ENDPOINT_RIGHTS.
      app.addHook("onRoute", ({ method, url, config }) => {
        if (!["GET", "HEAD"].includes(String(method)))
          bodies.set(`${String(method)} ${url}`, (config as { body?: z.ZodType } | undefined)?.body);
      });
    },
  });
  owner = demoClient(server);
  // The till is named because some rights depend on it: settings of till-1 are this client's own,
  // those of till-2 are not.
  cashier = demoClient(server, "lea", "till-1");
}, 60_000);
afterAll(() => server.dispose());

/** Whatever their roles give, the cashier and the manager hold these rights and no others. */
function grantOnly(...granted: readonly PermissionKey[]): void {
  // Every key goes into exactly one of the two lists. Leaving a right out of both would let the
  // role decide, and a test could pass or fail because of the role's defaults.
  const overrides = { granted: [...granted], revoked: PERMISSION_KEYS.filter((key) => !granted.includes(key)) };
  for (const id of ["lea", "karim"]) server.context.sessions.accounts.patch(COMPTOIR.id, id, { overrides });
}

const allBut = (keys: readonly PermissionKey[]) => PERMISSION_KEYS.filter((key) => !keys.includes(key));

it("has a line in the table for every endpoint that changes something", () => {
  // Both sides are sorted and compared whole, so a new endpoint without a line fails, and so does
  // a line whose endpoint is gone.
  expect([...bodies.keys()].sort()).toEqual(Object.keys(ENDPOINT_RIGHTS).sort());
});

describe("where the right depends on what is sent", () => {
  // These start empty and are filled before each case. The cases therefore give their request as a
  // function: built at once, its address would contain an empty id.
  const ids = { order: "", opened: "", paid: "", bill: "", line: "", drawer: "" };
  const items = [{ productId: "expresso", quantity: 1 }];
  const newOrder = (more: object = {}) => ({ restaurantId: COMPTOIR.id, items, ...more });
  const order = async () => (await owner("POST", "/api/orders", newOrder())).body.order;
  beforeEach(async () => {
    // Three orders in three states: the first has no payment begun, the second has one begun but
    // not confirmed, and the third is paid. Each case can then pick the state that its endpoint
    // needs.
    const [open, opened, paid] = [await order(), await order(), await order()];
    for (const { id: orderId } of [opened, paid]) await owner("POST", "/api/payments/counter", { orderId });
    await owner("POST", "/api/payments/counter/confirm", { orderId: paid.id, paymentMethod: "CASH" });
    const { bill } = (await owner("POST", "/api/waiter/bills", { tableName: `T${open.displayOrderNumber}` })).body.data;
    // The drawer is named after an order just made, so each case opens one of its own rather than
    // meeting the one opened for the case before.
    const opening = { openingFloat: 0, deviceId: `drawer-${open.id}` };
    const { openedAt: drawer } = (await owner("POST", "/api/admin/cash/open", opening)).body;
    Object.assign(ids, {
      order: open.id,
      opened: opened.id,
      paid: paid.id,
      bill: bill.id,
      line: open.items[0].id,
      drawer,
    });
  });

  type Request = readonly [endpoint: string, body?: object];
  /** All of these rights together, and not without any one of them. */
  const CASES: ReadonlyArray<readonly [what: string, request: () => Request, needs: readonly PermissionKey[]]> = [
    ["an order", () => ["POST /api/orders", newOrder()], ["process_payment"]],
    ["an order to be paid later", () => ["POST /api/orders", newOrder({ paymentDeferred: true })], ["defer_payment"]],
    [
      "a free price",
      () => ["POST /api/orders", newOrder({ customItems: [{ name: "x", price: 1, quantity: 1 }] })],
      ["process_payment", "open_item"],
    ],
    [
      "an order with a discount",
      () => ["POST /api/orders", newOrder({ discount: { type: "percent", value: 10 } })],
      ["process_payment", "apply_discount"],
    ],
    [
      "an order given away",
      () => ["POST /api/orders", newOrder({ discount: { type: "percent", value: 100 } })],
      ["process_payment", "apply_discount", "offer_item"],
    ],
    [
      "a dish with a discount",
      () => ["POST /api/orders", newOrder({ items: [{ ...items[0], lineDiscount: { type: "percent", value: 10 } }] })],
      ["process_payment", "apply_discount"],
    ],
    [
      "a dish given away",
      () => ["POST /api/orders", newOrder({ items: [{ ...items[0], lineDiscount: { type: "free" } }] })],
      ["process_payment", "offer_item"],
    ],
    ["a payment", () => ["POST /api/payments/counter", { orderId: ids.order }], ["process_payment"]],
    [
      "money taken",
      () => ["POST /api/payments/counter/confirm", { orderId: ids.opened, paymentMethod: "CASH" }],
      ["process_payment"],
    ],
    [
      "a discount afterwards",
      () => [`PATCH /api/orders/${ids.order}/discount`, { discount: { type: "percent", value: 10 } }],
      ["manage_tables", "apply_discount"],
    ],
    [
      "a dish discounted afterwards",
      () => [`PATCH /api/orders/${ids.order}/items/${ids.line}/discount`, { discount: { type: "percent", value: 10 } }],
      ["manage_tables", "apply_discount"],
    ],
    [
      "a paid order changed",
      () => [`PATCH /api/orders/${ids.paid}/adjust`, { add: items }],
      ["manage_tables", "edit_order"],
    ],
    [
      "an order moved to the cancelled ones",
      () => [`PUT /api/admin/kds/${ids.order}/status`, { status: "CANCELLED" }],
      ["manage_tables", "cancel_order"],
    ],
    [
      "a waiter's discount before the first order",
      () => [`PATCH /api/waiter/bills/${ids.bill}`, { discount: { type: "percent", value: 10 } }],
      ["manage_tables", "apply_discount"],
    ],
    [
      "a waiter's discount as an amount",
      () => [`PATCH /api/waiter/bills/${ids.bill}`, { discount: { type: "amount", value: 5 } }],
      ["manage_tables", "apply_discount"],
    ],
    [
      "a waiter's gift",
      () => [`PATCH /api/waiter/bills/${ids.bill}`, { discount: { type: "percent", value: 100 } }],
      ["manage_tables", "apply_discount", "offer_item"],
    ],
    [
      "a waiter's discount that leaves nothing to pay",
      () => [`PATCH /api/waiter/bills/${ids.bill}`, { discount: { type: "percent", value: 99.999 } }],
      ["manage_tables", "apply_discount", "offer_item"],
    ],
    [
      "the drawer opened by hand",
      () => ["POST /api/admin/cash/drawer-open", { reason: "x", source: "MANUAL" }],
      ["open_drawer"],
    ],
    [
      "the drawer opened by a payment",
      () => ["POST /api/admin/cash/drawer-open", { reason: "x", source: "CASH_PAYMENT" }],
      [],
    ],
    [
      "the drawer of another till counted",
      () => ["POST /api/admin/cash/open", { openingFloat: 0, deviceId: `till-${ids.order}` }],
      ["close_cash_session"],
    ],
    ["this till's own settings", () => ["PUT /api/device/settings/till-1", { settings: {} }], []],
    ["another till's settings", () => ["PUT /api/device/settings/till-2", { settings: {} }], ["manage_printers"]],
    [
      "a feature of the restaurant",
      () => ["PUT /api/admin/settings/business-features", { features: { kds: true } }],
      ["access_settings"],
    ],
    [
      "the board's own switch",
      () => ["PUT /api/admin/settings/business-features", { features: { autoPreparation: true } }],
      ["process_payment"],
    ],
    [
      "the rights of the cashiers",
      () => ["PUT /api/admin/team/role-permissions", { ...DEFAULT_ROLE_PERMISSIONS, CASHIER: [] }],
      ["manage_roles"],
    ],
    // What is read, so that every right of the grid holds somewhere.
    ["the history", () => ["GET /api/admin/orders"], ["view_history"]],
    ["the trace of an order", () => [`GET /api/admin/orders/${ids.order}/trace`], ["view_activity_log"]],
    ["the statistics", () => ["GET /api/admin/stats?from=2026-01-01&to=2026-01-02"], ["access_stats"]],
    ["the journal for the tax office", () => ["GET /api/admin/fiscal/export"], ["fiscal_exports"]],
    ["the delivery platform", () => ["GET /api/delivery/admin/config"], ["manage_integrations"]],
    ["the customers", () => ["GET /api/admin/customers"], ["view_customers"]],
    [
      "what was put into the drawer",
      () => [`GET /api/admin/cash/movements?openedAt=${ids.drawer}`],
      ["cash_movements"],
    ],
    ["the stock of ingredients", () => ["GET /api/admin/option-catalog"], ["manage_stock"]],
  ];

  // Refusals are tried first and the permitted request last, since only that one is meant to
  // change the data. An order given away needs three rights, so it is sent four times: three times
  // with one right missing, then once with all of them.
  it.each(CASES)("%s", async (_what, request, needs) => {
    const send = ([endpoint, body]: Request) => {
      const [method = "", url = ""] = endpoint.split(" ");
      return cashier(method, url, body);
    };

    // With an empty list of needs this loop does nothing, and the case only shows that the request
    // passes without any right.
    for (const missing of needs) {
      grantOnly(...needs.filter((key) => key !== missing));
      expect(await send(request()), `without ${missing}`).toMatchObject({ status: 403 });
    }

    // Exactly the listed rights are given, so a case also fails when the endpoint asks for one
    // more than the table says.
    grantOnly(...needs);
    const { status, body } = await send(request());
    // The body is given as the message, so that a failure shows the server's reason and not just a
    // number.
    expect(status, JSON.stringify(body)).toBeLessThan(300);
  });

  it("leaves no right of the grid without effect", () => {
    // A line of the table is either a marker string, which names no right, an object with anyOf,
    // or a plain list. All three are brought down to one flat list of keys.
    const inTable = Object.values(ENDPOINT_RIGHTS).flatMap((needs) =>
      typeof needs === "string" ? [] : "anyOf" in needs ? needs.anyOf : needs,
    );
    const known = new Set([...inTable, ...CASES.flatMap(([, , needs]) => needs)]);
    // A right counts as used when either the table or one of the cases names it. A key added to
    // the catalogue and to neither of them shows up here by name.
    expect(PERMISSION_KEYS.filter((key) => !known.has(key))).toEqual([]);
    const byContent = Object.keys(ENDPOINT_RIGHTS).filter((endpoint) => ENDPOINT_RIGHTS[endpoint] === BY_CONTENT);
    expect(byContent.filter((endpoint) => !CASES.some(([, request]) => request()[0] === endpoint))).toEqual([]);
  });
});

it("lets nobody with the right to manage the team touch somebody above them", async () => {
  // The cashier holds the very rights these endpoints ask for, so a refusal can only come from the
  // rank of the person concerned.
  grantOnly("manage_employees", "manage_roles", "process_payment");
  const grid = { ...DEFAULT_ROLE_PERMISSIONS, CASHIER: DEFAULT_ROLE_PERMISSIONS.CASHIER };
  // An earlier case stores a grid with no rights for cashiers. Saving this one first makes the
  // cashier's later attempt differ from the stored grid in the MANAGER row alone.
  await owner("PUT", "/api/admin/team/role-permissions", grid);
  const karim = "/api/admin/employees/karim";
  const refused = [
    await cashier("PUT", karim, { name: "K." }),
    await cashier("PUT", karim, { active: false }),
    await cashier("PUT", karim, { allowedDeviceIds: ["till-9"] }),
    await cashier("PUT", karim, { workDays: [1] }),
    await cashier("DELETE", karim),
    await cashier("PUT", "/api/admin/team/role-permissions", { ...grid, MANAGER: [] }),
  ];

  // The code is compared as well as the status, because a 403 for a missing right would otherwise
  // look the same.
  expect(refused.map(({ status, body }) => [status, body.code])).toEqual(refused.map(() => [403, "ROLE_ABOVE"]));
  // The same rights do work on hugo, which shows that the refusals above concern karim's place and
  // not the endpoint.
  expect((await cashier("PUT", "/api/admin/employees/hugo", { name: "Hugo" })).status).toBe(200);
});

it("gives no telephone number to who may not see customers", async () => {
  const contact = { customerName: "Inès", customerPhone: "0611223344", customerEmail: "ines@example.com" };
  const made = (
    await owner("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "expresso", quantity: 1 }],
      ...contact,
    })
  ).body.order;
  const customer = (
    await owner("POST", "/api/admin/customers", { name: "Inès", phone: contact.customerPhone, consentGiven: true })
  ).body.customer;

  // Neither view_customers nor manage_reservations is among these, as either of them would show
  // the contact details of a reservation. With manage_customers the cashier may change a customer
  // without being shown the number.
  grantOnly("process_payment", "view_history", "manage_customers");
  const told = [
    await cashier("PATCH", `/api/orders/${made.id}/tip`, { tip: 1 }),
    await cashier("PUT", `/api/admin/kds/${made.id}/status`, { status: "PREPARING" }),
    await cashier("PATCH", `/api/admin/orders/${made.id}/customer`, { customerId: customer.id }),
    await cashier("PUT", `/api/admin/customers/${customer.id}`, { city: "Lyon" }),
    await cashier("GET", "/api/admin/orders/export"),
    await cashier("GET", "/api/admin/reservations"),
  ];

  // This comes before the search for numbers: a refused request would contain none either, and
  // would pass for a well-kept one.
  expect(told.map(({ status }) => status)).toEqual(told.map(() => 200));
  // The last alternative matches a customerPhone holding any text, in whatever spelling, while
  // null is let through.
  expect(JSON.stringify(told)).not.toMatch(/0611223344|ines@example|"customerPhone":"/);
  // The name must still be there, so replies that lost everything about the guest do not count as
  // a success.
  expect(JSON.stringify(told)).toContain("Inès");
});

it("lets whoever serves a table seat, move and see off its guests, and change nothing else of a reservation", async () => {
  grantOnly("process_payment", "manage_tables");
  const expected = { customerName: "Inès", date: new Date().toISOString(), partySize: 2, tableId: "table-1" };
  const { id } = (await owner("POST", "/api/admin/reservations", expected)).body.data;
  const change = async (changes: object) => (await cashier("PUT", `/api/admin/reservations/${id}`, changes)).status;
  const off = { status: "COMPLETED" };

  // The calls are awaited from left to right, and each depends on the state left by the one
  // before. The reservation is still CONFIRMED for the first two, so seeing off and moving are
  // refused; seating it opens the way for both.
  expect([await change(off), await change({ tableId: "table-2" }), await change({ status: "SEATED" })]).toEqual([
    403, 403, 200,
  ]);
  // On a seated reservation the table may be changed alone. NO_SHOW is not among the statuses that
  // serving may set, even after seating.
  expect([
    await change({ tableId: "table-2" }),
    await change({ partySize: 9 }),
    await change({ status: "NO_SHOW" }),
  ]).toEqual([200, 403, 403]);
  // The same request passes once and then fails: the first makes the reservation COMPLETED, and
  // from there only seating counts as serving.
  expect([await change({ ...off, partySize: 9 }), await change(off), await change(off)]).toEqual([403, 200, 403]);
});

it("takes a discount from a colleague's name only while they have just been at that till", async () => {
  grantOnly("process_payment");
  const discounted = () =>
    cashier("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "expresso", quantity: 1 }],
      discount: { type: "percent", value: 10, grantedBy: "claire" },
    });
  const { sessions } = server.context;
  // The sessions opened below carry the cashier's own sign-in id, which ties them to one sign-in
  // as a change of person by PIN would.
  const { signInId } = sessions.read(cashier.token);
  // The team changes places by PIN.
  const signIn = (id: string, deviceId: string) =>
    void sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, id), deviceId, signInId);
  const from = clock;
  signIn("claire", "till-2");
  expect(await discounted(), "the owner is at another till").toMatchObject({
    status: 403,
    body: { message: "Remise refusée : vous n'avez pas le droit de l'accorder." },
  });
  // Claire arrives at till-1 and stays three hours before Lea takes over. Ten minutes later her
  // name is accepted, though she signed in more than three hours ago: the time runs from her
  // leaving, not from her arrival. Twenty minutes after leaving it is too late.
  clock += 60_000;
  signIn("claire", "till-1");
  clock += 3 * 3_600_000;
  signIn("lea", "till-1");
  clock += 10 * 60_000;
  const { status, body } = await discounted();
  // The order must name Claire as the one who granted the discount, although Lea's session sent
  // it.
  expect([status, body.order.discountGrantedBy]).toEqual([200, "claire"]);
  clock += 10 * 60_000;
  expect((await discounted()).status, "the owner left twenty minutes ago").toBe(403);
  // A discount at a table may be collected long after it was granted: what counts is who was here when the guests
  // ordered.
  signIn("claire", "till-1");
  // The table opens while Claire is at the till, and Lea takes over a minute later. The discount
  // is asked for two hours after the order, far beyond the limit seen above, and must still pass.
  const openedAt = new Date(clock).toISOString();
  clock += 60_000;
  signIn("lea", "till-1");
  const { order } = (
    await cashier("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "expresso", quantity: 1 }],
      table: { id: "t", openedAt },
    })
  ).body;

  clock += 2 * 3_600_000;
  expect(
    (
      await cashier("PATCH", `/api/orders/${order.id}/discount`, {
        discount: { type: "percent", value: 10, grantedBy: "claire" },
      })
    ).status,
  ).toBe(200);
  // Several hours were added, so the clock goes back to where it stood for the tests that follow.
  clock = from;
});

it("gives whoever signs in with a password and names another till neither the rights nor the name of who works there", async () => {
  grantOnly("process_payment", "cash_movements");

  // Requests are sent by hand here because several tokens for one till have to be kept apart, one
  // of them held by the same person twice over.
  const post = async (token: string, path: string, body: object) => {
    const headers = { "content-type": "application/json", authorization: `Bearer ${token}` };
    const response = await fetch(server.url + path, { method: "POST", headers, body: JSON.stringify(body) });
    return { status: response.status, body: await response.json() };
  };

  const deviceId = "till-3";
  const signIn = async (path: string, who: object, token = ""): Promise<string> =>
    (await post(token, path, { ...who, deviceId })).body.token;

  const email = "lea@comptoir.example";
  // Hugo's password opens the till, and Claire and then Lea take over from that token by PIN. The
  // last sign-in is Lea again, by password and with the same till named, but outside that chain.
  // Both of her tokens have the same rights, so differing answers can only come from how she
  // signed in.
  const till = await signIn("/api/auth/login", { email: "hugo@comptoir.example", password: demoPassword() });
  await signIn("/api/auth/pin-login", { userId: "claire", pin: "1234" }, till);
  const colleague = await signIn("/api/auth/pin-login", { userId: "lea", pin: "3456" }, till);
  const stranger = await signIn("/api/auth/login", { email, password: demoPassword() });

  const gift = { productId: "expresso", quantity: 1, lineDiscount: { type: "free", value: 0, grantedBy: "claire" } };
  const give = async (by: string) =>
    (await post(by, "/api/orders", { restaurantId: COMPTOIR.id, items: [gift] })).status;

  expect([await give(stranger), await give(colleague)]).toEqual([403, 200]);

  const moveCash = async (by: string, userId: string) => {
    const movement = { type: "OUT", amount: 5, reason: "Autre", deviceId, userId };
    const { id } = (await post(by, "/api/admin/cash/movements", movement)).body.movement;
    // The name is read from the stored movement, since the server may record somebody other than
    // the userId that was sent.
    return cashKinds(server.context.store).movements.get(COMPTOIR.id, id).userId;
  };

  // Splitting a text at a phrase gives one piece more than the phrase occurs, hence the
  // subtraction: no occurrence gives one piece and 0, one occurrence gives two pieces and 1.
  const told = async () =>
    JSON.stringify((await owner("GET", "/api/admin/cash/controls?days=1")).body).split("envoyé pour un collègue")
      .length - 1;

  // Karim never worked at this till. Claire did, and what she moved without a network may only come now.
  expect([await moveCash(colleague, "karim"), await moveCash(colleague, "claire")]).toEqual(["lea", "claire"]);
  expect(await told()).toBe(0);
  // The movement keeps Claire's name, but the owner's controls now mention it once. The movement
  // has to be sent before the count is taken, so the order within the array matters.
  expect([await moveCash(stranger, "claire"), await told()]).toEqual(["claire", 1]);
});

// Last: what everybody is allowed to do here turns the restaurant upside down.
it("opens every endpoint that changes something to those who hold its right, and to nobody else", async () => {
  const wrong: string[] = [];
  // These clients hide the outer cashier for the length of this test. Both accounts are covered by
  // grantOnly, so one call sets the rights of both.
  const [cashier, manager] = [demoClient(server, "lea"), demoClient(server, "karim")];

  for (const [endpoint, needs] of Object.entries(ENDPOINT_RIGHTS)) {
    if (needs === ANYBODY || needs === BY_CONTENT) continue;

    // A plain list means that any one of its rights is enough, and that managers and cashiers are
    // treated alike.
    const { anyOf, isForManagers = false }: Needs = "anyOf" in needs ? needs : { anyOf: needs };
    const [method = "", url = ""] = endpoint.split(" ");

    const check = async (who: string, by: DemoClient, isAllowed: boolean) => {
      // Path parameters become "x", which need not exist. A permitted request may therefore end in
      // 404 or another error.
      const { status, body } = await by(method, url.replaceAll(/:\w+/g, "x"), sampleBody(bodies.get(endpoint)));
      // Anything but 403 counts as let in. A 404 for somebody allowed compares true with true and
      // is fine; a 403 for the same person compares false with true and is noted.
      if ((status !== 403) !== isAllowed) wrong.push(`${endpoint}: ${who} gets ${status} ${JSON.stringify(body)}`);
    };

    // First everything except the accepted rights is given, which shows that no other right opens
    // the endpoint by accident. The owner's account is untouched by grantOnly and must get in all
    // the same.
    grantOnly(...allBut(anyOf));
    await check("a cashier with all other rights", cashier, false);
    await check("a manager with all other rights", manager, false);
    await check("the owner", owner, true);

    // Each accepted right is then tried by itself, since one must do without the others. Where the
    // endpoint is for managers, the cashier stays out even with the right in hand.
    for (const right of anyOf) {
      grantOnly(right);
      await check(`a cashier with ${right}`, cashier, !isForManagers);
      await check(`a manager with ${right}`, manager, true);
    }
  }

  // Deviations are gathered and compared once at the end, so a single run names every endpoint
  // that differs from the table.
  expect(wrong).toEqual([]);
}, 120_000);
