/*
 * Drives orders through the HTTP routes of a test server, as two members at two tills, and checks
 * what each change does to the order, its money, its points, the stock and the trace. The answers
 * are compared with `ORDER_ACTS`, with fresh reads, and with records taken straight from the
 * store. All tests share one server, one store and one clock, so each makes its own orders, and
 * balances or stock are compared with a value read or set shortly before. One test differs: it
 * searches the source files for code that writes orders.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { ORDER_ACTS, type OrderAct, type OrderStage } from "@/core/orders/orderActs";
import { COMPTOIR } from "../demo/signIn";
import { kinds } from "../model";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

const restaurantId = COMPTOIR.id;
// A Tuesday at ten in Paris: no timed menu and no happy hour.
let clock = Date.parse("2026-03-03T09:00:00Z");
let server: TestServer;
let owner: DemoClient;
let other: DemoClient;

beforeAll(async () => {
  // The server asks this function for the time, and it reads `clock` at each call. Adding to the
  // variable is therefore enough to move the server's day on.
  server = await startTestServer({ now: () => new Date(clock) });
  // Two members at two devices: the tests on conflicts and on card charges need both to differ.
  owner = demoClient(server, "claire", "till-1");
  other = demoClient(server, "karim", "till-2");
});
beforeEach(() => {
  // The clock stands still but for this and what single tests add. The whole file moves it by
  // about a hundred minutes, so prices tied to an hour have to stay out of that span for the sums
  // below to hold.
  clock += 60_000;
});
afterAll(() => server.dispose());

/**
 * Hands the body to `expect` as its message, so that a failed call shows what the server said.
 * Calls that are meant to be refused are awaited without it.
 */
const ok = async (answer: ReturnType<DemoClient>) => {
  const { status, body } = await answer;
  expect(status, JSON.stringify(body)).toBe(200);
  return body;
};

/**
 * `more` comes last and wins: `line("entrecote", { quantity: 8 })` asks for eight, not one.
 */
const line = (productId: string, more: object = {}) => ({ productId, quantity: 1, ...more });
const make = async (items: object[], more: object = {}, by = owner) =>
  (await ok(by("POST", "/api/orders", { restaurantId, items, ...more }))).order;
const read = async (id: string) => (await ok(owner("GET", `/api/admin/orders/${id}`))).order;
/**
 * Sends no `from`, so the server is not told which status the sender had in mind. The tests on
 * late moves build their own request with it.
 */
const move = (id: string, status: string) => ok(owner("PUT", `/api/admin/kds/${id}/status`, { status }));
/**
 * Returns the raw answer, as `confirm` does, so that a test can look at a refusal.
 */
const open = (id: string, more: object = {}, by = owner) =>
  by("POST", "/api/payments/counter", { orderId: id, ...more });
const confirm = (id: string, more: object = {}, by = owner) =>
  by("POST", "/api/payments/counter/confirm", { orderId: id, paymentMethod: "CASH", ...more });

/**
 * Opens the payment and then confirms it. `more` goes into the confirmation alone: an `expected`
 * sum given here is not compared at the opening.
 */
const pay = async (id: string, more: object = {}) => {
  await ok(open(id));
  return (await ok(confirm(id, more))).order;
};

/**
 * Reads the store itself, since the checks need every leg with its kind. The order's id is passed
 * as `state`, by which payments are listed here.
 */
const legs = (id: string) => kinds(server.context.store).payments.list(restaurantId, { state: id });
/**
 * Leaves out deposits, what is taken back of them and refunds: what remains is the turnover booked
 * at the confirmation, with the tip in each leg.
 */
const sold = (id: string) => legs(id).flatMap(({ kind, amount, tip }) => (kind === "SALE" ? [{ amount, tip }] : []));
const traces = async (id: string) =>
  (await ok(owner("GET", `/api/admin/orders/${id}/trace`))).data.entries as Array<{
    action: string;
    detail?: Record<string, unknown>;
  }>;
