import { randomUUID } from "node:crypto";
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { wait } from "@/core/lib/wait";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { newOrders, openTillPage, TABLE } from "./testing/tillPage";

/** Guests go to the counter to pay: it knows of their table's deals only what stands on its orders. */

let backEnd: BackEnd;
let isNew: (orderId: string) => boolean;
/** What does not reach the server. */
let lost = "";
/** What the server refuses to whoever is signed in. */
let refused = "";
let repriced = 0;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onRequest", async ({ url, raw }, reply) => {
        if (url.endsWith("/formulas/reapply")) repriced += 1;
        if (refused && url.endsWith(refused)) await reply.code(403).send({ message: "Réservé au patron." });
        if (!lost || !url.endsWith(lost)) return;

        reply.hijack();
        raw.socket.destroy();
      });
    },
  });
});
beforeEach(() => {
  localStorage.clear();
  isNew = newOrders(backEnd);
});
afterAll(() => backEnd.dispose());

const OTHER = "table-6";
const OFFERED = { type: "free", value: 0 } as const;

async function openBar() {
  const page = await openTillPage(backEnd);
  const [{ formulasStore }, { catalogIndexes }, { startTellingPrices }] = await Promise.all([
    import("@/pricing/formulasStore"),
    import("@/pricing/catalogIndexes"),
    import("./shared/tellPrices"),
  ]);

  const beers = ["blonde", "ipa"];
  catalogIndexes.setState({ categoryIndex: new Map(beers.map((id) => [id, ["bieres"]])) });
  await formulasStore.getState().load();
  onTestFinished(startTellingPrices());

  /** Four beers cost what three do. */
  const order = async (tableId: string, quantity: number) => {
    if (!page.session(tableId)) page.store().openSession(tableId, 2);
    page.store().addLinesToTable(tableId, [{ menuItemId: "blonde", name: "Blonde", price: 4, quantity }]);
    await page.send(() => true, tableId);
  };

  /** The counter's sum of each table. */
  const asked = () => {
    const orders = kinds(backEnd.context.store)
      .orders.list(COMPTOIR.id)
      .filter(({ id }) => isNew(id));

    return [TABLE, OTHER].map((tableId) =>
      orders
        .filter(
          ({ id, status }) => page.session(tableId)?.orders.some((order) => order.id === id) && status !== "CANCELLED",
        )
        .reduce((sum, { total }) => sum + total, 0),
    );
  };

  return { page, order, asked };
}

type Bar = Awaited<ReturnType<typeof openBar>>;

const offer =
  (quantity: number, isTakenBack = false) =>
  async ({ page }: Bar) => {
    const { discountDishes } = await import("./table/discountDishes");
    const line = page.session()?.items.find(({ lineDiscount }) => Boolean(lineDiscount) === isTakenBack);
    expect(await discountDishes(TABLE, [{ id: line?.id ?? "", quantity }], isTakenBack ? null : OFFERED)).toBe(true);
  };

const move =
  (fromId: string, toId: string, quantity: number) =>
  async ({ page }: Bar) => {
    const { transferTableLine } = await import("@/tables/server/moveLine");
    expect(await transferTableLine(fromId, page.lineOf("Blonde", fromId), quantity, toId, toId)).toBe(true);
  };

it.each([
  { act: "one of four is offered", beers: [4, 0], steps: [offer(1)], sums: [12, 0] },
  { act: "two of four are offered", beers: [4, 0], steps: [offer(2)], sums: [8, 0] },
  { act: "one is offered, and paid for after all", beers: [4, 0], steps: [offer(1), offer(1, true)], sums: [12, 0] },
  { act: "one of four goes to another table", beers: [4, 0], steps: [move(TABLE, OTHER, 1)], sums: [12, 4] },
  { act: "two join two others", beers: [2, 2], steps: [move(OTHER, TABLE, 2)], sums: [12, 0] },
  {
    act: "two tables become one",
    beers: [2, 2],
    steps: [
      async () => {
        const { mergeTables } = await import("./table/actions/moveTable");
        expect(await mergeTables(OTHER, TABLE)).toBe(true);
      },
    ],
    sums: [12, 0],
  },
])("has the counter ask for what the tables show when $act", async ({ beers: [here = 0, there = 0], steps, sums }) => {
  const bar = await openBar();
  await bar.order(TABLE, here);
  if (there) await bar.order(OTHER, there);
  for (const step of steps) await step(bar);
  await vi.waitFor(() => expect(bar.asked()).toEqual(sums), 5000);
  expect([await bar.page.left(), await bar.page.left(OTHER)]).toEqual(sums);
});

