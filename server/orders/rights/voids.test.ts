/*
 * Drives a test server through its endpoints to pin down two matters: when taking out or
 * cheapening what the kitchen has had needs a right and leaves an entry in the controls, and whose
 * name a discount carries there. Server, clock and three signed-in members are shared by the
 * tests, so a test makes orders of its own and finds its entries by their display number. In the
 * first half an edit is typically refused to Léa, then saved by somebody who may. In the second
 * half Léa collects the money, so that a name in the controls cannot be mistaken for the giver's
 * merely because they were paid.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { COMPTOIR } from "../../demo/signIn";
import { type DemoClient, demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";

const restaurantId = COMPTOIR.id;
// A Tuesday at nine in Paris: no timed menu and no happy hour.
let clock = Date.parse("2026-03-03T08:00:00Z");
let server: TestServer;
let claire: DemoClient;
let karim: DemoClient;
/** May neither cancel a dish nor give a discount. */
let lea: DemoClient;

// The server reads the time through a closure over `clock`, so a test that moves the variable
// moves the server's time too.
beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(clock) });
  // The three rights are revoked for Léa alone. The refusals below rest on this: with any of them
  // back, an expected 403 could turn into a 200.
  server.context.sessions.accounts.patch(restaurantId, "lea", {
    overrides: { granted: ["defer_payment"], revoked: ["void_item", "apply_discount", "offer_item"] },
  });
  // Three members on three tills. Claire does not sign in on till-2, which is why Karim's calls
  // from there cannot use her name for a discount.
  claire = demoClient(server, "claire", "till-1");
  karim = demoClient(server, "karim", "till-2");
  lea = demoClient(server, "lea", "till-3");
});
// Puts a minute between tests, rows of the tables included, so that what one does is later than
// what the test before it did.
beforeEach(() => {
  clock += 60_000;
});
afterAll(() => server.dispose());

interface Order {
  id: string;
  displayOrderNumber: string;
}

/**
 * For calls that must succeed: anything but 200 fails, with the answer's body as the message.
 * Where a refusal is expected, the test reads `status` itself.
 */
const ok = async (answer: ReturnType<DemoClient>) => {
  const { status, body } = await answer;
  expect(status, JSON.stringify(body)).toBe(200);
  return body;
};

/**
 * `more` is spread last, so it may replace the quantity of 1 as well as add options, a hold or a
 * discount.
 */
const line = (productId: string, more: object = {}) => ({ productId, quantity: 1, ...more });
const make = async (by: DemoClient, items: object[], more: object = {}) =>
  (await ok(by("POST", "/api/orders", { restaurantId, items, ...more }))).order;
/**
 * Sends the full list of what the order shall hold: a dish left out of `items` is taken out. The
 * answer comes back unchecked, so that a caller can expect a 403 or wrap it in `ok`.
 */
const edit = (by: DemoClient, { id }: Order, items: object[], more: object = {}) =>
  by("PATCH", `/api/orders/${id}/full-edit`, { items, ...more });

/**
 * Asked as Claire, whoever made the change. The list covers the whole day, hence the filter:
 * without it, entries of earlier tests would be counted.
 */
async function controlsOf({ displayOrderNumber }: Order): Promise<Array<Record<string, unknown>>> {
  const { entries } = await ok(claire("GET", "/api/admin/cash/controls?days=1"));
  return entries.filter(({ orderNumber }: { orderNumber: string }) => orderNumber === displayOrderNumber);
}

