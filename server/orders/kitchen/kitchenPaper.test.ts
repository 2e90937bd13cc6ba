import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { COMPTOIR } from "../../demo/signIn";
import { kinds, OPEN_ORDER_STATUSES } from "../../model";
import { type DemoClient, demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";
import { runOrderClock } from "../clock";
import type { KitchenTicketRecord } from "./kitchenTickets";

/** Every change of what the kitchen has gives one ticket, whatever door it comes through. */

const restaurantId = COMPTOIR.id;
let clock = Date.parse("2026-03-03T09:00:00Z");
let server: TestServer;
let owner: DemoClient;

beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(clock) });
  owner = demoClient(server);
});
// What is changed at one moment goes on one ticket: each case has its own.
beforeEach(() => {
  clock += 60_000;
  // It does not wait for the held dishes of the orders before it either.
  const { orders } = kinds(server.context.store);
  for (const { id } of orders.list(restaurantId, { state: OPEN_ORDER_STATUSES }))
    orders.patch(restaurantId, id, { status: "COMPLETED" });
});
afterAll(() => server.dispose());

const tickets = () => server.context.store.kind<KitchenTicketRecord>("waiter-ticket").list(restaurantId);
const legible = ({ ticket }: KitchenTicketRecord) =>
  [
    ticket.label,
    ...ticket.lines.map(({ quantity, name, options = [] }) =>
      [`${quantity} ${name}`, ...(options as Array<{ name: string }>).map((option) => option.name)].join(" > "),
    ),
  ].join(" / ");

/** The tickets that come of some work. */
async function papersOf(work: () => unknown): Promise<string[]> {
  const before = new Set(tickets().map(({ id }) => id));
  await work();

  return tickets()
    .filter(({ id }) => !before.has(id))
    .map(legible);
}

async function call(method: string, path: string, body?: unknown, by = owner) {
  const answer = await by(method, path, body);
  expect(answer.status, `${path} ${JSON.stringify(answer.body)}`).toBe(200);
  return answer.body;
}

type State = "new" | "to be paid" | "paid" | "in preparation" | "ready" | "served" | "at a table" | "paid later";
const DISHES = [
  { productId: "frites", quantity: 2 },
  { productId: "soupe-oignon", quantity: 1 },
  { productId: "creme-brulee", quantity: 1, isHeld: true, holdDelayMinutes: 30, note: "bougie" },
];

interface Known {
  id: string;
  displayOrderNumber: string;
  items: Array<{ id: string; productId: string }>;
}

async function orderIn(state: State, more: object = {}): Promise<Known> {
  const items = state === "served" ? DISHES.slice(0, 2) : DISHES;
  const place = {
    ...(state === "at a table" ? { tableName: "Terrasse 4" } : {}),
    ...(state === "paid later" ? { paymentDeferred: true } : {}),
  };
  const { order } = await call("POST", "/api/orders", { restaurantId, items, ...place, ...more });
  const move = (status: string) => call("PUT", `/api/admin/kds/${order.id}/status`, { status });
  if (state === "at a table") await move("PREPARING");
  if (["new", "at a table", "paid later"].includes(state)) return order;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  if (state === "to be paid") return order;

  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH" });
  const steps = {
    paid: [],
    "in preparation": ["PREPARING"],
    ready: ["PREPARING", "READY"],
    served: ["PREPARING", "READY", "COMPLETED"],
  }[state as "paid"] as string[];

  for (const step of steps) await move(step);
  return order;
}

const lineOf = ({ items }: Known, productId: string) => items.find((line) => line.productId === productId)?.id ?? "";
const plain = DISHES.map((line) => ({ ...line, holdDelayMinutes: undefined }));

