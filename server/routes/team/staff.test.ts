import { createHash, randomUUID } from "node:crypto";
import { io } from "socket.io-client";
import { afterAll, beforeAll, expect, it } from "vitest";
import { DEFAULT_ROLE_PERMISSIONS, type UserRole } from "@/core/permissions/catalogue";
import { digestSecret } from "../../kernel/secrets";
import { kinds } from "../../model";
import { startTestServer, type TestServer } from "../../testing/testServer";

const RESTAURANT = "staff-restaurant";
let clock = Date.parse("2026-03-02T10:00:00Z");
let server: TestServer;

beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(clock) });
});
afterAll(() => server.dispose());

let made = 0;

/** A member with a session of their own. */
function member(role: UserRole, pin?: string) {
  const { accounts } = server.context.sessions;
  const name = `${role}${++made}`;
  const account = accounts.create(RESTAURANT, {
    name,
    email: `${name}@example.com`.toLowerCase(),
    role,
    active: true,
    passwordDigest: digestSecret("mot de passe"),
    ...(pin ? { pinDigest: digestSecret(pin) } : {}),
    createdAt: new Date(clock).toISOString(),
  });

  return { id: account.id, token: server.context.sessions.open(RESTAURANT, account) };
}

async function call(token: string, method: string, path: string, body?: unknown) {
  const answer = await fetch(server.url + path, {
    method,
    headers: { authorization: `Bearer ${token}`, ...(body ? { "content-type": "application/json" } : {}) },
    ...(body ? { body: JSON.stringify(body) } : {}),
  });

  return { status: answer.status, body: await answer.json() };
}

it("signs a colleague in by PIN on the till's session, and shuts one member's door after five wrong tries", async () => {
  const owner = member("ADMIN", "1111");
  const cashier = member("CASHIER", "2222");
  const login = (userId: string, pin: string) =>
    call(owner.token, "POST", "/api/auth/pin-login", { userId, pin, deviceId: "till-1" });

  const right = await login(cashier.id, "2222");
  expect(right).toMatchObject({
    status: 200,
    body: { user: { id: cashier.id, role: "CASHIER", restaurantId: RESTAURANT } },
  });
  expect((await call(right.body.token, "GET", "/api/admin/team/permissions")).body.data.mine).not.toContain("refund");

  for (let i = 0; i < 5; i++)
    expect(await login(cashier.id, "0000")).toMatchObject({ status: 401, body: { code: "WRONG_PIN" } });
  expect((await login(cashier.id, "2222")).status).toBe(429);
  expect((await login(owner.id, "1111")).status).toBe(200);
  clock += 5 * 60_000;
  expect((await login(cashier.id, "2222")).status).toBe(200);

  const staff = await call(owner.token, "GET", "/api/auth/staff");
  expect(JSON.stringify(staff.body)).not.toMatch(/scrypt|Digest/);
  expect((await fetch(`${server.url}/api/auth/staff`)).status).toBe(401);
});

it("lets only somebody who may approve it, and no less than an owner for an owner, set a forgotten PIN", async () => {
  const owner = member("ADMIN", "1111");
  const manager = member("MANAGER", "3333");
  const cashier = member("CASHIER", "2222");
  const other = member("CASHIER");
  const reset = (userId: string, approverId: string, approverPin: string, newPin = "9876") =>
    call(cashier.token, "POST", "/api/auth/pin-reset", { userId, approverId, approverPin, newPin });

  expect((await reset(other.id, manager.id, "0000")).body.code).toBe("WRONG_PIN");
  expect((await reset(other.id, cashier.id, "2222")).status).toBe(403);
  expect((await reset(owner.id, manager.id, "3333")).status).toBe(403);
  expect((await reset(manager.id, manager.id, "3333")).status).toBe(403);
  expect((await reset(other.id, manager.id, "3333", "12")).status).toBe(400);
  expect((await reset(other.id, manager.id, "3333")).status).toBe(200);
  expect((await call(cashier.token, "POST", "/api/auth/pin-login", { userId: other.id, pin: "9876" })).status).toBe(
    200,
  );

  const own = (password: string) =>
    call(cashier.token, "POST", "/api/auth/pin-self", { userId: owner.id, password, newPin: "4444" });

  expect((await own("autre")).status).toBe(401);
  expect((await own("mot de passe")).status).toBe(200);
  expect((await call(cashier.token, "POST", "/api/auth/pin-login", { userId: owner.id, pin: "4444" })).status).toBe(
    200,
  );
});