describe("what the kitchen has had", () => {
  // Returns the order as it was when made. The ids of its lines are those of that moment, its
  // status is not.
  async function ready(items: object[]) {
    const order = await make(claire, items);
    for (const status of ["PREPARING", "READY"])
      await ok(claire("PUT", `/api/admin/kds/${order.id}/status`, { status }));
    return order;
  }

  const drink = line("limonade");
  const salmon = (more: object = {}) => line("saumon", { quantity: 2, ...more });
  const later = { isHeld: true };
  const wine = (id: string, more: object = {}) => line("cotes-du-rhone", { selectedOptions: [{ id }], ...more });
  const [glass, jug, bottle] = [wine("v-verre"), wine("v-pichet"), wine("v-bouteille")];
  const toGlass = "Côtes-du-rhône rouge (Bouteille 75 cl → Verre 12 cl)";

  // The amounts are what the guest no longer pays: two salmon at 21.90 make 43.80, and a bottle
  // turned into a glass is 21 less. Putting a dish on hold after the kitchen had it must not hide
  // it from the later edit.
  it.each<[string, object[], object[][], object[], string, number]>([
    // what was made, edits that anybody may save, the edit that needs the right, what the controls say of it
    [
      "put on hold first",
      [salmon(), drink],
      [[salmon(later), drink]],
      [drink],
      "Pavé de saumon, beurre blanc × 2",
      43.8,
    ],
    [
      "put on hold with a note, and saved twice",
      [salmon(), drink],
      [
        [salmon({ ...later, note: "x" }), drink],
        [salmon(later), drink],
      ],
      [drink],
      "Pavé de saumon, beurre blanc × 2",
      43.8,
    ],
    [
      "swapped for one on hold",
      [line("saumon"), line("saumon", later), drink],
      [[line("saumon", later), drink]],
      [drink],
      "Pavé de saumon, beurre blanc",
      21.9,
    ],
    ["made cheaper by its options", [bottle], [], [glass], toGlass, 21],
    ["put on hold, then made cheaper", [bottle], [[{ ...bottle, ...later }]], [{ ...glass, ...later }], toGlass, 21],
    ["made cheaper among its like", [bottle, glass], [], [{ ...glass, quantity: 2 }], toGlass, 21],
    [
      "given an option of the same name that costs nothing",
      [bottle],
      [],
      [line("cotes-du-rhone", { selectedOptions: [{ id: "none", name: "Bouteille 75 cl" }] })],
      "Côtes-du-rhône rouge",
      21,
    ],
  ])("needs the right and stands in the controls when it is %s", async (_name, made, steps, last, detail, amount) => {
    // Karim repeats the very edit that Léa was refused. The empty list in between shows that
    // neither her holds nor her refused attempt left an entry, and the match at the end allows
    // exactly one.
    const order = await ready(made);
    for (const items of steps) await ok(edit(lea, order, items));
    expect((await edit(lea, order, last)).status).toBe(403);
    expect(await controlsOf(order)).toEqual([]);
    await ok(edit(karim, order, last));
    expect(await controlsOf(order)).toMatchObject([{ kind: "Annulation", detail, amount, operator: "Karim" }]);
  });

  it("is no cheaper by one line taken out and another put in, as a table does it", async () => {
    const order = await ready([{ ...bottle, quantity: 2, lineDiscount: { type: "percent", value: 50 } }]);
    // Both callers send the id of the original line. That works the second time because the
    // refused call left the order as it was.
    const swap = (by: DemoClient) =>
      by("PATCH", `/api/orders/${order.id}/items`, { remove: [order.items[0].id], add: [{ ...glass, quantity: 2 }] });

    expect((await swap(lea)).status).toBe(403);
    await ok(swap(claire));
    // The half price counts: two bottles, each 21 dearer than a glass, at 50 % come to 2 × 21 ×
    // 0.5 = 21.
    expect(await controlsOf(order)).toMatchObject([{ detail: `${toGlass} × 2`, amount: 21 }]);
  });

  it("is no free article that is typed again under its name for less", async () => {
    const free = (price: number, more: object = {}) => ({ name: "Magnum", quantity: 1, price, ...more });
    const order = await make(claire, [drink], { customItems: [free(40), free(15)] });
    await ok(claire("PUT", `/api/admin/kds/${order.id}/status`, { status: "PREPARING" }));
    const retype = (by: DemoClient, ...customItems: object[]) => edit(by, order, [drink], { customItems });
    // These edits build on one another. Another order, a note, 40 raised to 45 and a further
    // article for 1 all leave an equal or dearer match for what was there, so the order ends at
    // 45, 15 and 1.
    for (const same of [
      [free(15), free(40)],
      [free(40), free(15, { note: "frais" })],
      [free(15), free(45)],
      [free(45), free(15), free(1)],
    ])
      await ok(retype(lea, ...same));
    expect(await controlsOf(order)).toEqual([]);

    // The 15 and one of the 1s find their match again, which leaves the 45 against a new 1. That
    // is no match, and the controls show the whole 45, not the difference of 44.
    expect((await retype(lea, free(1), free(15), free(1))).status).toBe(403);
    await ok(retype(karim, free(1), free(15), free(1)));
    expect(await controlsOf(order)).toMatchObject([
      { kind: "Annulation", detail: "Magnum", amount: 45, operator: "Karim" },
    ]);
  });

  it("is no free article that has the name of a dish", async () => {
    // The free article bears the product id of the dish that leaves, and still does not stand in
    // for it.
    const order = await ready([line("saumon"), drink]);
    expect((await edit(lea, order, [drink], { customItems: [{ name: "saumon", quantity: 1, price: 1 }] })).status).toBe(
      403,
    );
  });

  // The counterpart of the table above: here the dish was on hold from the moment it was ordered
  // or added, or became dearer, so Léa may save every step.
  it.each<[string, object[], object[][]]>([
    ["a dish that was always on hold", [line("saumon"), line("saumon", later)], [[line("saumon")]]],
    ["one that was added on hold", [line("saumon")], [[line("saumon"), line("saumon", later)], [line("saumon")]]],
    ["cheaper options of a dish on hold", [drink, { ...bottle, ...later }], [[drink, { ...glass, ...later }]]],
    ["dearer options", [jug, glass], [[jug, bottle]]],
  ])("is not touched by %s", async (_name, made, steps) => {
    const order = await ready(made);
    for (const items of steps) await ok(edit(lea, order, items));
    expect(await controlsOf(order)).toEqual([]);
  });

  it("is nothing of what was put on hold before the order went there", async () => {
    const order = await make(lea, [salmon(), drink]);
    // The hold has to come before PREPARING. The other way round, this is the first row of the
    // table above, and the last edit would be refused.
    await ok(edit(lea, order, [salmon(later), drink]));
    await ok(lea("PUT", `/api/admin/kds/${order.id}/status`, { status: "PREPARING" }));
    await ok(edit(lea, order, [drink]));
  });
});