/**
 * Undefined when no account has that number, hence the `?? 0` where a balance is used in a
 * calculation. The account is looked up by digits without spaces.
 */
const pointsOf = (digits: string) =>
  kinds(server.context.store).loyaltyAccounts.findByRef(digits, restaurantId)?.record.points;
const deposit = (orderId: string, amount: number) =>
  ok(owner("POST", "/api/admin/cash/deposits", { orderId, amount, deviceId: "till-1" }));

it("takes back nothing that a colleague has done since when a move arrives late", async () => {
  const { id } = await make([line("the")]);
  const late = async (status: string, from: string) =>
    (await ok(owner("PUT", `/api/admin/kds/${id}/status`, { status, from }))).order.status;

  await move(id, "PREPARING");
  await move(id, "READY");
  // The sender still believed the order to be PENDING. The answer is 200 all the same, with the
  // order as it is: READY stays.
  expect(await late("PREPARING", "PENDING")).toBe("READY");
  // Taken back on purpose.
  expect(await late("PREPARING", "READY")).toBe("PREPARING");
  await move(id, "COMPLETED");
  expect(await late("READY", "PREPARING")).toBe("COMPLETED");
  // A late step forward was answered with the present status. A step back on a completed order is
  // refused instead.
  expect((await owner("PUT", `/api/admin/kds/${id}/status`, { status: "PREPARING", from: "READY" })).status).toBe(400);
});

it("calls no order paid that is not", async () => {
  const { id } = await make([line("the")]);
  const claim = async (more: object = {}) =>
    (await owner("PUT", `/api/admin/kds/${id}/status`, { status: "PAID", ...more })).body.code;

  expect(await claim()).toBe("ORDER_NOT_PAID");
  await ok(open(id));
  // The entries are awaited from left to right, so the status is read after the refused claim and
  // shows that it changed nothing.
  expect([await claim({ from: "AWAITING_PAYMENT" }), (await read(id)).status]).toEqual([
    "ORDER_NOT_PAID",
    "AWAITING_PAYMENT",
  ]);
  await ok(confirm(id));
  expect((await move(id, "READY")).order.status).toBe("READY");
});

/** Brings a fresh order of two dishes to a stage. */
const stages: Record<OrderStage, (id: string) => Promise<unknown>> = {
  unpaid: async () => undefined,
  kitchen: (id) => move(id, "PREPARING"),
  // Served without being paid: the order is completed while its money is still owed.
  served: async (id) => {
    await move(id, "PREPARING");
    await move(id, "COMPLETED");
  },
  paid: (id) => pay(id),
  cancelled: (id) => move(id, "CANCELLED"),
};

interface Order {
  id: string;
  items: Array<{ id: string }>;
}

/** How each act reaches the back end. */
const doors: Partial<Record<OrderAct, Array<(order: Order, by: DemoClient) => ReturnType<DemoClient>>>> = {
  pay: [({ id }, by) => open(id, {}, by)],
  takeDeposit: [({ id }, by) => by("POST", "/api/admin/cash/deposits", { orderId: id, amount: 1, deviceId: "till-1" })],
  defer: [({ id }, by) => by("POST", `/api/orders/${id}/defer`, {})],
  edit: [
    ({ id }, by) => by("PATCH", `/api/orders/${id}/full-edit`, { items: [line("the"), line("frites"), line("cola")] }),
    ({ id }, by) => by("PATCH", `/api/orders/${id}/items`, { add: [line("cola")] }),
  ],
  adjust: [({ id }, by) => by("PATCH", `/api/orders/${id}/adjust`, { add: [line("cola")] })],
  voidItem: [
    ({ id, items }, by) =>
      by("POST", `/api/orders/${id}/items/${items[0]?.id}/cancel`, { quantity: 1, reason: "Erreur" }),
  ],
  moveItem: [
    ({ id, items }, by) => by("POST", `/api/orders/${id}/items/${items[0]?.id}/split`, { quantity: 1, toTable: "9" }),
  ],
  discount: [
    ({ id }, by) => by("PATCH", `/api/orders/${id}/discount`, { discount: { type: "percent", value: 10 } }),
    ({ id, items }, by) =>
      by("PATCH", `/api/orders/${id}/items/${items[0]?.id}/discount`, { discount: { type: "percent", value: 10 } }),
  ],
  tip: [({ id }, by) => by("PATCH", `/api/orders/${id}/tip`, { tip: 2 })],
  cancel: [
    ({ id }, by) => by("PUT", `/api/admin/kds/${id}/status`, { status: "CANCELLED" }),
    ({ id }, by) => by("POST", "/api/payments/counter/reject", { orderId: id }),
  ],
  refund: [({ id }, by) => by("POST", `/api/admin/orders/${id}/refund`, {})],
  credit: [({ id }, by) => by("POST", "/api/admin/credit-notes", { orderId: id, amount: 1, reason: "Geste" })],
  nameCustomer: [({ id }, by) => by("PATCH", `/api/admin/orders/${id}/customer`, { customerId: "camille-roux" })],
};