type Act = (order: Known) => Promise<unknown>;
const ACTS = {
  adjust: (order) =>
    call("PATCH", `/api/orders/${order.id}/adjust`, {
      remove: [lineOf(order, "soupe-oignon")],
      add: [{ productId: "the", quantity: 1, note: "sans lait" }],
    }),
  "adjust with a dish for later": (order) =>
    call("PATCH", `/api/orders/${order.id}/adjust`, { add: [{ productId: "the", quantity: 1, isHeld: true }] }),
  "edit the lines": (order) =>
    call("PATCH", `/api/orders/${order.id}/items`, {
      remove: [lineOf(order, "soupe-oignon")],
      add: [{ productId: "the", quantity: 1 }],
    }),
  "rewrite with less": (order) =>
    call("PATCH", `/api/orders/${order.id}/full-edit`, { items: [{ ...plain[0], quantity: 1 }, plain[1], plain[2]] }),
  "rewrite to go": (order) =>
    call("PATCH", `/api/orders/${order.id}/full-edit`, { items: plain, serviceMode: "TAKEAWAY" }),
  "rewrite with the dish now": (order) =>
    call("PATCH", `/api/orders/${order.id}/full-edit`, { items: [plain[0], plain[1], { ...plain[2], isHeld: false }] }),
  "rewrite with the same": (order) => call("PATCH", `/api/orders/${order.id}/full-edit`, { items: plain, tip: 2 }),
  "send the held dish": (order) => call("PATCH", `/api/orders/${order.id}/items/${lineOf(order, "creme-brulee")}/fire`),
  "let its time come": async () => {
    clock += 31 * 60_000;
    runOrderClock(server.context, kinds(server.context.store));
  },
  "take a dish off": (order) =>
    call(
      "POST",
      `/api/orders/${order.id}/items/${lineOf(order, "frites")}/cancel`,
      { quantity: 1, reason: "Froides" },
      demoClient(server, "claire", undefined, { "x-table": "Terrasse%20%C3%A9t%C3%A9" }),
    ),
  "move a dish": (order) =>
    call("POST", `/api/orders/${order.id}/items/${lineOf(order, "soupe-oignon")}/split`, { quantity: 1, toTable: "9" }),
  "discount a part": (order) =>
    call("PATCH", `/api/orders/${order.id}/items/${lineOf(order, "frites")}/discount`, {
      discount: { type: "percent", value: 50 },
      quantity: 1,
    }),
  "refund a dish": (order) =>
    call("POST", `/api/admin/orders/${order.id}/refund`, {
      itemIds: [lineOf(order, "soupe-oignon")],
      reason: "Trop longue",
    }),
  "refund the held dish": (order) =>
    call("POST", `/api/admin/orders/${order.id}/refund`, { itemIds: [lineOf(order, "creme-brulee")] }),
  refund: (order) => call("POST", `/api/admin/orders/${order.id}/refund`, {}),
  cancel: (order) => call("PUT", `/api/admin/kds/${order.id}/status`, { status: "CANCELLED" }),
  reject: (order) => call("POST", "/api/payments/counter/reject", { orderId: order.id, reason: "Table annulée" }),
  finish: (order) => call("PUT", `/api/admin/kds/${order.id}/status`, { status: "READY" }),
} satisfies Record<string, Act>;

const HELD = "1 Crème brûlée à la vanille > MAINTENANT > NOTE: bougie";
const ALL_OFF =
  "2 RETIRE: Frites maison / 1 RETIRE: Soupe à l'oignon gratinée / 1 RETIRE: Crème brûlée à la vanille > Plus tard > NOTE: bougie";
const TEA = "1 RETIRE: Soupe à l'oignon gratinée / 1 AJOUT: Thé ou infusion";