it("holds a member to changed rights and to a deactivation at the very next call", async () => {
  const owner = member("ADMIN");
  const manager = member("MANAGER", "3333");
  const members = () => call(manager.token, "GET", "/api/admin/team/members");
  const rights = `/api/admin/team/members/${manager.id}/permissions`;

  expect((await members()).status).toBe(200);
  const changed = await call(owner.token, "PUT", rights, {
    granted: ["nonsense", "manage_integrations"],
    revoked: ["manage_employees"],
  });

  expect(changed.body.data.permissions).toContain("manage_integrations");
  expect(changed.body.data.permissions).not.toContain("manage_employees");
  expect((await members()).status).toBe(403);

  const manages = { granted: ["manage_roles", "manage_employees"], revoked: [] };
  await call(owner.token, "PUT", rights, manages);
  expect((await call(manager.token, "PUT", rights, { ...manages, role: "ADMIN" })).status).toBe(403);
  expect((await call(manager.token, "PUT", `/api/admin/team/members/${owner.id}/permissions`, manages)).status).toBe(
    403,
  );
  expect((await call(manager.token, "PUT", `/api/admin/employees/${manager.id}`, { active: false })).status).toBe(400);

  expect(
    (await call(owner.token, "PUT", `/api/admin/employees/${manager.id}`, { active: false })).body.data,
  ).toMatchObject({ active: false });
  expect((await members()).body.code).toBe("ACCOUNT_DISABLED");
  // The till that the colleague tries to use stays signed in.
  expect((await call(owner.token, "POST", "/api/auth/pin-login", { userId: manager.id, pin: "3333" })).status).toBe(
    403,
  );
});

it("lets nobody give more than they have, nor anything to themselves", async () => {
  const owner = member("ADMIN");
  const manager = member("MANAGER", "3333");
  const cashier = member("CASHIER", "2222");
  const colleague = member("MANAGER");
  const rightsOf = (id: string) => `/api/admin/team/members/${id}/permissions`;
  const set = (by: { token: string }, of: { id: string }, body: object) =>
    call(by.token, "PUT", rightsOf(of.id), { granted: [], revoked: [], ...body });
  const grid = async () => (await call(owner.token, "GET", "/api/admin/team/permissions")).body.data.roles;
  const before = await grid();
  await set(owner, manager, { granted: ["manage_roles"], revoked: ["refund"] });
  await set(owner, cashier, { granted: ["manage_roles", "manage_employees"] });

  const refused = await Promise.all([
    // What they do not hold, by member and by role.
    set(manager, cashier, { granted: ["manage_integrations"] }),
    set(manager, cashier, { granted: ["refund"] }),
    call(manager.token, "PUT", "/api/admin/team/role-permissions", {
      ...before,
      CASHIER: [...before.CASHIER, "refund"],
    }),
    // To themselves, even what they hold.
    set(manager, manager, { granted: ["manage_roles"] }),
    call(manager.token, "PUT", "/api/admin/team/role-permissions", {
      ...before,
      MANAGER: [...before.MANAGER, "manage_roles"],
    }),
    // A role above their own, or whoever has one.
    set(cashier, cashier, { role: "MANAGER" }),
    set(cashier, member("CASHIER"), { role: "MANAGER" }),
    set(cashier, colleague, { revoked: ["refund"] }),
    // A PIN that opens more than their own.
    call(cashier.token, "PUT", `/api/admin/employees/${manager.id}`, { pin: "9999" }),
    call(manager.token, "PUT", `/api/admin/employees/${colleague.id}`, { pin: "9999" }),
    call(owner.token, "POST", "/api/auth/pin-reset", {
      userId: colleague.id,
      approverId: cashier.id,
      approverPin: "2222",
      newPin: "9999",
    }),
  ]);

  expect(refused.map(({ status }) => status)).toEqual(refused.map(() => 403));
  expect(await grid()).toEqual(before);
  expect(server.context.sessions.accounts.get(RESTAURANT, manager.id).overrides).toEqual({
    granted: ["manage_roles"],
    revoked: ["refund"],
  });

  // What they do hold they may hand on, and take back.
  expect((await set(manager, cashier, { granted: ["manage_stock"] })).body.data.permissions).toContain("manage_stock");
  expect(
    (
      await call(manager.token, "PUT", "/api/admin/team/role-permissions", {
        ...before,
        CASHIER: [...before.CASHIER, "manage_stock"],
      })
    ).status,
  ).toBe(200);
  await call(owner.token, "PUT", "/api/admin/team/role-permissions", before);
  expect((await call(manager.token, "PUT", `/api/admin/employees/${cashier.id}`, { pin: "9999" })).status).toBe(200);

  // Whoever makes an account knows its PIN: it starts without the rights that they lack.
  await set(owner, manager, { revoked: ["open_drawer"] });
  const made = (
    await call(manager.token, "POST", "/api/admin/employees", {
      name: "Zoé",
      email: "zoe@example.com",
      password: "long enough",
    })
  ).body.data;
  const { members } = (await call(owner.token, "GET", "/api/admin/team/members")).body.data;
  expect(members.find(({ id }: { id: string }) => id === made.id).permissions).not.toContain("open_drawer");
});