describe("what may be done with an order", () => {
  // Pairs each act that has a door with each stage: 13 acts and 5 stages make 65 cases. An act
  // that is missing from `doors` gets no case, as `Partial` lets it be left out.
  const cases = (Object.keys(doors) as OrderAct[]).flatMap((act) =>
    (Object.keys(stages) as OrderStage[]).map((stage) => [act, stage] as const),
  );

  it.each(cases)("%s · %s", async (act, stage) => {
    // An act with two doors runs twice, each time on a fresh order: the first door, if it
    // succeeds, has already changed the one it was given.
    for (const door of doors[act] ?? []) {
      const order: Order = await make([line("the"), line("frites")]);
      await stages[stage](order.id);
      const before = await read(order.id);
      // Three answers are possible: undefined, the act is not allowed at this stage; an empty
      // list, it is allowed and no right is tried; a list with names, it is refused to a member
      // without them.
      const rights = ORDER_ACTS[act][stage];
      // To cancel what is cancelled is a repeat, which a till without an answer makes.
      const isRepeat = act === "cancel" && stage === "cancelled";
      const { accounts } = server.context.sessions;

      if (rights?.length) {
        // Takes away all the listed rights at once, so the 403 does not tell whether one of them
        // would have been enough. The overrides stay with the account on the shared server and are
        // emptied again for the next case.
        accounts.patch(restaurantId, "hugo", { overrides: { granted: [], revoked: [...rights] } });
        expect((await door(order, demoClient(server, "hugo"))).status, "without the right").toBe(403);
        accounts.patch(restaurantId, "hugo", { overrides: { granted: [], revoked: [] } });
        // Compares the whole order, not its status alone: a refusal for lack of a right must leave
        // no mark on it.
        expect(await read(order.id)).toEqual(before);
      }

      const { status, body } = await door(order, owner);
      if (rights) expect(status, JSON.stringify(body)).toBe(200);
      else if (!isRepeat) expect([status, (await read(order.id)).edition]).toEqual([400, before.edition]);
    }
  });
});

it("counts cash that was taken at a table until its order is settled, and none that is told later", async () => {
  const tell = ({ id }: Order, by: DemoClient) =>
    by("POST", "/api/admin/cash/table-partials", { orderId: id, amount: 1, deviceId: "till-1" });
  const { accounts } = server.context.sessions;

  for (const stage of ["unpaid", "kitchen", "served", "paid", "cancelled"] as const) {
    const order: Order = await make([line("the")]);
    await stages[stage](order.id);
    // The right is taken from the unpaid stage for all five stages, as `takeDeposit` may have no
    // entry for the later ones. The 403 is expected at each of them.
    const revoked = ORDER_ACTS.takeDeposit.unpaid ?? [];
    accounts.patch(restaurantId, "hugo", { overrides: { granted: [], revoked: [...revoked] } });
    expect((await tell(order, demoClient(server, "hugo"))).status).toBe(403);
    accounts.patch(restaurantId, "hugo", { overrides: { granted: [], revoked: [] } });
    await ok(tell(order, owner));
    const partials = legs(order.id).filter(({ kind }) => kind === "TABLE_PARTIAL");
    // The call succeeds at every stage, because the cash was taken whatever became of the order.
    // For a paid or cancelled order it must book no such leg; for the other three stages it books
    // one.
    expect(partials, stage).toHaveLength(["paid", "cancelled"].includes(stage) ? 0 : 1);
  }
});