const cancel =
  (quantity: number) =>
  async ({ page }: Bar) => {
    const { cancelTableLine } = await import("@/tables/server/cancelLine");
    expect(await cancelTableLine(TABLE, page.lineOf("Blonde"), quantity, "Erreur de saisie")).toBe(true);
  };

/** Another till takes it off, and its server leaves the others their shares of the deal. */
const cancelElsewhere = async ({ page }: Bar) => {
  const { backendOrderId, backendLineId } = page.lineOf("Blonde");
  const body = { quantity: 1, reason: "Erreur de saisie" };
  await demoClient(backEnd, "claire", "counter")(
    "POST",
    `/api/orders/${backendOrderId}/items/${backendLineId}/cancel`,
    body,
  );
  const { fetchOrder } = await import("@/core/orders/service/orderService");
  const { hearOfOrder } = await import("@/app/realtime/serverEvents");
  hearOfOrder(await fetchOrder(backendOrderId ?? ""));
};

it.each([
  { act: "cancelled", change: cancel(1), sums: [12, 0] },
  { act: "cancelled at another till", change: cancelElsewhere, sums: [12, 0] },
  { act: "moved", change: move(TABLE, OTHER, 1), sums: [12, 4] },
  { act: "offered", change: offer(1), sums: [12, 0] },
  { act: "offered while the server does not answer", change: offer(1), sums: [12, 0], isUnanswered: true },
])(
  "asks for three beers when one of four is $act after a soup was paid at the counter",
  async ({ change, sums, isUnanswered }) => {
    let bar = await openBar();
    await bar.order(TABLE, 4);
    bar.page.store().addLinesToTable(TABLE, [{ menuItemId: "soupe-oignon", name: "Soupe", price: 8.9, quantity: 1 }]);
    await bar.page.send(() => true);
    const soup = bar.page.session()?.orders.at(-1)?.id ?? "";
    const counter = demoClient(backEnd, "claire", "counter");
    await counter("POST", "/api/payments/counter", { orderId: soup });
    await counter("POST", "/api/payments/counter/confirm", {
      orderId: soup,
      paymentMethod: "CASH",
      deviceId: "counter",
    });
    expect(await bar.page.left()).toBe(12);

    if (isUnanswered) {
      lost = "/formulas/reapply";
      await change(bar);
      expect(bar.asked()).toEqual([8.9 + 9, 0]);
      lost = "";
      // Whoever opens the till again finds it as it was left.
      bar = await openBar();
      await (await import("@/core/connection/openWork")).goOnWithWorks();
    } else await change(bar);

    const [here = 0, there] = sums;
    await vi.waitFor(() => expect(bar.asked()).toEqual([8.9 + here, there]), 5000);
    expect([await bar.page.left(), await bar.page.left(OTHER)]).toEqual(sums);
  },
);

it.each([
  { act: "one of the others is cancelled", change: cancel(1), sum: 11, left: 8, again: 1 },
  { act: "one of the others is offered", change: offer(1), sum: 11, left: 8, again: 1 },
  { act: "one of the others goes to another table", change: move(TABLE, OTHER, 1), sum: 11, left: 8, again: 1 },
  { act: "all others are cancelled", change: cancel(3), sum: 3, left: 0, again: 3 },
])(
  "asks no more than their price for the beers that are left when a friend has paid one of four and $act",
  async ({ change, sum, left, again }) => {
    const bar = await openBar();
    const { tableDue } = await import("@/tables/tableDue");
    await bar.order(TABLE, 4);
    expect(await bar.page.pay(["Blonde"], "COUNTER", 3)).toBe("part");
    await change(bar);
    expect(tableDue(bar.page.session()!)).toBe(left);
    // The counter knows it before anybody has looked at the bill.
    await vi.waitFor(() => expect(bar.asked()[0]).toBe(sum), 5000);
    expect(await bar.page.left()).toBe(left);
    // With four of them again there is a deal again, and nothing to give.
    await bar.order(TABLE, again);
    await vi.waitFor(() => expect(bar.asked()[0]).toBe(12), 5000);
    expect(await bar.page.left()).toBe(9);
  },
);