it("creates, changes and removes employees, and keeps a member to the tills they may use", async () => {
  const owner = member("ADMIN");
  const create = (body: object) =>
    call(owner.token, "POST", "/api/admin/employees", {
      name: " Léa ",
      email: "Lea@Example.com",
      password: "long enough",
      pin: "5555",
      ...body,
    });
  const { data: lea } = (await create({})).body;
  expect(lea).toMatchObject({ name: "Léa", email: "lea@example.com", role: "CASHIER", active: true });
  expect((await create({})).status).toBe(409);
  expect((await create({ email: "b@example.com", pin: "12" })).status).toBe(400);

  const path = `/api/admin/employees/${lea.id}`;
  const changed = await call(owner.token, "PUT", path, {
    workDays: [0, 4],
    workHours: { start: "09:00", end: "17:00" },
    allowedDeviceIds: ["till-2"],
  });

  expect(changed.body.data).toMatchObject({
    name: "Léa",
    schedule: { days: [0, 4], hours: { start: "09:00", end: "17:00" } },
  });
  const login = (deviceId: string) =>
    call(owner.token, "POST", "/api/auth/pin-login", { userId: lea.id, pin: "5555", deviceId });

  expect((await login("till-1")).status).toBe(403);
  const { token } = (await login("till-2")).body;

  // An owner is kept nowhere, as nobody could lift that; and no disabled account becomes one.
  const promote = () =>
    call(owner.token, "PUT", `/api/admin/team/members/${lea.id}/permissions`, {
      granted: [],
      revoked: [],
      role: "ADMIN",
    });

  await call(owner.token, "PUT", path, { active: false });
  expect((await promote()).status).toBe(409);
  await call(owner.token, "PUT", path, { active: true });
  expect([(await promote()).status, (await login("till-1")).status]).toEqual([200, 200]);
  await call(owner.token, "PUT", `/api/admin/team/members/${lea.id}/permissions`, {
    granted: [],
    revoked: [],
    role: "CASHIER",
  });

  expect((await call(owner.token, "DELETE", `/api/admin/employees/${owner.id}`)).status).toBe(404);
  expect((await call(owner.token, "DELETE", path)).status).toBe(200);
  expect((await call(token, "GET", "/api/auth/staff")).status).toBe(401);
});

it("lets owners take the till from one another, nobody else, and never from the last one", async () => {
  const [owner, partner, manager] = [member("ADMIN"), member("ADMIN", "1111"), member("MANAGER")];
  const disable = ({ token }: { token: string }, { id }: { id: string }) =>
    call(token, "PUT", `/api/admin/employees/${id}`, { active: false });

  expect((await disable(manager, partner)).status).toBe(403);
  expect((await call(manager.token, "DELETE", `/api/admin/employees/${partner.id}`)).status).toBe(403);
  expect((await disable(owner, partner)).body.data.active).toBe(false);
  expect((await call(partner.token, "GET", "/api/auth/staff")).status).toBe(401);

  // Only the one who is about to leave could do it.
  const { accounts } = server.context.sessions;
  const [leaving, last] = [owner, member("ADMIN")];
  for (const { id, role } of accounts.list(RESTAURANT))
    if (role === "ADMIN" && id !== leaving.id && id !== last.id) accounts.patch(RESTAURANT, id, { active: false });
  await call(leaving.token, "POST", "/api/admin/account/delete-request", { password: "mot de passe" });
  expect((await disable(leaving, last)).body.code).toBe("LAST_OWNER");
  expect((await call(leaving.token, "DELETE", `/api/admin/employees/${last.id}`)).body.code).toBe("LAST_OWNER");
  const asManager = { role: "MANAGER", granted: [], revoked: [] };
  const demoted = await call(leaving.token, "PUT", `/api/admin/team/members/${last.id}/permissions`, asManager);
  expect(demoted.body.code).toBe("LAST_OWNER");

  // Each of two wants to be rid of the other, at the same moment.
  await call(leaving.token, "POST", "/api/admin/account/delete-cancel");
  await Promise.all([disable(leaving, last), disable(last, leaving)]);
  expect([leaving, last].filter(({ id }) => accounts.get(RESTAURANT, id).active)).toHaveLength(1);
});