describe("two people at one order", () => {
  it("refuses the second of two edits with what the first one changed, and knows its own repeat", async () => {
    const order = await make([line("the")]);
    // An order that has not been changed may have no edition, which counts as 0.
    const seen = order.edition ?? 0;
    const edit = (items: object[], by: DemoClient) => by("PATCH", `/api/orders/${order.id}/full-edit`, { items, seen });
    await ok(edit([line("the"), line("frites")], owner));
    const refused = await edit([line("the"), line("cola")], other);
    // The refusal carries the order as it now is, with tea and fries, so that the second till can
    // show what changed.
    expect([refused.status, refused.body.code, refused.body.order.items.length]).toEqual([409, "ORDER_CHANGED", 2]);
    // The answer was lost: the same again is the same edit.
    await ok(edit([line("the"), line("frites")], owner));
    // With its `editId`, an edit repeated after a lost answer changes nothing more. The same dishes from a colleague's
    // edit are added.
    const at = (await read(order.id)).edition;
    // `seen` stays at the edition from before the first save. Later saves with the same `editId`
    // still pass, since what they have not seen is their own work.
    const save = (editId: string, frites: number, by: DemoClient) =>
      by("PATCH", `/api/orders/${order.id}/full-edit`, {
        items: [line("the"), line("frites", { quantity: frites })],
        seen: at,
        editId,
      });

    await ok(save("here", 2, owner));
    await ok(save("here", 2, owner));
    await ok(save("here", 3, owner));
    await ok(save("here", 2, owner));
    // Refused although it asks for exactly what the order holds by now: another `editId` with an
    // old `seen` is a conflict. The two fries in the answer show that the repeats above added
    // nothing.
    expect((await save("there", 2, other)).body).toMatchObject({
      code: "ORDER_CHANGED",
      order: { items: [{}, { quantity: 2 }] },
    });
    // What the kitchen does is no change of what was ordered.
    const { edition } = await read(order.id);
    await move(order.id, "PREPARING");
    // `edition` was read before the kitchen's move. That it is still accepted shows that a change
    // of status does not raise it.
    await ok(other("PATCH", `/api/orders/${order.id}/items`, { add: [line("cola")], seen: edition }));
  });

  it("takes no other sum than the one that the person saw, neither by card nor in cash", async () => {
    const order = await make([line("the")], { tip: 1 });
    expect(order.due).toMatchObject({ total: 3.9, tip: 1, left: 4.9 });
    await ok(other("PATCH", `/api/orders/${order.id}/items`, { add: [line("frites")] }));
    // The sum seen before the fries came: 3.9 and a tip of 1 make 4.9. With fries at 4.9 the order
    // costs 8.8, and 9.8 is due.
    const stale = { expected: order.due.left };
    expect((await open(order.id, { ...stale, charging: true })).body).toMatchObject({
      code: "AMOUNT_CHANGED",
      order: { total: 8.8 },
    });
    // Without `expected` there is nothing to compare, so the opening passes. The stale sum has to
    // be caught at the confirmation too, before any leg is booked.
    await ok(open(order.id));
    expect((await confirm(order.id, stale)).body.code).toBe("AMOUNT_CHANGED");
    expect(legs(order.id)).toEqual([]);
    await ok(confirm(order.id, { expected: 9.8 }));
  });

  it("leaves an order alone while another till charges a card for it", async () => {
    const order = await make([line("the")]);
    await ok(open(order.id, { expected: 3.9, charging: true }));
    // Sent one after the other, each awaited: a cancellation, an added dish, another opening and a
    // confirmation, all from the second till.
    const refused = [
      await other("PUT", `/api/admin/kds/${order.id}/status`, { status: "CANCELLED" }),
      await other("PATCH", `/api/orders/${order.id}/items`, { add: [line("frites")] }),
      await open(order.id, {}, other),
      await confirm(order.id, {}, other),
    ];

    expect(refused.map(({ body }) => body.code)).toEqual(Array(4).fill("ORDER_CHARGING"));
    // The kitchen may go on during the charge, since its move alters neither the dishes nor the
    // sum.
    await move(order.id, "PREPARING");
    // The card was refused: the till lets go.
    await ok(open(order.id, { charging: false }));
    await ok(open(order.id, {}, other));
    // A till that died in the middle does not keep it for ever.
    await ok(open(order.id, { charging: true }));
    // Eleven minutes later the first till's hold no longer counts, and the other till may confirm.
    clock += 11 * 60_000;
    await ok(confirm(order.id, {}, other));
  });
});