describe("who gave a discount", () => {
  /** Léa collects; then who the controls name. */
  async function named(order: Order): Promise<unknown[]> {
    // Léa may collect an order with a discount that she could not give: the right was needed when
    // it was granted.
    await ok(lea("POST", "/api/payments/counter", { orderId: order.id }));
    await ok(lea("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH" }));
    return (await controlsOf(order)).map(({ operator }) => operator);
  }

  const half = (more: object = {}) => ({ discount: { type: "percent", value: 50, ...more } });
  const off = (value: number, more: object = {}) => ({ lineDiscount: { type: "percent", value, ...more } });

  it("stays who it was while the discount does, whatever name an edit brings", async () => {
    const order = await make(lea, [line("saumon"), line("limonade"), line("frites")]);
    await ok(edit(claire, order, [line("saumon"), line("limonade", off(100)), line("frites", off(10))], half()));
    // The register knows 100 % as an offered line.
    const items = [
      line("saumon", { quantity: 2 }),
      line("limonade", { lineDiscount: { type: "free", value: 100 } }),
      line("frites", off(10, { grantedBy: "lea" })),
    ];

    // Doubling the salmon raises the amount taken off, but the share stays at one half, so Léa
    // needs no right. Her name on the fries and on the whole order is dropped, since both
    // discounts are as Claire left them.
    await ok(edit(lea, order, items, half({ grantedBy: "lea" })));
    expect(await named(order)).toEqual(["Claire", "Claire", "Claire"]);
  });

  it.each<[string, (order: Order & { items: Order[] }, more: object) => ReturnType<DemoClient>]>([
    ["an edit", (order, more) => edit(karim, order, [line("saumon")], half(more))],
    ["an edit of a line", (order, more) => edit(karim, order, [line("saumon", off(50, more))])],
    ["a discount", ({ id }, more) => karim("PATCH", `/api/orders/${id}/discount`, half(more))],
    [
      "a discount of a line",
      ({ id, items }, more) =>
        karim("PATCH", `/api/orders/${id}/items/${items[0]?.id}/discount`, { discount: off(50, more).lineDiscount }),
    ],
    [
      "an added line",
      ({ id }, more) => karim("PATCH", `/api/orders/${id}/items`, { add: [line("frites", off(50, more))] }),
    ],
  ])("is the caller of %s that names nobody, or somebody who was not there", async (_name, give) => {
    // A new order for each round: on the first one the discount would already stand, and would
    // keep its name instead of getting a new one.
    for (const more of [{}, { grantedBy: "claire" }]) {
      const order = await make(lea, [line("saumon")]);
      await ok(give(order, more));
      expect(await named(order)).toEqual(["Karim"]);
    }
  });

  it("lends its name to no larger discount", async () => {
    // Claire has been at this till, so her name would count here. The refusal therefore comes from
    // the larger discount, not from her absence.
    const [owner, cashier] = [demoClient(server, "claire", "shared"), demoClient(server, "lea", "shared")];
    const order = await make(owner, [line("saumon")], half({ grantedBy: "claire" }));
    // Half of 21.90 was 10.95; 20 is about 91 % of it. What Claire granted does not cover that,
    // and the edit names nobody else.
    const more = { discount: { type: "amount", value: 20 } };
    expect((await edit(cashier, order, [line("saumon")], more)).status).toBe(403);
    await ok(edit(karim, order, [line("saumon")], more));
    expect(await named(order)).toEqual(["Karim"]);
  });

  it("is the waiter who gave it to the bill, not the till that spreads it", async () => {
    const { bill } = (await ok(claire("POST", "/api/waiter/bills", { tableName: "T3", covers: 2 }))).data;
    const { order } = await ok(
      claire("POST", `/api/waiter/bills/${bill.id}/orders`, { items: [line("saumon")], idempotencyKey: "bill" }),
    );
    // One object serves both calls, so the till sends exactly the terms that Karim put on the
    // bill. Léa's call passes without the right because the discount is his.
    const discount = { type: "amount", value: 5 };
    await ok(karim("PATCH", `/api/waiter/bills/${bill.id}`, { discount }));
    await ok(lea("PATCH", `/api/orders/${order.id}/table-discount`, { discount }));
    expect(await named(order)).toEqual(["Karim"]);
  });

  it("is nobody who left hours ago, however long the guests are said to have sat", async () => {
    // Called for its effect alone: Claire has been at this till, a minute before Léa and over
    // three hours before the sale.
    demoClient(server, "claire", "terrace");
    const openedAt = new Date(clock).toISOString();
    clock += 60_000;
    const cashier = demoClient(server, "lea", "terrace");
    // The clock is not set back. A test added below this one starts more than three hours later
    // than the others.
    clock += 3 * 3_600_000;
    const table = { id: "t9", openedAt };
    const discount = { type: "percent", value: 50, grantedBy: "claire" };
    const sell = (more: object) =>
      cashier("POST", "/api/orders", { restaurantId, items: [line("saumon")], table, ...more });

    // `openedAt` reaches back to when Claire was there, but it is only what the call says, so it
    // does not make her a granter of this order.
    expect((await sell({ discount })).status).toBe(403);
    const { order } = await ok(sell({}));

    // The till now reports the table as well, twice, with the early opening time and the discount
    // in Claire's name. The refusal after the loop shows that such a report lends her name no more
    // weight than the sale did.
    for (const revision of [1, 2]) {
      const told = {
        sessionId: "visit",
        joinedIds: [],
        tableId: "t9",
        tableName: "9",
        revision,
        status: "OPEN",
        covers: 2,
        openedAt,
        orderIds: [order.id],
        taken: 0,
        left: 10,
        session: { discount, items: [] },
      };

      await ok(
        cashier("PUT", "/api/admin/table-holds", {
          deviceId: "terrace",
          tables: [told],
          closed: [],
          known: [],
          givenUp: [],
          received: [],
          revision: 0,
        }),
      );
    }

    expect((await cashier("PATCH", `/api/orders/${order.id}/discount`, { discount })).status).toBe(403);
  });
});