it("keeps the hand-overs of a table with its orders, once", async () => {
  const owner = member("ADMIN");
  const { kinds } = await import("../../model");
  const { orders, traces } = kinds(server.context.store);
  orders.put(RESTAURANT, { id: "order-1", status: "PENDING", createdAt: new Date(clock).toISOString() } as never);
  const send = () =>
    fetch(`${server.url}/api/admin/orders/handoffs`, {
      method: "POST",
      headers: {
        authorization: `Bearer ${owner.token}`,
        "content-type": "application/json",
        "idempotency-key": "handoff-1",
      },
      body: JSON.stringify({
        orderIds: ["order-1", "unknown"],
        type: "CASHIER_CHANGED",
        fromName: "Ana",
        toName: "Léa",
        at: "2026-03-02T09:00:00.000Z",
        tableName: "T1",
      }),
    });

  expect((await send()).status).toBe(200);
  expect((await send()).status).toBe(200);
  expect(traces.list(RESTAURANT, { state: "order-1" })).toMatchObject([
    { action: "CASHIER_CHANGED", userId: owner.id, label: "T1", detail: { fromName: "Ana", toName: "Léa" } },
  ]);
});

it("lets a member without rights do nothing for others", async () => {
  const owner = member("ADMIN");
  const { sessions } = server.context;
  const idle = sessions.accounts.create(RESTAURANT, {
    name: "Max",
    email: "max@example.com",
    role: "CASHIER",
    active: true,
    passwordDigest: "",
    overrides: { granted: [], revoked: [...DEFAULT_ROLE_PERMISSIONS.CASHIER] },
    createdAt: new Date(clock).toISOString(),
  });
  const token = sessions.open(RESTAURANT, idle, "till-1");
  const { order } = (
    await call(owner.token, "POST", "/api/orders", {
      restaurantId: RESTAURANT,
      items: [],
      customItems: [{ name: "Plat", price: 9, quantity: 1 }],
      customerName: "Ana",
      customerPhone: "0600000000",
    })
  ).body;
  const handoff = { orderIds: [order.id], type: "CASHIER_CHANGED", toName: "Léa", at: "2026-03-02T09:00:00.000Z" };
  const refused = [
    await call(token, "POST", "/api/admin/cash/open", { openingFloat: 0, deviceId: "till-1" }),
    await call(token, "PUT", "/api/device/settings/till-2", { settings: { printerCaisse: "tcp://10.0.0.9" } }),
    await call(token, "PUT", `/api/admin/kds/${order.id}/status`, { status: "COMPLETED" }),
    await call(token, "POST", "/api/admin/orders/handoffs", handoff),
  ];

  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403]);

  // Whoever sells opens the drawer before them, and no other.
  const cashier = member("CASHIER");
  const atTill = sessions.open(RESTAURANT, sessions.accounts.get(RESTAURANT, cashier.id), "till-1");
  const open = (deviceId: string) => call(atTill, "POST", "/api/admin/cash/open", { openingFloat: 0, deviceId });
  expect([(await open("till-2")).status, (await open("till-1")).status]).toEqual([403, 200]);
  expect(
    (await call(atTill, "PUT", "/api/device/settings/till-1", { settings: { printerCaisse: "tcp://10.0.0.9" } }))
      .status,
  ).toBe(200);

  // The events of an order reach everybody; how to reach the customer does not.
  const listen = async (as: string) => {
    const socket = io(server.url, { transports: ["websocket"], auth: { token: as } });
    await new Promise<void>((resolve) => socket.on("connect", resolve));
    const heard = new Promise<{ customerName?: string; customerPhone?: string }>((resolve) =>
      socket.on("order:updated", resolve),
    );

    return { heard, stop: () => socket.disconnect() };
  };

  const listeners = [await listen(token), await listen(atTill)];
  await call(atTill, "PATCH", `/api/orders/${order.id}/tip`, { tip: 1 });
  const heard = await Promise.all(listeners.map((listener) => listener.heard));
  listeners.forEach(({ stop }) => stop());
  expect(heard.map(({ customerName, customerPhone }) => [customerName, customerPhone])).toEqual([
    ["Ana", undefined],
    ["Ana", "0600000000"],
  ]);
  expect((await call(token, "GET", `/api/admin/orders/${order.id}`)).body.order.customerPhone).toBeUndefined();
});