describe("what is owed", () => {
  it.each([
    // deposit, tip, what is left in the order, what is due, what is sold
    ["less than the meal", 5, 0, "frites", { left: 0, toReturn: 0.1 }, [{ amount: 4.9, tip: 0 }]],
    ["more than the meal that is left", 5, 0, "the", { left: 0, toReturn: 1.1 }, [{ amount: 3.9, tip: 0 }]],
    [
      "into the tip",
      5,
      3,
      "the",
      { left: 1.9, toReturn: 0 },
      [
        { amount: 1.9, tip: 1.9 },
        { amount: 5, tip: 1.1 },
      ],
    ],
  ])("a deposit that reaches %s", async (_name, taken, tip, kept, due, sales) => {
    const order = await make([line("the"), line("frites")], { tip });
    await deposit(order.id, taken);
    const gone = order.items.find((item: { productId: string }) => item.productId !== kept);
    // The dish goes after the deposit was taken: that is how five euros can exceed the 4.9 of the
    // fries or the 3.9 of the tea.
    await ok(owner("PATCH", `/api/orders/${order.id}/items`, { remove: [gone.id] }));
    expect((await read(order.id)).due).toMatchObject({ deposit: taken, ...due });
    // Below zero when money goes back: with 0 left and 0.1 to return, the till confirms -0.1. In
    // the third case tea and tip make 6.9, the deposit covers 5, and 1.9 is left, all of it tip.
    await pay(order.id, { expected: due.left - due.toReturn });
    expect(
      sold(order.id)
        .filter(({ amount }) => amount !== 0)
        .sort((a, b) => a.amount - b.amount),
    ).toEqual(sales);
    // Counts the deposit, its taking back and the sale together. What remains is what was kept:
    // 6.9 in the third case. Sums of decimals are not exact, hence `toBeCloseTo`.
    const sum = legs(order.id).reduce((total, leg) => total + leg.amount, 0);
    expect(sum).toBeCloseTo((await read(order.id)).total + tip);
    // The receipt lists what was taken before too: it adds up to what the order costs.
    expect((await read(order.id)).paymentLines).toEqual(
      due.left > 0 ? [taken, due.left].map((amount) => ({ method: "CASH", amount })) : undefined,
    );
  });

  it("asks for what a change of a paid order costs more until it is paid, and not once more", async () => {
    const order = await make([line("the")]);
    await pay(order.id);
    // The balance alone: the 3.9 paid for the tea is not asked for again.
    expect((await ok(owner("PATCH", `/api/orders/${order.id}/adjust`, { add: [line("frites")] }))).order.due.left).toBe(
      4.9,
    );
    await ok(open(order.id, { expected: 4.9, charging: true }));
    await ok(owner("POST", `/api/orders/${order.id}/adjust/collect`, { method: "CASH", amount: 4.9 }));
    expect((await read(order.id)).due.left).toBe(0);
  });
});