it("frees a table whose only beer a friend has paid for as one of four", async () => {
  const bar = await openBar();
  const { goOnWithWorks } = await import("@/core/connection/openWork");
  await bar.order(TABLE, 4);
  const orderId = bar.page.session()?.orders[0]?.id ?? "";
  expect(await bar.page.pay(["Blonde"], "COUNTER", 3)).toBe("part");
  await cancel(3)(bar);
  await goOnWithWorks();
  expect(bar.page.session()).toBeUndefined();
  const { payments } = kinds(backEnd.context.store);
  const booked = payments.list(COMPTOIR.id).filter((payment) => payment.orderId === orderId);
  expect(booked.map(({ method, amount }) => [method, amount])).toEqual([["COUNTER", 3]]);
});

it("can be paid by whoever may give no discount, at what its orders cost", async () => {
  const bar = await openBar();
  await bar.order(TABLE, 4);
  expect(await bar.page.pay(["Blonde"], "COUNTER", 3)).toBe("part");
  refused = "/discount";
  onTestFinished(() => void (refused = ""));
  await cancel(1)(bar);
  expect(await bar.page.left()).toBe(9);
  expect((await bar.page.payUnits(TABLE, () => true, "CASH")).outcome).toBe("closed");
});

/** A table whose orders another till changes, and this one hears of it. */
async function openChangedBar(beers: readonly number[]) {
  const bar = await openBar();
  const [{ hearOfOrder }, { fetchOrder }, { goOnWithWorks }] = await Promise.all([
    import("@/app/realtime/serverEvents"),
    import("@/core/orders/service/orderService"),
    import("@/core/connection/openWork"),
  ]);

  for (const quantity of beers) await bar.order(TABLE, quantity);
  const orderIds = bar.page.session()?.orders.map(({ id }) => id) ?? [];

  return {
    ...bar,
    orderIds,
    fetchOrder,
    counter: demoClient(backEnd, "claire", "counter"),
    /** What the server announces of a change; then the till looks for open work, as it does every ten seconds. */
    hear: async () => {
      (await Promise.all(orderIds.map(fetchOrder))).forEach(hearOfOrder);
      await goOnWithWorks();
    },
  };
}

it.each([
  { act: "adds the fourth beer to one of its orders", beers: [2, 1], left: 2, sum: 12 },
  { act: "takes one of four off", beers: [2, 2], left: 1, sum: 12 },
  { act: "saves one of its orders as it was", beers: [2, 2], left: 2, sum: 12 },
  { act: "cancels one of its orders", beers: [2, 2], left: 0, sum: 8 },
])("has the counter ask for what the table shows when it $act", async ({ beers, left, sum }) => {
  const bar = await openChangedBar(beers);
  // Its dishes have the deal of all.
  const orderId = bar.orderIds.at(-1) ?? "";
  const items = [{ productId: "blonde", quantity: left }];
  if (left === 0) await bar.counter("POST", "/api/payments/counter/reject", { orderId });
  else await bar.counter("PATCH", `/api/orders/${orderId}/full-edit`, { items, applyFormulas: true });
  repriced = 0;
  await bar.hear();
  await vi.waitFor(() => expect(bar.asked()).toEqual([sum, 0]), 5000);
  await bar.hear();
  await wait(1500);
  expect(repriced).toBeLessThan(2);
  expect(await bar.page.left()).toBe(sum);
});

it("has the counter ask for what the table shows each time that it adds a dish", async () => {
  const bar = await openChangedBar([2, 2]);
  const orderId = bar.orderIds.at(-1) ?? "";

  for (const [productId, sum] of [
    ["expresso", 14.2],
    ["cola", 18.4],
  ] as const) {
    const items = (await bar.fetchOrder(orderId)).items.map(({ menuItemId, quantity }) => ({
      productId: menuItemId,
      quantity,
    }));

    await bar.counter("PATCH", `/api/orders/${orderId}/full-edit`, {
      items: [...items, { productId, quantity: 1 }],
      applyFormulas: true,
    });
    await bar.hear();
    await vi.waitFor(() => expect(bar.asked()).toEqual([sum, 0]), 5000);
  }
});