it("ends the session on the server when somebody signs out, and no later one", async () => {
  const owner = member("ADMIN");
  const { sessions } = server.context;

  const open = () => {
    clock += 1000;
    return sessions.open(RESTAURANT, sessions.accounts.get(RESTAURANT, owner.id), "till-out");
  };

  const [former, signedOut, later] = [open(), open(), open()];
  const status = async (token: string) => (await call(token, "GET", "/api/auth/me")).status;
  expect((await call(signedOut, "POST", "/api/auth/logout")).status).toBe(200);
  expect([await status(former), await status(signedOut), await status(later), await status(owner.token)]).toEqual([
    401, 401, 200, 200,
  ]);
});

it("lets no channel of a till hear anything once it is signed out, whichever PIN or renewal its token came from", async () => {
  const [owner, cashier] = [member("ADMIN", "1111"), member("CASHIER", "2222")];
  const { sessions, realtime } = server.context;
  const signIn = (deviceId: string) => sessions.open(RESTAURANT, sessions.accounts.get(RESTAURANT, owner.id), deviceId);
  const switchTo = async (token: string, userId: string, pin: string): Promise<string> =>
    (await call(token, "POST", "/api/auth/pin-login", { userId, pin, deviceId: "bar" })).body.token;
  const [signedIn, otherTill] = [signIn("bar"), signIn("terrace")];
  const ofCashier = await switchTo(signedIn, cashier.id, "2222");
  clock += 8 * 86_400_000;
  const renewed = sessions.read(ofCashier).renewedToken ?? "";
  const ofOwner = await switchTo(renewed, owner.id, "1111");
  const tokens = [signedIn, ofCashier, renewed, ofOwner, otherTill];
  const channels = tokens.map((token) =>
    io(server.url, { auth: { token }, forceNew: true, reconnection: false, transports: ["websocket"] }),
  );
  /** Of each channel: whether it hears the next event, or is closed before. */
  const hearing = () =>
    Promise.all(
      channels.map(
        (channel) =>
          new Promise((resolve) =>
            channel.once("menu:updated", () => resolve(true)).once("disconnect", () => resolve(false)),
          ),
      ),
    );

  await Promise.all(channels.map((channel) => new Promise<void>((resolve) => channel.once("connect", resolve))));

  const before = hearing();
  realtime.emit(RESTAURANT, "menu:updated", {});
  expect(await before).toEqual([true, true, true, true, true]);

  const after = hearing();
  await call(ofCashier, "POST", "/api/auth/logout");
  realtime.emit(RESTAURANT, "menu:updated", {});
  expect(await after).toEqual([false, false, false, false, true]);
  expect(
    await Promise.all(
      [...tokens, signIn("bar")].map(async (token) => (await call(token, "GET", "/api/auth/me")).status),
    ),
  ).toEqual([401, 401, 401, 401, 200, 200]);
  for (const channel of channels) channel.close();
});

const tellsTables = async (token: string, deviceId: string) =>
  (
    await call(token, "PUT", "/api/admin/table-holds", {
      deviceId,
      tables: [],
      closed: [],
      known: [],
      givenUp: [],
      received: [],
      revision: 0,
    })
  ).status;

it("opens no other till's tables to whoever names it with a PIN", async () => {
  const [owner, cashier] = [member("ADMIN"), member("CASHIER", "2222")];
  const { sessions } = server.context;
  const at = (id: string, deviceId: string) =>
    sessions.open(RESTAURANT, sessions.accounts.get(RESTAURANT, id), deviceId);
  const [kiosk, window] = [at(owner.id, "kiosk"), at(cashier.id, "window")];
  const withPin = async (deviceId?: string): Promise<string> =>
    (await call(window, "POST", "/api/auth/pin-login", { userId: cashier.id, pin: "2222", deviceId })).body.token;

  for (const token of [await withPin("kiosk"), await withPin(), await withPin("window")]) {
    expect([await tellsTables(token, "kiosk"), await tellsTables(token, "window")]).toEqual([403, 200]);
  }

  expect(await tellsTables(kiosk, "kiosk")).toBe(200);

  // A member who is kept to other tills gets in by naming none of theirs.
  await call(owner.token, "PUT", `/api/admin/employees/${cashier.id}`, { allowedDeviceIds: ["kiosk"] });
  expect(
    (await call(window, "POST", "/api/auth/pin-login", { userId: cashier.id, pin: "2222", deviceId: "kiosk" })).status,
  ).toBe(403);
});