describe("points", () => {
  it("go back as far as the order costs less, and with the reward's dish", async () => {
    // Gives the account enough points to spend, whichever tests ran before.
    await pay((await make([line("entrecote", { quantity: 8 })], { customerId: "nadia-benali" })).id);
    const before = pointsOf("0639980245") ?? 0;
    const order = await make([line("the"), line("bavette")], {
      loyaltyRedeem: { phone: "06 39 98 02 45", points: 100 },
    });

    // The points leave the account when the order is made, before anything is paid.
    expect(pointsOf("0639980245")).toBe(before - 100);
    await ok(owner("PATCH", `/api/orders/${order.id}/items`, { remove: [order.items[1].id] }));
    // The tea costs 3.90: so much of the five euros is used.
    expect([(await read(order.id)).due.left, pointsOf("0639980245")]).toEqual([0, before - 78]);
    await move(order.id, "CANCELLED");
    expect(pointsOf("0639980245")).toBe(before);
  });

  it("of a paid order are those of the customer that it is given to", async () => {
    const order = await make([line("entrecote")]);
    await pay(order.id);
    const name = (customerId: string) => ok(owner("PATCH", `/api/admin/orders/${order.id}/customer`, { customerId }));
    const balances = () => [pointsOf("0639980112") ?? 0, pointsOf("0639980245") ?? 0];
    const [camille = 0, nadia = 0] = balances();
    await name("camille-roux");
    // The order was paid without a customer. Naming one afterwards credits the points, and naming
    // another moves them instead of giving them twice.
    expect(balances()).toEqual([camille + 26, nadia]);
    await name("nadia-benali");
    expect(balances()).toEqual([camille, nadia + 26]);
    // What a change costs more earns its points when it is paid, whoever the customer is by then.
    await ok(owner("PATCH", `/api/orders/${order.id}/adjust`, { add: [line("frites")] }));
    await name("camille-roux");
    // Still 26: the fries were added, but their 4.9 is not paid yet.
    expect(balances()).toEqual([camille + 26, nadia]);
    await ok(owner("POST", `/api/orders/${order.id}/adjust/collect`, { method: "CASH", amount: 4.9 }));
    const { total, items } = await read(order.id);
    // Rounded down once, over the whole total. Rounding 26 and 4.9 apart would give 30 points,
    // where the whole can come to 31.
    const earned = Math.floor(total);
    expect(balances()).toEqual([camille + earned, nadia]);
    // Camille had the order before, and gave those points back then: a dish takes along its share of the others only.
    await ok(
      owner("POST", `/api/admin/orders/${order.id}/refund`, {
        itemIds: [items.find(({ productId }: { productId: string }) => productId === "frites").id],
      }),
    );
    expect(balances()).toEqual([camille + earned - Math.round((earned * 4.9) / total), nadia]);
    await ok(owner("POST", `/api/admin/orders/${order.id}/refund`, {}));
    expect(balances()).toEqual([camille, nadia]);
  });

  it("stay for what is still paid when a dish is given back after another was taken off", async () => {
    const order = await make([line("entrecote"), line("frites"), line("soupe-oignon")]);
    await pay(order.id);
    // Read before the customer is named, so that the difference covers the credit and both
    // withdrawals.
    const before = pointsOf("0639980112") ?? 0;
    await ok(owner("PATCH", `/api/admin/orders/${order.id}/customer`, { customerId: "camille-roux" }));
    const idOf = (dish: string) => order.items.find(({ productId }: { productId: string }) => productId === dish).id;
    await ok(owner("PATCH", `/api/orders/${order.id}/adjust`, { remove: [idOf("entrecote")] }));
    await ok(owner("POST", `/api/admin/orders/${order.id}/refund`, { itemIds: [idOf("frites")] }));
    // Entrecote and fries are gone by two different ways, and the nine points of the soup must
    // remain: neither withdrawal may count the other's dish again.
    expect(pointsOf("0639980112")).toBe(before + 9);
  });
});