it("asks a friend for no more than their drink when the counter has collected a beer and added one", async () => {
  const bar = await openChangedBar([1, 2]);
  const { page, counter } = bar;
  const [first = "", second = ""] = bar.orderIds;
  page.store().addLinesToTable(TABLE, [{ menuItemId: "cola", name: "Cola", price: 4.2, quantity: 1 }]);
  await page.send(() => true);
  await counter("POST", "/api/payments/counter", { orderId: first });
  await counter("POST", "/api/payments/counter/confirm", {
    orderId: first,
    paymentMethod: "CASH",
    deviceId: "counter",
  });
  await bar.hear();
  const items = [{ productId: "blonde", quantity: 3 }];
  await counter("PATCH", `/api/orders/${second}/full-edit`, { items, applyFormulas: true });
  await bar.hear();
  // Four beers, but no server gives the deal that a paid one would make with the others.
  expect(await page.left()).toBe(12 + 4.2);
  expect(await page.pay(["Cola"], "CASH", 4.2)).toBe("part");
});

it("does not go on for ever with a till that sees other dishes of the same guests", async () => {
  const bar = await openChangedBar([2, 2]);
  repriced = 0;

  for (let round = 0; round < 4; round += 1) {
    for (const orderId of bar.orderIds)
      await bar.counter("POST", "/api/orders/formulas/reapply", { orderIds: [orderId] });
    await bar.hear();
  }

  expect(repriced - 4 * bar.orderIds.length).toBe(1);
});

it("leaves guests their deal when one order of it is paid at the counter before the other", async () => {
  const bar = await openBar();
  await bar.order(TABLE, 2);
  await bar.order(TABLE, 2);
  expect(await bar.page.left()).toBe(12);
  const orders = kinds(backEnd.context.store).orders;
  const [first = "", second = ""] = (bar.page.session()?.orders ?? []).map(({ id }) => id);
  const { total } = orders.get(COMPTOIR.id, first);
  const counter = demoClient(backEnd);
  await counter("POST", "/api/payments/counter", { orderId: first });
  await counter("POST", "/api/payments/counter/confirm", {
    orderId: first,
    paymentMethod: "CASH",
    deviceId: "counter",
  });
  const [{ hearOfOrder }, { fetchOrder }, { tableDue }] = await Promise.all([
    import("@/app/realtime/serverEvents"),
    import("@/core/orders/service/orderService"),
    import("@/tables/tableDue"),
  ]);

  hearOfOrder(await fetchOrder(first));
  // What stands on the plan, before anybody opens the bill.
  await vi.waitFor(() => expect(tableDue(bar.page.session()!)).toBe(12 - total), 5000);
  expect(await bar.page.left()).toBe(12 - total);
  expect(orders.get(COMPTOIR.id, second).total).toBe(12 - total);
});

it("asks friends for the same who had the same, though the dearer beers of their deal were paid at the counter", async () => {
  const bar = await openBar();
  const { page } = bar;
  await bar.order(TABLE, 5);
  page.store().addLinesToTable(TABLE, [{ menuItemId: "ipa", name: "IPA", price: 4.8, quantity: 3 }]);
  await page.send(() => true);
  expect(await page.left()).toBe(26.4);
  expect(await page.pay(["Blonde"], "COUNTER", 3.03)).toBe("part");
  const orderId = page.session()?.orders.at(-1)?.id ?? "";
  const counter = demoClient(backEnd, "claire", "counter");
  await counter("POST", "/api/payments/counter", { orderId });
  await counter("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH", deviceId: "counter" });
  // Both free ones were blondes.
  expect(await page.left()).toBe(8.97);
  // The seven that are left would make one deal, and an IPA's.
  await cancel(1)(bar);
  const amounts = [];
  while (page.session()) amounts.push((await page.payUnits(TABLE, () => true, "COUNTER", 1)).amount);
  expect(amounts).toEqual([2.19, 2.19, 2.19]);
});

it("asks a friend for no more than their drink when others order dearer beers after one has paid", async () => {
  const { page, order } = await openBar();
  page.store().openSession(TABLE, 2);
  page.store().addLinesToTable(TABLE, [{ menuItemId: "cola", name: "Cola", price: 4.2, quantity: 1 }]);
  await order(TABLE, 4);
  expect((await page.payUnits(TABLE, ({ itemId }) => itemId === page.lineOf("Blonde").id, "CASH", 2)).amount).toBe(6);
  page.store().addLinesToTable(TABLE, [{ menuItemId: "ipa", name: "IPA", price: 4.8, quantity: 2 }]);
  await page.send(() => true);
  expect(await page.left()).toBe(6 + 9.6 + 4.2);
  expect(await page.pay(["Cola"], "CASH", 4.2)).toBe("part");
  expect(await page.payUnits(TABLE, () => true, "CASH")).toEqual({ outcome: "closed", amount: 6 + 9.6 });
});