it("lets a till that was set up by copying go on when its original is signed out, and the other way round", async () => {
  const [owner, cashier] = [member("ADMIN"), member("CASHIER", "2222")];
  const { sessions } = server.context;

  const announce = async (token: string, identifier: string) => {
    const body = JSON.stringify({ type: "CAISSE", identifier, name: identifier, platform: "web", appVersion: "1" });
    const answer = await fetch(`${server.url}/api/device/heartbeat`, {
      method: "POST",
      headers: { authorization: `Bearer ${token}`, "content-type": "application/json" },
      body,
    });

    return answer.headers.get("x-renewed-token");
  };

  const isSignedIn = async (token: string) => (await call(token, "GET", "/api/auth/me")).status === 200;
  const withPin = async (token: string, deviceId: string): Promise<string> =>
    (await call(token, "POST", "/api/auth/pin-login", { userId: cashier.id, pin: "2222", deviceId })).body.token;

  for (const [signedOut, staying] of [
    ["original", "copy"],
    ["copy", "original"],
  ] as const) {
    const [first, second] = [`first-${signedOut}`, `second-${signedOut}`];
    const shared = sessions.open(RESTAURANT, sessions.accounts.get(RESTAURANT, owner.id), first);
    expect(await announce(shared, first)).toBeNull();
    // The answer with the copy's own token is lost once.
    await announce(shared, second);
    expect(await tellsTables(shared, second)).toBe(200);
    const own = (await announce(shared, second)) ?? "";
    expect([await announce(own, second), await tellsTables(own, second)]).toEqual([null, 200]);
    const tokens = { original: [shared, await withPin(shared, first)], copy: [own, await withPin(own, second)] };
    await call(tokens[signedOut][1] ?? "", "POST", "/api/auth/logout");
    expect(await Promise.all([...tokens[signedOut], ...tokens[staying]].map(isSignedIn))).toEqual([
      false,
      false,
      true,
      true,
    ]);
  }
});

it("writes down what a manager looks for, and keeps no PIN nor password anywhere", async () => {
  const owner = member("ADMIN", "1111");
  const sent = async (method: string, path: string, body: object) =>
    fetch(server.url + path, {
      method,
      headers: {
        authorization: `Bearer ${owner.token}`,
        "content-type": "application/json",
        "idempotency-key": randomUUID(),
      },
      body: JSON.stringify(body),
    });
  const typed = { pin: "7391", password: "correct horse" };
  const refused = await sent("POST", "/api/admin/employees", {
    name: "Zoé",
    email: "zoe@team.example",
    ...typed,
    pin: "73",
  });

  expect(await refused.json()).toMatchObject({ message: "Le code PIN fait 4 chiffres." });
  const { data: zoe } = (await (
    await sent("POST", "/api/admin/employees", { name: "Zoé", email: "zoe@team.example", ...typed })
  ).json()) as { data: { id: string } };

  await sent("PUT", `/api/admin/employees/${zoe.id}`, { pin: "8402" });
  await call(owner.token, "POST", "/api/auth/pin-login", { userId: zoe.id, pin: "0000" });
  await sent("PUT", `/api/admin/employees/${zoe.id}`, { active: false });
  await call(owner.token, "DELETE", `/api/admin/employees/${zoe.id}`);
  const traces = kinds(server.context.store)
    .traces.list(RESTAURANT)
    .filter(({ userId }) => userId === owner.id || userId === zoe.id);

  expect(traces.map(({ action }) => action).sort()).toEqual([
    "LOGIN_FAILED",
    "MEMBER_CREATED",
    "MEMBER_DELETED",
    "MEMBER_DISABLED",
    "PIN_CHANGED",
  ]);

  const { db } = server.context.store;
  const kept = JSON.stringify([
    db.prepare("SELECT * FROM records WHERE kind = 'trace'").all(),
    db.prepare("SELECT * FROM answers").all(),
  ]);

  // By themselves: four such digits may stand inside any id or digest.
  expect(kept).not.toMatch(/(?<![\w-])(7391|8402)(?![\w-])|correct horse/);
  // Ten thousand quick digests are made in a moment: none of them may be the one that was kept.
  const quick = (pin: string) => createHash("sha256").update(JSON.stringify({ pin })).digest("base64url");
  expect(kept).not.toContain(quick("8402"));
});