it("lets nobody take off a dish that the kitchen has without the right, at any door, and tells the controls who did", async () => {
  const { accounts } = server.context.sessions;
  // With `edit_order` but without `void_item`, a refusal can come from the missing second right
  // alone.
  accounts.patch(restaurantId, "hugo", { overrides: { granted: ["edit_order"], revoked: ["void_item"] } });
  const hugo = demoClient(server, "hugo");
  const unpaid = await make([line("the"), line("frites")]);
  await move(unpaid.id, "PREPARING");
  const paid = await make([line("the"), line("frites")]);
  await pay(paid.id);
  // Its ticket is out, though the till could not say so afterwards.
  const seated = await make([line("the"), line("frites")], { tableName: "9" });
  // A function of the member, so that the same three requests can be refused to one and granted to
  // the other.
  const attempts = (by: DemoClient) => [
    by("PATCH", `/api/orders/${seated.id}/items`, { remove: [seated.items[1].id] }),
    by("PATCH", `/api/orders/${unpaid.id}/full-edit`, { items: [line("the")] }),
    by("PATCH", `/api/orders/${paid.id}/adjust`, { remove: [paid.items[1].id] }),
  ];

  expect(
    (
      await Promise.all([
        ...attempts(hugo),
        hugo("PATCH", `/api/orders/${unpaid.id}/items`, { remove: [unpaid.items[1].id] }),
      ])
    ).map(({ status }) => status),
  ).toEqual([403, 403, 403, 403]);
  // He may still add a dish: only taking one off needs the right.
  await ok(hugo("PATCH", `/api/orders/${unpaid.id}/items`, { add: [line("the")] }));
  // By now the unpaid order holds tea, fries and the tea that hugo added. The owner's edit leaves
  // one tea, so fries and a tea are taken off: 4.9 + 3.9 = 8.8, the amount that the controls must
  // name.
  await Promise.all(attempts(owner).map(ok));
  accounts.patch(restaurantId, "hugo", { overrides: { granted: [], revoked: [] } });
  const { entries } = await ok(owner("GET", "/api/admin/cash/controls?days=1"));
  const voids = entries.filter(({ kind }: { kind: string }) => kind === "Annulation");
  // Looks for one entry among others, because earlier tests on this server cancelled dishes on the
  // same day.
  expect(voids).toEqual(
    expect.arrayContaining([
      expect.objectContaining({
        orderNumber: unpaid.displayOrderNumber,
        detail: "Frites maison, Thé ou infusion",
        amount: 8.8,
        operator: "Claire",
      }),
    ]),
  );
  // Compares the full list in order: an entry left by one of the refused attempts would make it
  // fail.
  expect((await traces(unpaid.id)).map(({ action }) => action)).toEqual([
    "ORDER_CREATED",
    "ITEM_MODIFIED",
    "ORDER_ADJUSTMENT",
  ]);
});