it("makes new deals after the counter has collected a part of the table", async () => {
  const bar = await openBar();
  await bar.order(TABLE, 2);
  await bar.order(TABLE, 2);
  const [first = ""] = (bar.page.session()?.orders ?? []).map(({ id }) => id);
  const counter = demoClient(backEnd);
  await counter("POST", "/api/payments/counter", { orderId: first });
  await counter("POST", "/api/payments/counter/confirm", {
    orderId: first,
    paymentMethod: "CASH",
    deviceId: "counter",
  });
  expect(await bar.page.left()).toBe(4);
  // Three beers more, and the fourth of them in another order.
  await bar.order(TABLE, 3);
  expect(await bar.page.left()).toBe(16);
  await bar.order(TABLE, 1);
  await vi.waitFor(() => expect(bar.asked()).toEqual([8 + 16, 0]), 15_000);
  expect(await bar.page.left()).toBe(16);
});

it("promises no deal with beers that are paid, and one with those that are not", async () => {
  const bar = await openBar();
  const { tableDue } = await import("@/tables/tableDue");

  const keyIn = (quantity: number) => {
    bar.page.store().addLinesToTable(TABLE, [{ menuItemId: "blonde", name: "Blonde", price: 4, quantity }]);
    return tableDue(bar.page.session()!);
  };

  await bar.order(TABLE, 2);
  await bar.order(TABLE, 1);
  bar.page.store().markOrderPaid(bar.page.session()?.orders[0]?.id ?? "");
  expect([keyIn(2), keyIn(1)]).toEqual([12, 12]);
});

it.each([
  { act: "has added the fourth beer and collected its order at once", beers: [2, 1], due: 4.2 },
  { act: "has done so while the till was asleep", beers: [2, 1], isAsleep: true, due: 4.2 },
  // One of the beers that are left is the free one.
  { act: "has collected an order of which a friend had paid a beer", beers: [2, 2], paid: ["Blonde"], due: 8.2 },
  { act: "has collected one of two that a friend had paid for", beers: [2, 2], paid: ["Blonde", "Cola"], due: 4 },
])("asks what it costs for a dish that is keyed in when the counter $act", async ({ beers, paid, isAsleep, due }) => {
  const bar = await openChangedBar(beers);
  const { tableDue } = await import("@/tables/tableDue");
  const [orderId = ""] = bar.orderIds;
  const keyIn = () =>
    bar.page.store().addLinesToTable(TABLE, [{ menuItemId: "cola", name: "Cola", price: 4.2, quantity: 1 }]);

  keyIn();
  await bar.page.send(() => true);
  expect(await bar.page.left()).toBe(12 + 4.2);

  if (paid) expect(await bar.page.pay(paid, "CASH", paid.length > 1 ? 7.2 : 3)).toBe("part");
  else {
    const items = [{ productId: "blonde", quantity: 3 }];
    await bar.counter("PATCH", `/api/orders/${orderId}/full-edit`, { items, applyFormulas: true });
    await bar.counter("POST", "/api/orders/formulas/reapply", { orderIds: bar.orderIds });
  }

  await bar.counter("POST", "/api/payments/counter", { orderId });
  await bar.counter("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH", deviceId: "counter" });
  // Whoever opens the bill hears of it there.
  await (isAsleep ? bar.page.left() : bar.hear());
  keyIn();
  expect(tableDue(bar.page.session()!)).toBeCloseTo(due + 4.2);
});

it("has the deals applied once the server answers again, also where the guests sit by then", async () => {
  const bar = await openBar();
  await bar.order(TABLE, 4);
  lost = "/formulas/reapply";
  await offer(1)(bar);
  expect(bar.asked()).toEqual([9, 0]);
  const { transferTable } = await import("./table/actions/moveTable");
  expect(await transferTable(TABLE, OTHER)).toBe(true);
  lost = "";
  const { goOnWithWorks } = await import("@/core/connection/openWork");
  await vi.waitFor(async () => {
    await goOnWithWorks();
    expect(bar.asked()).toEqual([0, 12]);
  }, 5000);
});