describe("what the kitchen reads", () => {
  it.each<[keyof typeof ACTS, State, string | null]>([
    ["adjust", "paid", `# / ${TEA} > NOTE: sans lait`],
    ["adjust", "ready", `# / ${TEA} > NOTE: sans lait`],
    ["adjust", "served", "# / 1 AJOUT: Thé ou infusion > NOTE: sans lait"],
    ["adjust with a dish for later", "in preparation", "# / 1 AJOUT: Thé ou infusion > Plus tard"],
    ["edit the lines", "at a table", `Terrasse 4 / ${TEA}`],
    ["edit the lines", "to be paid", null],
    ["rewrite with less", "new", null],
    ["rewrite with less", "at a table", "Terrasse 4 / 1 RETIRE: Frites maison"],
    [
      "rewrite to go",
      "paid later",
      "# / 2 Frites maison > - SUR PLACE > + A EMPORTER / 1 Soupe à l'oignon gratinée > - SUR PLACE > + A EMPORTER / 1 Crème brûlée à la vanille > - SUR PLACE > + A EMPORTER",
    ],
    ["rewrite with the dish now", "at a table", `Terrasse 4 / ${HELD}`],
    ["rewrite with the same", "at a table", null],
    ["send the held dish", "paid", `# / ${HELD}`],
    ["send the held dish", "to be paid", null],
    ["let its time come", "ready", `# / ${HELD}`],
    [
      "take a dish off",
      "at a table",
      "Terrasse été / 1 RETIRE: Frites maison > Motif: Froides > Bon: TABLE Terrasse 4",
    ],
    ["move a dish", "at a table", null],
    ["discount a part", "at a table", null],
    ["refund a dish", "in preparation", "# / 1 RETIRE: Soupe à l'oignon gratinée > Motif: Trop longue"],
    ["refund a dish", "served", null],
    ["refund the held dish", "paid", "# / 1 RETIRE: Crème brûlée à la vanille > Plus tard > NOTE: bougie"],
    ["refund", "in preparation", `# / ${ALL_OFF}`],
    ["refund", "served", null],
    ["cancel", "at a table", `Terrasse 4 / ${ALL_OFF}`],
    ["cancel", "to be paid", null],
    ["reject", "at a table", `Terrasse 4 / ${ALL_OFF.replaceAll(/( \/|$)/g, " > Motif: Table annulée$1")}`],
    ["reject", "to be paid", null],
    ["finish", "in preparation", null],
  ])("%s, %s: %s", async (act, state, paper) => {
    const order = await orderIn(state);
    clock += 60_000;
    expect(await papersOf(() => ACTS[act](order))).toEqual(
      paper === null ? [] : [paper.replace(/^#/, `#${order.displayOrderNumber}`)],
    );
  });
});

it("writes what is changed at a table at one moment on one ticket, and what comes later on another", async () => {
  const [first, second] = [await orderIn("at a table"), await orderIn("at a table")];
  const papers = await papersOf(async () => {
    await ACTS["take a dish off"](first);
    await ACTS["take a dish off"](second);
    clock += 3000;
    await ACTS["take a dish off"](second);
  });
  const line = "1 RETIRE: Frites maison > Motif: Froides > Bon: TABLE Terrasse 4";
  expect(papers).toEqual([`Terrasse été / ${line} / ${line}`, `Terrasse été / ${line}`]);
});

it("writes a new ticket beside one that a till without a paper for it gave back", async () => {
  const order = await orderIn("at a table");
  const papers = await papersOf(async () => {
    await ACTS["take a dish off"](order);
    const path = `/api/admin/table-bill-events/${tickets().at(-1)?.id}/kitchen-claim`;
    await call("POST", path);
    await call("DELETE", path);
    await ACTS["take a dish off"](order);
  });

  expect(papers).toHaveLength(2);
});

it("says which of two alike dishes is meant that the guests of a table ordered one after the other", async () => {
  const rare = { productId: "bavette", quantity: 1, selectedOptions: [{ id: "saignant" }, { id: "g-frites" }] };
  const orders = [
    await orderIn("at a table", { items: [{ ...rare, note: "ALLERGIE ail" }] }),
    await orderIn("at a table", { items: [rare] }),
    // Other guests have that table by another name, and such a dish too.
    await orderIn("at a table", { items: [{ ...rare, note: "sans sel" }] }),
  ];
  const [allergic, other] = orders;
  const openedAt = new Date(clock).toISOString();
  const table = { tableId: "t4", tableName: "Terrasse 4", openedAt, status: "OPEN", covers: 2, taken: 0, left: 39.8 };
  await call("PUT", "/api/admin/table-holds", {
    deviceId: "tablet",
    revision: 1,
    tables: [
      { ...table, sessionId: "t4", joinedIds: [], revision: 1, orderIds: [allergic?.id, other?.id], session: {} },
    ],
    closed: [],
    known: ["t4"],
    givenUp: [],
    received: [],
  });
  const change = (order: Known | undefined, id: string, note?: string) =>
    papersOf(() =>
      call("PATCH", `/api/orders/${order?.id}/items`, {
        remove: [order?.items[0]?.id],
        add: [{ ...rare, note, selectedOptions: [{ id }, { id: "g-frites" }] }],
      }),
    ).finally(() => (clock += 3000));

  expect(await change(allergic, "bleu", "ALLERGIE ail")).toEqual([
    "Terrasse 4 / 1 Bavette à l'échalote > Garniture: Frites maison > ALLERGIE ail > - Cuisson: Saignant > + Cuisson: Bleu",
  ]);
  expect(await change(other, "bien-cuit")).toEqual([
    "Terrasse 4 / 1 Bavette à l'échalote > - Cuisson: Saignant > + Cuisson: Bien cuit",
  ]);
});

it("names the ticket of guests whom the waiters' app has seated elsewhere since, and of no others", async () => {
  const move = (id: string, toTableId: string) =>
    call("POST", `/api/admin/table-bills/${id}/relocate`, { toTableId }).then(() => (clock += 3000));
  const table = (name: string) =>
    kinds(server.context.store)
      .tables.list(restaurantId)
      .find((each) => each.name === name)?.id ?? "";
  const { bill } = (await call("POST", "/api/waiter/bills", { tableId: table("T4") })).data;

  const order = async (): Promise<Known> => {
    const body = { items: [{ productId: "frites", quantity: 3 }], idempotencyKey: `moved-${(clock += 3000)}` };
    const { order: sent } = await call("POST", `/api/waiter/bills/${bill.id}/orders`, body);
    clock += 3000;
    return sent;
  };

  const takeBack = ({ id, items }: Known) =>
    papersOf(() =>
      call("POST", `/api/waiter/bills/${bill.id}/orders/${id}/items/${items[0]?.id}/cancel`, { quantity: 1 }),
    ).finally(() => (clock += 3000));

  const first = await order();
  expect(await takeBack(first)).toEqual(["T4 / 1 RETIRE: Frites maison"]);
  await move(bill.id, table("T7"));
  const second = await order();
  await move(bill.id, table("T5"));
  expect(await takeBack(first)).toEqual(["T5 / 1 RETIRE: Frites maison > Bon: TABLE T4"]);
  expect(await takeBack(second)).toEqual(["T5 / 1 RETIRE: Frites maison > Bon: TABLE T7"]);
  await move(bill.id, table("T4"));
  expect(await takeBack(first)).toEqual(["T4 / 1 RETIRE: Frites maison"]);
});

it("sends no refunded dish to the kitchen any more, and hands nothing over before its last dish was sent", async () => {
  const order = await orderIn("in preparation");
  const finish = () => owner("PUT", `/api/admin/kds/${order.id}/status`, { status: "COMPLETED" });
  expect((await finish()).body).toMatchObject({ code: "DISH_HELD" });
  await ACTS["refund the held dish"](order);
  expect(await papersOf(ACTS["let its time come"])).toEqual([]);
  expect(await papersOf(() => ACTS["send the held dish"](order))).toEqual([]);
  expect((await finish()).status).toBe(200);
});

it("leaves the ticket to a till that prints it itself", async () => {
  const order = await orderIn("at a table");
  const send = (method: string, path: string, body: object) =>
    fetch(server.url + path, {
      method,
      headers: { authorization: `Bearer ${owner.token}`, "content-type": "application/json" },
      body: JSON.stringify(body),
    });
  const papers = await papersOf(async () => {
    await send("PATCH", `/api/orders/${order.id}/full-edit`, { items: [plain[0], plain[2]] });
    await send("POST", `/api/orders/${order.id}/items/${lineOf(order, "frites")}/cancel`, { quantity: 1, reason: "" });
  });

  expect(papers).toEqual([]);
  expect(await papersOf(() => send("PUT", `/api/admin/kds/${order.id}/status`, { status: "CANCELLED" }))).toHaveLength(
    1,
  );

  // It does not say that a ticket is out either, and gives back what it has no printer for.
  const path = `/api/admin/table-bill-events/${tickets().at(-1)?.id}/kitchen-claim`;
  const claim = async () => (await call("POST", path, undefined, demoClient(server, "lea", "till-b"))).data;
  await send("POST", path, {});
  expect(await claim()).toEqual({ granted: false, alreadyPrinted: false });
  clock += 121_000;
  expect(await claim()).toEqual({ granted: false, alreadyPrinted: true });
  await send("DELETE", path, {});
  expect(await claim()).toMatchObject({ granted: true });
});

it("gives a ticket to one till, and to another when that one does not say that it is out", async () => {
  const order = await orderIn("paid");
  await ACTS["refund a dish"](order);
  const id = tickets().at(-1)?.id ?? "";
  const [a, b] = [demoClient(server, "claire", "till-a"), demoClient(server, "lea", "till-b")];
  const claim = async (till: DemoClient) =>
    (await call("POST", `/api/admin/table-bill-events/${id}/kitchen-claim`, undefined, till)).data;
  const isPending = async () =>
    (await call("GET", "/api/admin/table-bill-events/kitchen-pending")).data.eventIds.includes(id);

  expect(await claim(a)).toMatchObject({ granted: true });
  // A second window of the till, and another till.
  expect([await claim(a), await claim(b)]).toEqual([
    { granted: false, alreadyPrinted: false },
    { granted: false, alreadyPrinted: false },
  ]);
  clock += 15_000;
  expect([(await claim(a)).granted, (await claim(b)).granted, await isPending()]).toEqual([true, false, true]);
  clock += 121_000;
  expect(await claim(b)).toMatchObject({
    granted: true,
    ticket: { lines: [{ name: "RETIRE: Soupe à l'oignon gratinée" }] },
  });
  await call("POST", `/api/admin/table-bill-events/${id}/kitchen-done`, undefined, b);
  clock += 121_000;
  expect([await claim(a), await isPending()]).toEqual([{ granted: false, alreadyPrinted: true }, false]);
});

it.each(["a change", "an outside order"])(
  "hears that the ticket of %s is out only from the till that has it, or gave it back",
  async (kind) => {
    const order = await orderIn("paid");
    await ACTS["refund a dish"](order);
    const path =
      kind === "a change"
        ? `/api/admin/table-bill-events/${tickets().at(-1)?.id}/kitchen`
        : `/api/orders/${order.id}/kitchen-print`;
    const [a, b, stranger] = [
      demoClient(server, "claire", "till-a"),
      demoClient(server, "lea", "till-b"),
      demoClient(server, "hugo", "till-c"),
    ];
    const claim = async (till: DemoClient) => (await call("POST", `${path}-claim`, undefined, till)).data;
    const done = (till: DemoClient) => call("POST", `${path}-done`, undefined, till);
    await done(stranger);
    const first = await claim(a);
    await done(stranger);
    await call("DELETE", `${path}-claim`, {}, stranger);
    expect([first.granted, await claim(b)]).toMatchObject([true, { granted: false, alreadyPrinted: false }]);
    await call("DELETE", `${path}-claim`, { token: first.token }, a);
    await done(stranger);
    const second = await claim(b);
    await done(a);
    expect([second.granted, (await claim(stranger)).alreadyPrinted]).toEqual([true, false]);
    await call("DELETE", `${path}-claim`, { token: second.token }, b);
    await done(a);
    expect((await claim(b)).alreadyPrinted).toBe(true);
  },
);

it.each<[keyof typeof ACTS, string]>([
  ["edit the lines", "PREPARING"],
  ["rewrite with the dish now", "PREPARING"],
  ["send the held dish", "PREPARING"],
  ["adjust", "PREPARING"],
  ["adjust with a dish for later", "READY"],
  ["rewrite with less", "READY"],
  ["discount a part", "READY"],
])("a ready order, %s: %s", async (act, status) => {
  const order = await orderIn(act.startsWith("adjust") ? "ready" : "at a table");
  await ACTS.finish(order);
  await ACTS[act](order);
  expect((await call("GET", `/api/admin/orders/${order.id}`)).order.status).toBe(status);
});

it("says on each ticket of an order what was said of the whole of it, as an allergy", async () => {
  const kitchenNote = "ALLERGIE noix";
  const order = await orderIn("paid", { kitchenNote });

  for (const act of ["adjust", "let its time come"] as const) {
    expect(await papersOf(() => ACTS[act](order))).toHaveLength(1);
    expect(tickets().at(-1)?.ticket.kitchenNote).toBe(kitchenNote);
  }

  clock += 1000;
  const { bill } = (await call("POST", "/api/waiter/bills", { tableName: "23" })).data;
  const items = [{ productId: "curry", quantity: 1 }];
  await call("POST", `/api/waiter/bills/${bill.id}/orders`, { idempotencyKey: "allergy", items, kitchenNote });
  expect(tickets().at(-1)?.ticket).toMatchObject({ label: "23", kitchenNote });
});

it("names the choices of a waiter's combo, each with the product by which it finds its cook", async () => {
  const { bill } = (await call("POST", "/api/waiter/bills", { tableName: "22" })).data;
  const chosen = { "mb-burger": "burger-comptoir", "mb-garniture": "frites", "mb-boisson": "cola" };
  const comboSelections = Object.entries(chosen).map(([stepId, productId]) => ({ stepId, productId }));
  await call("POST", `/api/waiter/bills/${bill.id}/orders`, {
    idempotencyKey: "combo",
    items: [{ productId: "menu-burger", comboMenuId: "menu-burger", comboSelections, quantity: 1 }],
  });
  expect(tickets().at(-1)?.ticket.lines).toMatchObject([
    {
      comboMenuId: "menu-burger",
      options: [
        { name: "Burger du Comptoir", productId: "burger-comptoir" },
        { productId: "frites" },
        { productId: "cola" },
      ],
    },
  ]);
});

it("says on a waiter's first ticket which dish has to wait", async () => {
  const { bill } = (await call("POST", "/api/waiter/bills", { tableName: "21" })).data;
  expect(
    await papersOf(() =>
      call("POST", `/api/waiter/bills/${bill.id}/orders`, { idempotencyKey: "held", items: DISHES.slice(1) }),
    ),
  ).toEqual(["21 / 1 Soupe à l'oignon gratinée / 1 Crème brûlée à la vanille > Plus tard > bougie"]);
});