it("is the only way to write an order that exists", () => {
  const folder = join(import.meta.dirname, "..");
  // Paths come back relative to `server`, which is why the expected names begin with `orders/`.
  // Tests are left out of the search.
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter(
    (file) => file.endsWith(".ts") && !file.endsWith(".test.ts"),
  );
  // A new order has nothing before it; an offline sale may find the order of its first attempt.
  const writers = files.filter((file) =>
    /saveOrder\(\s*desk,(?!\s*null)/.test(readFileSync(join(folder, file), "utf8")),
  );

  // A call counts when `desk` is its first argument and the second is not `null`. A further file
  // that saves over an existing order makes this fail, and should go through `change.ts` instead.
  expect(writers.sort()).toEqual(["orders/change.ts", "orders/create.ts"]);
});

describe("a dish of which there is none left", () => {
  const left = () => kinds(server.context.store).products.get(restaurantId, "cola").stock?.quantity;

  // Steps the clock before and after, as it would otherwise stand still: the count must lie
  // clearly between the order and what is given back later.
  const count = async (quantity: number) => {
    clock += 1000;
    await ok(owner("PUT", "/api/admin/stock/cola", { quantity }));
    clock += 1000;
  };

  // Cancels one unit of the first line, so the dish under test has to come first in the order.
  const cancel = ({ id, items }: Order, reason = "Produit indisponible") =>
    ok(owner("POST", `/api/orders/${id}/items/${items[0]?.id}/cancel`, { quantity: 1, reason }));

  it.each<[string, number, (order: Order) => Promise<unknown>]>([
    ["cancelled at its table", 0, cancel],
    ["cancelled with its order", 0, ({ id }) => move(id, "CANCELLED")],
    [
      "refunded",
      0,
      async ({ id, items }) => {
        await pay(id);
        await ok(owner("POST", `/api/admin/orders/${id}/refund`, { itemIds: [items[0]?.id] }));
      },
    ],
    [
      "cancelled at the table that it was moved to",
      0,
      async ({ id, items }) => {
        const split = owner("POST", `/api/orders/${id}/items/${items[0]?.id}/split`, { quantity: 1, toTable: "T9" });
        const { order } = await ok(split);
        // Moving a dish to another table neither uses nor returns stock. The new order's line must
        // still be known as one sold before the count.
        expect(left()).toBe(0);
        clock += 1000;
        await cancel(order);
      },
    ],
    [
      "ordered again after a delivery, and then cancelled",
      3,
      async ({ id }) => {
        // Three arrive, one is ordered, two are left. Cancelling the new line, third in the order,
        // makes three again: it was sold after the count of zero, so it comes back.
        await ok(owner("POST", "/api/admin/stock/cola/movements", { type: "IN", quantity: 3 }));
        clock += 1000;
        const { order } = await ok(owner("PATCH", `/api/orders/${id}/items`, { remove: [], add: [line("cola")] }));
        expect(left()).toBe(2);
        clock += 1000;
        await cancel({ id, items: [order.items[2]] });
      },
    ],
  ])("stays off sale when it is %s", async (_name, expected, act) => {
    await count(8);
    const order = await make([line("cola"), line("the")]);
    // The count of zero comes after the sale. One dish given back would make it 1 and put the
    // product on sale again, though the count found none.
    await count(0);
    await act(order);
    expect(left()).toBe(expected);
  });

  it("comes back into a count that found some, and where the last one was only sold", async () => {
    await count(1);
    // Here the stock fell to zero by the sale itself, not by a count, so the cancelled dish comes
    // back.
    await cancel(await make([line("cola"), line("the")]), "Erreur de commande");
    expect(left()).toBe(1);
    const order = await make([line("cola"), line("the")]);
    // The four were counted with the ordered one already gone, so its return makes five.
    await count(4);
    await cancel(order);
    expect(left()).toBe(5);
  });
});

it("puts back into the stock what was not handed over yet, whether it is taken off or paid back", async () => {
  const { products } = kinds(server.context.store);
  const left = () => products.get(restaurantId, "cola").stock?.quantity;
  // Earlier tests have changed this stock, so the start is read and not assumed.
  const start = left();

  const sale = async (status?: string) => {
    const order = await make([line("cola"), line("the")]);
    await pay(order.id);
    if (status) await move(order.id, status);
    return order;
  };

  const taken = await sale();
  await ok(owner("PATCH", `/api/orders/${taken.id}/adjust`, { remove: [taken.items[0].id] }));
  const refunded = await sale();
  await ok(owner("POST", `/api/admin/orders/${refunded.id}/refund`, { itemIds: [refunded.items[0].id] }));
  // The second refund covers the rest of the order. The cola returned just before must not enter
  // the stock twice.
  await ok(owner("POST", `/api/admin/orders/${refunded.id}/refund`, {}));
  expect(left()).toBe(start);
  const eaten = await sale("COMPLETED");
  await ok(owner("POST", `/api/admin/orders/${eaten.id}/refund`, {}));
  // A completed order has been handed over: its money goes back, but its cola stays used, so the
  // count ends one below the start.
  expect(left()).toBe((start ?? 0) - 1);
});