it("offers one of four that were ordered with the waiters' app", async () => {
  const bar = await openBar();
  const waiter = demoClient(backEnd, "lea");
  const { bill } = (await waiter("POST", "/api/waiter/bills", { tableId: TABLE, covers: 2 })).body.data;
  const items = [{ productId: "blonde", quantity: 4 }];
  await waiter("POST", `/api/waiter/bills/${bill.id}/orders`, { items, idempotencyKey: randomUUID() });
  const { adoptExternalBill } = await import("@/tables/sync/tableStatusSync");
  const { fetchActiveTableBills } = await import("@/tables/sync/tableBills");
  for (const found of await fetchActiveTableBills()) if (found.id === bill.id) adoptExternalBill(TABLE, found);
  expect(await bar.page.left()).toBe(12);
  await offer(1)(bar);
  await vi.waitFor(() => expect(bar.asked()).toEqual([12, 0]), 5000);
});

it("leaves a table the deal that is better than its discount when a dish goes that nobody has sent yet", async () => {
  const { formulas } = kinds(backEnd.context.store);
  formulas.patch(COMPTOIR.id, "tournee", { stackable: false });
  onTestFinished(() => void formulas.patch(COMPTOIR.id, "tournee", { stackable: true }));
  const bar = await openBar();
  const { tellPrices } = await import("./shared/tellPrices");
  await bar.order(TABLE, 4);
  bar.page.store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  await tellPrices();
  expect(bar.asked()).toEqual([12, 0]);
  bar.page.store().addLinesToTable(TABLE, [{ menuItemId: "cola", name: "Cola", price: 4.2, quantity: 1 }]);
  const { transferTableLine } = await import("@/tables/server/moveLine");
  expect(await transferTableLine(TABLE, bar.page.lineOf("Cola"), 1, OTHER, OTHER)).toBe(true);
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(bar.asked()).toEqual([12, 0]);
  await offer(1)(bar);
  await vi.waitFor(() => expect(bar.asked()).toEqual([10.8, 0]), 5000);
  expect(await bar.page.left()).toBe(10.8);
});

it.each([
  // Of what is left, the deal saves more than the discount.
  { given: "after", left: 12 },
  // They were told this sum, and somebody else has paid, that is all.
  { given: "before", left: 14.4 },
])("makes nobody's bill dearer by a discount that was given $given a friend has paid", async ({ given, left }) => {
  const { formulas } = kinds(backEnd.context.store);
  formulas.patch(COMPTOIR.id, "tournee", { stackable: false });
  onTestFinished(() => void formulas.patch(COMPTOIR.id, "tournee", { stackable: true }));
  const { page, order } = await openBar();
  const discount = () => page.store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  await order(TABLE, 4);
  page.store().addLinesToTable(TABLE, [{ menuItemId: "soupe-oignon", name: "Soupe", price: 8.9, quantity: 3 }]);
  await page.send(() => true);
  if (given === "before") discount();
  expect(await page.left()).toBe(given === "before" ? 38.43 : 38.7);
  const orderId = page.session()?.orders.at(-1)?.id ?? "";
  const counter = demoClient(backEnd);
  await counter("POST", "/api/payments/counter", { orderId });
  await counter("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH", deviceId: "counter" });
  expect(await page.left()).toBe(given === "before" ? 14.4 : 12);
  if (given === "after") discount();
  expect(await page.left()).toBe(left);
});

it("gives four beers their deal though soups were paid before there was a discount, and one with it", async () => {
  const { formulas } = kinds(backEnd.context.store);
  formulas.patch(COMPTOIR.id, "tournee", { stackable: false });
  onTestFinished(() => void formulas.patch(COMPTOIR.id, "tournee", { stackable: true }));
  const { page, order } = await openBar();
  const counter = demoClient(backEnd);

  const soups = async (quantity: number) => {
    if (!page.session()) page.store().openSession(TABLE, 2);
    page.store().addLinesToTable(TABLE, [{ menuItemId: "soupe-oignon", name: "Soupe", price: 8.9, quantity }]);
    await page.send(() => true);
    return page.session()?.orders.at(-1)?.id ?? "";
  };

  const collect = async (orderId: string) => {
    await counter("POST", "/api/payments/counter", { orderId });
    await counter("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH", deviceId: "counter" });
  };

  const full = await soups(3);
  await order(TABLE, 1);
  await collect(full);
  expect(await page.left()).toBe(4);
  page.store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  const discounted = await soups(1);
  expect(await page.left()).toBe(11.61);
  await collect(discounted);
  expect(await page.left()).toBe(3.6);
  await order(TABLE, 3);
  expect(await page.left()).toBe(12);
});
