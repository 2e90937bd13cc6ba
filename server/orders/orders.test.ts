import { randomUUID } from "node:crypto";
import { afterAll, beforeAll, beforeEach, describe, expect, it, onTestFinished } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { kinds } from "../model";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";
import { runOrderClock } from "./clock";

const restaurantId = COMPTOIR.id;
// A Tuesday at ten in Paris: no timed menu and no happy hour.
const START = Date.parse("2026-03-03T09:00:00Z");
let clock = START;
let server: TestServer;
let owner: DemoClient;
let cashier: DemoClient;

beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(clock) });
  owner = demoClient(server);
  cashier = demoClient(server, "lea");
});
beforeEach(() => {
  clock = START;
});
afterAll(() => server.dispose());

interface Line {
  productId: string;
  quantity?: number;
  [field: string]: unknown;
}
const request = (items: Line[], more: object = {}) => ({
  restaurantId,
  items: items.map((line) => ({ quantity: 1, ...line })),
  ...more,
});

async function order(items: Line[], more: object = {}, by = owner) {
  const answer = await by("POST", "/api/orders", request(items, more));
  expect(answer.status, JSON.stringify(answer.body)).toBe(200);
  return answer.body.order;
}

async function pay(orderId: string, paymentMethod = "CASH", paymentDetails?: object) {
  await owner("POST", "/api/payments/counter", { orderId });
  return owner("POST", "/api/payments/counter/confirm", { orderId, paymentMethod, paymentDetails, deviceId: "till-1" });
}

const legs = (orderId: string) => kinds(server.context.store).payments.list(restaurantId, { state: orderId });
const kept = (orderId: string) => Math.round(legs(orderId).reduce((sum, leg) => sum + leg.amount, 0) * 100) / 100 + 0;
const stockOf = (productId: string) =>
  kinds(server.context.store).products.get(restaurantId, productId).stock?.quantity;

describe("what an order costs", () => {
  it.each([
    ["a claimed price is not read", [{ productId: "expresso", price: 0.01, unitPrice: 0.01, subtotal: 0 }], {}, 2.2],
    [
      "the first sauce is free, the dearest one",
      [
        {
          productId: "entrecote",
          selectedOptions: [{ id: "s-mayo", price: -50 }, { id: "s-poivre" }, { id: "g-gratin" }],
        },
      ],
      {},
      26.5 + 0.8 + 1.5,
    ],
    [
      "an option counted twice costs twice",
      [
        {
          productId: "burger-comptoir",
          selectedOptions: [{ id: "x-cheddar" }, { id: "x-cheddar" }, { id: "i-tomate", removed: true }],
        },
      ],
      {},
      16.5 + 3,
    ],
    ["oysters by the dozen", [{ productId: "huitres", quantity: 12 }], {}, 24],
    ["takeaway prices", [{ productId: "burger-comptoir" }], { serviceMode: "TAKEAWAY" }, 14.9],
    [
      "a combo with a dearer choice",
      [
        {
          productId: "menu-burger",
          comboMenuId: "menu-burger",
          comboSelections: [
            { stepId: "mb-burger", productId: "burger-bleu" },
            { stepId: "mb-garniture", productId: "frites" },
            { stepId: "mb-boisson", productId: "cola" },
          ],
        },
      ],
      {},
      22,
    ],
    [
      "the children's menu",
      [{ productId: "pates-enfant" }, { productId: "sirop-enfant" }, { productId: "glace-enfant" }],
      { applyFormulas: true },
      10.9,
    ],
    [
      "a customer group, then a discount",
      [{ productId: "cola", quantity: 2 }],
      { customerGroupId: "voisins", discount: { type: "amount", value: 1 } },
      6.56,
    ],
    [
      "a delivery with the fee of its zone",
      [{ productId: "curry" }],
      { serviceMode: "DELIVERY", deliveryZoneId: "centre", deliveryAddress: "1 rue X" },
      19.4,
    ],
  ])("%s", async (_name, items, more, total) => {
    expect((await order(items as Line[], more)).total).toBe(total);
  });

  it("says in reports what an offer of the menu took off", async () => {
    clock = Date.parse("2026-03-03T17:00:00Z");
    const { openedAt } = (await owner("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId: "bar" })).body;
    const { id } = await order([{ productId: "blonde", quantity: 2, lineDiscount: { type: "amount", value: 1 } }]);
    await owner("POST", "/api/payments/counter", { orderId: id });
    await owner("POST", "/api/payments/counter/confirm", { orderId: id, paymentMethod: "CASH", deviceId: "bar" });
    const { sales } = (await owner("GET", `/api/admin/cash/x-report?openedAt=${openedAt}`)).body.xReport;
    expect(sales).toMatchObject({ grossSales: 8, netSales: 4, discounts: { offers: 2, line: 2, total: 4 } });
  });

  it("holds to the price on the tile for some minutes after the happy hour has ended, and to no other", async () => {
    // It ends at 19:00 in Paris.
    clock = Date.parse("2026-03-03T18:09:00Z");
    const priceOf = async (shownPrice?: number) => (await order([{ productId: "blonde", shownPrice }])).total;
    expect([await priceOf(3), await priceOf(1), await priceOf()]).toEqual([3, 4, 4]);
    clock += 10 * 60_000;
    expect(await priceOf(3)).toBe(4);
  });

  it("holds to the deal that the customer was told, though somebody deletes it meanwhile, and not for ever", async () => {
    const deal = {
      name: "Thé offert",
      kind: "PERCENT",
      percent: 100,
      groups: [
        { role: "TRIGGER", name: "Plat", quantity: 1, productIds: ["entrecote"] },
        { role: "TARGET", name: "Thé", quantity: 1, productIds: ["the"] },
      ],
    };
    const { data } = (await owner("POST", "/api/admin/formulas", deal)).body;
    const pricedAt = server.context.now().toISOString();
    const total = async () =>
      (await order([{ productId: "entrecote" }, { productId: "the" }], { applyFormulas: true, pricedAt })).total;

    expect(await total()).toBe(26.5);
    clock += 60_000;
    await owner("DELETE", `/api/admin/formulas/${data.id}`);
    clock += 60_000;
    expect(await total()).toBe(26.5);
    clock += 60 * 60_000;
    expect(await total()).toBe(30.4);
  });

  it("holds to the price of an offer that somebody ends while the customer pays", async () => {
    const { offer } = (
      await owner("POST", "/api/admin/offers", {
        name: "Thé à moitié prix",
        discountType: "PERCENT",
        discountValue: 50,
        productIds: ["the"],
        startsAt: "2026-03-01T00:00:00Z",
      })
    ).body;
    const pricedAt = server.context.now().toISOString();
    clock += 60_000;
    await owner("PUT", `/api/admin/offers/${offer.id}`, { active: false });
    clock += 60_000;
    const price = async (more: object) => (await order([{ productId: "the" }], more)).total;
    expect([await price({ pricedAt, shownTotal: 1.95 }), await price({})]).toEqual([1.95, 3.9]);
    await owner("DELETE", `/api/admin/offers/${offer.id}`);
  });

  it("holds to what an option cost, though the owner reprices it or takes its group off the menu while the customer pays", async () => {
    const change = (method: string, path: string, body?: object) =>
      owner(method, `/api/admin/options${path && `/${path}`}`, body);
    const { group } = (await change("POST", "", { name: "Extras", type: "MULTIPLE", productIds: ["the"] })).body;
    const { item } = (await change("POST", `${group.id}/items`, { name: "Miel", price: 1 })).body;
    const price = async (more: object = {}) =>
      (await order([{ productId: "the", selectedOptions: [{ id: item.id, name: "Miel" }] }], more)).total;
    const pricedAt = server.context.now().toISOString();
    clock += 60_000;
    await change("PUT", `items/${item.id}`, { price: 2 });
    clock += 60_000;
    expect([await price({ pricedAt, shownTotal: 4.9 }), await price()]).toEqual([4.9, 5.9]);
    await change("DELETE", group.id);
    clock += 60_000;
    expect([await price({ pricedAt, shownTotal: 4.9 }), await price()]).toEqual([4.9, 3.9]);
  });

  it("keeps the price of the hour at which an offline sale was made", async () => {
    clock = Date.parse("2026-03-03T21:00:00Z");
    const sale = await order([{ productId: "blonde" }], { offlineCreatedAt: "2026-03-03T17:00:00Z" });
    expect(sale).toMatchObject({ total: 3, createdAt: "2026-03-03T17:00:00.000Z" });
    expect((await order([{ productId: "blonde" }])).total).toBe(4);
  });

  it("still takes an offline sale of a product that was deleted meanwhile", async () => {
    const { product } = (
      await owner("POST", "/api/admin/products", { name: "Soupe du jour", price: 6, categoryId: "entrees" })
    ).body;

    await owner("DELETE", `/api/admin/products/${product.id}`);
    expect(
      (await order([{ productId: product.id }], { offlineCreatedAt: new Date(START - 60_000).toISOString() })).total,
    ).toBe(6);
  });

  it.each([
    ["the difference that the till has shown", 9, 6.5, 6.5],
    ["no price that nobody could know", 10, 1, 7.5],
    ["the price of now, where no other was shown", 11, undefined, 7.5],
  ])("asks for %s when a drink of happy hour gets another size after it", async (_, day, shownPrice, total) => {
    const pint = { productId: "blonde", quantity: 1, selectedOptions: [{ id: "b-pinte" }], shownPrice };
    clock = Date.UTC(2026, 2, day, 17, 50);
    const [first, second] = [await order([{ productId: "blonde" }]), await order([{ productId: "blonde" }])];
    clock += 60 * 60_000;
    const changed = [
      await owner("PATCH", `/api/orders/${first.id}/items`, { remove: [first.items[0].id], add: [pint] }),
      await owner("PATCH", `/api/orders/${second.id}/full-edit`, { items: [pint] }),
    ];

    expect([first.total, ...changed.map(({ body }) => body.order.total)]).toEqual([3, total, total]);
  });
});

it.each([
  ["a sale", {}],
  ["an offline sale", { offlineCreatedAt: new Date(START - 60_000).toISOString() }],
])(
  "makes one order, one stock movement and one fiscal number of %s that is sent again and again",
  async (_what, made) => {
    const before = stockOf("cola") as number;
    const body = request([{ productId: "cola", quantity: 2 }], { idempotencyKey: randomUUID(), ...made });
    const answers = await Promise.all(Array.from({ length: 5 }, () => owner("POST", "/api/orders", body)));
    const ids = new Set(answers.map((answer) => answer.body.order.id));
    expect(ids.size).toBe(1);
    const [orderId] = ids;
    expect(stockOf("cola")).toBe(before - 2);

    await owner("POST", "/api/payments/counter", { orderId });
    const confirmations = await Promise.all(
      Array.from({ length: 5 }, () =>
        owner("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CARD" }),
      ),
    );

    expect(confirmations.filter(({ status }) => status === 200)).toHaveLength(1);
    for (const { status, body: refusal } of confirmations)
      if (status !== 200) expect([status, refusal.code]).toEqual([400, "ORDER_ALREADY_CONFIRMED"]);
    expect(kept(orderId)).toBe(8.4);
    expect((await owner("POST", "/api/orders", body)).body.order).toMatchObject({
      id: orderId,
      paymentStatus: "SUCCEEDED",
    });
    expect(
      (await owner("POST", "/api/orders", { ...body, items: [{ productId: "cola", quantity: 20 }] })).body.code,
    ).toBe("KEY_ALREADY_USED");
  },
);

it("numbers paid orders without a gap, whatever happens between them", async () => {
  const first = (await pay((await order([{ productId: "the" }])).id)).body.order.fiscalNumber;
  const waiting = await order([{ productId: "the" }]);
  const early = await owner("POST", "/api/payments/counter/confirm", { orderId: waiting.id, paymentMethod: "CASH" });
  expect([early.status, early.body.code]).toEqual([400, "ORDER_NOT_READY"]);
  expect((await pay(waiting.id, "MIXED", { payments: [{ method: "CASH", amount: 1 }] })).body.code).toBe(
    "PAYMENT_MISMATCH",
  );
  expect((await owner("POST", "/api/payments/counter/reject", { orderId: waiting.id })).body.order.status).toBe(
    "CANCELLED",
  );
  const many = await Promise.all(
    Array.from(
      { length: 6 },
      async () => (await pay((await order([{ productId: "the" }])).id)).body.order.fiscalNumber,
    ),
  );

  expect(many.sort((a, b) => a - b)).toEqual(Array.from({ length: 6 }, (_, index) => first + 1 + index));
});

it("takes meal vouchers up to the cap from each guest of a shared bill", async () => {
  const shared = await order([{ productId: "tartare", quantity: 2 }]);
  const vouchers = (...amounts: number[]) =>
    pay(shared.id, "MIXED", { payments: amounts.map((amount) => ({ method: "MEAL_VOUCHER", amount })) });

  expect((await vouchers(25.01, 12.79)).body.code).toBe("MEAL_VOUCHER_CAP");
  expect((await vouchers(18.9, 18.9)).status).toBe(200);
});

it("books a payment in several parts with its tip, and pays with a credit note only once", async () => {
  const paid = await order([{ productId: "tartare" }]);
  await owner("POST", "/api/payments/counter", { orderId: paid.id });
  await owner("POST", "/api/payments/counter/confirm", { orderId: paid.id, paymentMethod: "CASH" });
  // The tartare leaves, a tea comes: what is too much becomes a credit note.
  const adjusted = (
    await owner("PATCH", `/api/orders/${paid.id}/adjust`, {
      remove: [paid.items[0].id],
      add: [{ productId: "the", quantity: 1 }],
    })
  ).body;

  expect(adjusted).toMatchObject({ deltaKind: "CREDIT_NOTE_ISSUED", delta: -15 });
  expect(kept(paid.id)).toBe(3.9);

  const next = await order([{ productId: "bavette" }], { tip: 3 });
  const details = {
    creditNoteCode: adjusted.creditNoteCode,
    payments: [
      { method: "CREDIT_NOTE", amount: 15 },
      { method: "CASH", amount: 7.9 },
    ],
  };

  expect((await pay(next.id, "MIXED", details)).body.order).toMatchObject({
    paymentMethod: "MIXED",
    total: 19.9,
    paymentLines: details.payments,
  });
  expect(legs(next.id).map(({ method, amount, tip }) => ({ method, amount, tip }))).toEqual(
    expect.arrayContaining([
      { method: "CREDIT_NOTE", amount: 15, tip: 0 },
      { method: "CASH", amount: 7.9, tip: 3 },
    ]),
  );
  // For another total, another receipt.
  await owner("PATCH", `/api/orders/${next.id}/adjust`, { add: [{ productId: "the", quantity: 1 }] });
  expect((await owner("GET", `/api/admin/orders/${next.id}`)).body.order).not.toHaveProperty("paymentLines");
  const again = await pay((await order([{ productId: "the" }])).id, "CREDIT_NOTE", {
    creditNoteCode: adjusted.creditNoteCode,
  });

  expect([again.status, again.body.code]).toEqual([400, "CREDIT_NOTE_INVALID"]);
});

it("gives back what a credit note paid, even when the note ran out meanwhile", async () => {
  const first = await order([{ productId: "tartare" }]);
  await pay(first.id);
  const { code } = (
    await owner("POST", "/api/admin/credit-notes", { orderId: first.id, amount: 18.9, reason: "Geste" })
  ).body.creditNote;
  const second = await order([{ productId: "the" }]);
  await pay(second.id, "CREDIT_NOTE", { creditNoteCode: code });
  clock = START + 400 * 86_400_000;
  // Nobody's session lasts that long.
  const later = demoClient(server);
  const note = async () => (await later("GET", `/api/admin/credit-notes/${code}/validate`)).body;
  expect(await note()).toMatchObject({ valid: false, creditNote: { remainingAmount: 15 } });
  expect((await later("POST", `/api/admin/orders/${second.id}/refund`, {})).body.refundAmount).toBe(3.9);
  expect(await note()).toMatchObject({ valid: true, creditNote: { remainingAmount: 18.9 } });
});

it("calls orders by the numbers that their till goes round in", async () => {
  const bar = demoClient(server, "lea", "caisse-bar");
  await bar("PUT", "/api/device/settings/caisse-bar?posId=2", {
    settings: { orderNumberSettings: { mode: "cyclic", min: 98, max: 99, next: 99 } },
  });
  const sold = [];
  for (let count = 0; count < 3; count += 1) sold.push(await order([{ productId: "the" }], { posId: "2" }, bar));
  expect(sold.map((made) => made.displayOrderNumber)).toEqual(["99", "98", "99"]);
  expect(new Set(sold.map((made) => made.orderNumber)).size).toBe(3);
  expect((await order([{ productId: "the" }])).displayOrderNumber).toBe(
    String(Number(sold[2].orderNumber.slice(-4)) + 1),
  );
});

it("collects the balance of a paid order that became dearer, exactly once", async () => {
  const paid = await order([{ productId: "expresso" }]);
  await pay(paid.id, "CARD");
  const adjusted = (
    await owner("PATCH", `/api/orders/${paid.id}/adjust`, { remove: [], add: [{ productId: "fondant", quantity: 1 }] })
  ).body;

  expect(adjusted).toMatchObject({ deltaKind: "TO_COLLECT", delta: 8.5, creditNoteCode: null });
  const collect = (amount: number) =>
    owner("POST", `/api/orders/${paid.id}/adjust/collect`, { method: "CASH", amount });

  expect((await collect(5)).status).toBe(400);
  // Neither its receipt nor the list may say that the card paid for all of it.
  expect(await collect(8.5)).toMatchObject({ status: 200, body: { order: { paymentMethod: "MIXED" } } });
  expect((await collect(8.5)).body.code).toBe("NOTHING_DUE");
  expect(kept(paid.id)).toBe(10.7);
});

it("refunds lines once, never more than was paid, and takes back what the customer earned", async () => {
  const { customers, loyaltyAccounts } = kinds(server.context.store);
  const customer = () => customers.get(restaurantId, "camille-roux");
  const balance = () => loyaltyAccounts.findByRef("0639980112", restaurantId)?.record.points;
  const sale = await order([{ productId: "saumon" }, { productId: "fondant" }], {
    customerId: "camille-roux",
    discount: { type: "percent", value: 10 },
  });
  const { loyalty } = (
    await pay(sale.id, "MIXED", {
      payments: [
        { method: "CASH", amount: 10 },
        { method: "CARD", amount: 17.36 },
      ],
    })
  ).body;

  expect(loyalty).toMatchObject({ mode: "POINTS", pointsEarned: 27, balance: 27, balanceEuros: 1.35 });
  expect(customer()).toMatchObject({ orderCount: 1, totalSpent: 27.36 });

  const refund = (itemIds?: string[]) => owner("POST", `/api/admin/orders/${sale.id}/refund`, { itemIds });
  const dessert = sale.items[1].id;
  expect((await refund([dessert])).body).toMatchObject({
    refundAmount: 7.65,
    order: { status: "PAID", paymentStatus: "SUCCEEDED" },
  });
  expect(legs(sale.id).find(({ kind }) => kind === "REFUND")).toMatchObject({ method: "CARD", amount: -7.65 });
  expect((await refund([dessert])).body.code).toBe("ALREADY_REFUNDED");
  expect((await refund()).body).toMatchObject({
    refundAmount: 19.71,
    order: { status: "CANCELLED", paymentStatus: "REFUNDED" },
  });
  expect((await refund()).status).toBe(400);
  expect(kept(sale.id)).toBe(0);
  expect(customer()).toMatchObject({ orderCount: 0, totalSpent: 0 });
  expect(balance()).toBe(0);
});

it("gives back no more by credit notes than was paid, whichever way they came about", async () => {
  const sale = await order([{ productId: "the" }, { productId: "cola", quantity: 3 }]);
  await pay(sale.id);
  await owner("POST", "/api/admin/credit-notes", {
    orderId: sale.id,
    amount: sale.totalAmount ?? sale.total,
    reason: "Attente",
  });
  expect((await owner("PATCH", `/api/orders/${sale.id}/adjust`, { remove: [sale.items[1].id] })).body).toMatchObject({
    deltaKind: "NONE",
    creditNoteCode: null,
  });
  expect(kept(sale.id)).toBe(0);
});

it("lets points be spent once, and gives them back with a cancelled order", async () => {
  const phone = "06 39 98 02 45";
  const account = () => kinds(server.context.store).loyaltyAccounts.findByRef("0639980245", restaurantId)?.record;
  await pay((await order([{ productId: "entrecote", quantity: 4 }], { customerId: "nadia-benali" })).id);
  expect(account()?.points).toBe(106);
  const redeem = (points: number, items: Line[] = [{ productId: "bavette" }]) =>
    owner("POST", "/api/orders", request(items, { loyaltyRedeem: { phone, points } }));

  expect((await redeem(107)).body.code).toBe("LOYALTY_INSUFFICIENT_POINTS");
  expect((await redeem(100, [{ productId: "expresso" }])).body.code).toBe("LOYALTY_EXCEEDS_TOTAL");
  const both = await Promise.all([redeem(100), redeem(100)]);
  expect(both.map(({ status }) => status).sort()).toEqual([200, 400]);
  const used = both.find(({ status }) => status === 200)?.body.order;
  expect(used).toMatchObject({ total: 14.9, loyaltyDiscountAmount: 5, loyaltyPointsRedeemed: 100 });
  await owner("PUT", `/api/admin/kds/${used.id}/status`, { status: "CANCELLED" });
  expect(account()).toMatchObject({ points: 106, totalRedeemed: 0 });
});

describe("a table", () => {
  const kitchen = (items: Line[]) =>
    order(items, {
      kitchenNote: "Table 4 — sans sel",
      table: { id: "table-4", covers: 2 },
      idempotencyKey: `kitchen-${randomUUID()}`,
    });

  it("gets its deals over all its orders, and keeps them when a discount comes on top", async () => {
    const orders = [
      await kitchen([{ productId: "pates-enfant" }]),
      await kitchen([{ productId: "sirop-enfant" }, { productId: "glace-enfant" }]),
    ];
    const orderIds = orders.map(({ id }) => id);
    const total = (answer: { body: { orders: { total: number }[] } }) =>
      Math.round(answer.body.orders.reduce((sum, { total: amount }) => sum + amount, 0) * 100) / 100;

    expect(total(await owner("POST", "/api/orders/formulas/reapply", { orderIds, orderLevelDiscount: false }))).toBe(
      10.9,
    );
    const line = (await owner("GET", `/api/admin/orders/${orderIds[0]}`)).body.order.items[0];
    expect(line).toMatchObject({ unitPrice: 7.9, lineDiscountType: "formula", formulaName: "Menu enfant" });
    expect(
      (await owner("PATCH", `/api/orders/${orderIds[0]}/discount`, { discount: { type: "percent", value: 100 } })).body
        .order.total,
    ).toBe(0);
    expect((await owner("PATCH", `/api/orders/${orderIds[0]}/discount`, { discount: null })).body.order.total).toBe(
      line.subtotal,
    );
  });

  it("moves, offers and cancels some of a line", async () => {
    const sent = await kitchen([{ productId: "spritz", quantity: 4 }, { productId: "planche" }]);
    const [spritz, board] = sent.items;
    const split = (
      await owner("POST", `/api/orders/${sent.id}/items/${spritz.id}/split`, {
        quantity: 1,
        toTable: "7",
        toTableId: "table-7",
      })
    ).body;

    expect(split).toMatchObject({
      sourceCancelled: false,
      order: { total: 9, kitchenNote: "Table 7 — sans sel", items: [{ quantity: 1 }] },
    });
    const { itemId, order: offered } = (
      await owner("PATCH", `/api/orders/${sent.id}/items/${spritz.id}/discount`, {
        discount: { type: "free", value: 0 },
        quantity: 1,
      })
    ).body;

    expect(itemId).not.toBe(spritz.id);
    expect(offered.total).toBe(18 + 16);
    const cancel = (id: string, quantity: number) =>
      owner("POST", `/api/orders/${sent.id}/items/${id}/cancel`, { quantity, reason: "Erreur de saisie" });

    expect((await cancel(spritz.id, 3)).status).toBe(400);
    expect((await cancel(spritz.id, 2)).body.orderCancelled).toBe(false);
    expect((await cancel(board.id, 1)).body.order.total).toBe(0);
    expect((await cancel(itemId, 1)).body).toMatchObject({ orderCancelled: true, order: { status: "CANCELLED" } });
    const { entries } = (await owner("GET", `/api/admin/orders/${sent.id}/trace`)).body.data;
    expect(entries.map(({ action }: { action: string }) => action)).toEqual(
      expect.arrayContaining([
        "ORDER_CREATED",
        "ORDER_ITEM_MOVED",
        "DISCOUNT_APPLIED",
        "ORDER_ITEM_CANCELLED",
        "ORDER_CANCELLED",
      ]),
    );
  });
});

it("gives new guests a bill of their own after the former ones left without paying", async () => {
  const open = async () => (await owner("POST", "/api/waiter/bills", { tableName: "Fenêtre" })).body.data.bill;
  const say = async (billId: string, productId: string) =>
    (
      await owner("POST", `/api/waiter/bills/${billId}/orders`, {
        items: [{ productId, quantity: 1 }],
        idempotencyKey: randomUUID(),
      })
    ).body.order;
  const defer = (id: string) => owner("POST", `/api/orders/${id}/defer`, { reason: "Partis" });
  const state = (id: string) => kinds(server.context.store).orders.get(restaurantId, id).paymentStatus;

  const first = await open();
  const debt = await say(first.id, "entrecote");
  // What the till sent for the same table is on the bill too, and may be put off last.
  const ofTill = await order([{ productId: "cola" }]);
  await owner("POST", `/api/admin/table-bills/${first.id}/attach-orders`, { orderIds: [ofTill.id] });
  await defer(debt.id);
  expect((await open()).id).toBe(first.id);
  await defer(ofTill.id);

  const second = await open();
  expect(second).toMatchObject({ orders: [], remainingAmount: 0 });
  const dish = await say(second.id, "cola");
  expect(
    (await owner("GET", "/api/admin/table-bills")).body.data.bills.filter(
      ({ tableName }: { tableName: string }) => tableName === "Fenêtre",
    ),
  ).toMatchObject([{ id: second.id, orders: [{ id: dish.id }] }]);
  await pay(dish.id);
  expect([state(debt.id), state(ofTill.id)]).toEqual(["PENDING", "PENDING"]);
  expect((await pay(debt.id)).status).toBe(200);
});

it("says of a waiters' bill the better of its discount and the formula that this switches off", async () => {
  const { formulas } = kinds(server.context.store);
  formulas.patch(restaurantId, "menu-enfant", { stackable: false });
  onTestFinished(() => void formulas.patch(restaurantId, "menu-enfant", { stackable: true }));
  const { id } = (await owner("POST", "/api/waiter/bills", { tableName: "Vitrine" })).body.data.bill;
  const items = ["steak-enfant", "sirop-enfant", "glace-enfant"].map((productId) => ({ productId, quantity: 1 }));
  await owner("POST", `/api/waiter/bills/${id}/orders`, { items, idempotencyKey: randomUUID() });

  const leftWith = async (value: number) => {
    await owner("PATCH", `/api/waiter/bills/${id}`, { discount: { type: "percent", value } });
    return (await owner("POST", `/api/admin/table-bills/${id}/request`, {})).body.data.bill.remainingAmount;
  };

  expect([await leftWith(10), await leftWith(50)]).toEqual([10.9, 6.95]);
});

it("rewrites an unpaid order, and keeps the lines that did not change", async () => {
  const first = await order([{ productId: "bavette" }, { productId: "frites" }], {
    customerId: "paul-marchand",
    kitchenNote: "Sans sel",
  });
  const edited = (
    await owner("PATCH", `/api/orders/${first.id}/full-edit`, {
      items: [
        { productId: "frites", quantity: 2 },
        { productId: "the", quantity: 1 },
      ],
      tip: 0,
    })
  ).body.order;

  expect(edited).toMatchObject({ total: 13.7, customerName: "Paul Marchand", kitchenNote: "Sans sel" });
  expect(edited.items[0].id).toBe(first.items[1].id);
  await pay(first.id);
  expect(
    (await owner("PATCH", `/api/orders/${first.id}/full-edit`, { items: [{ productId: "the", quantity: 1 }], tip: 0 }))
      .body.code,
  ).toBe("ORDER_PAID");
});

it("changes a delivery address as a whole: nothing of the former one stays, and the total follows", async () => {
  const items = [{ productId: "curry", quantity: 1 }];
  const first = await order(items, {
    serviceMode: "DELIVERY",
    deliveryZoneId: "centre",
    deliveryAddress: "1 rue X",
    deliveryAddressComplement: "Code 1234",
    deliveryInstructions: "Sonner",
  });
  const rewrite = async (more: object) =>
    (await owner("PATCH", `/api/orders/${first.id}/full-edit`, { items, tip: 0, serviceMode: "DELIVERY", ...more }))
      .body.order;

  expect(await rewrite({})).toMatchObject({ total: first.total, deliveryAddressComplement: "Code 1234" });
  const moved = await rewrite({ deliveryAddress: "9 chemin Y", deliveryZoneId: null, deliveryAddressComplement: null });
  expect(moved).toMatchObject({ deliveryAddress: "9 chemin Y", deliveryFee: 0 });
  for (const field of ["deliveryZoneId", "deliveryAddressComplement", "deliveryInstructions"])
    expect(moved[field] ?? null).toBeNull();
});

it("keeps the price of what was ordered before the menu changed", async () => {
  const { products } = kinds(server.context.store);
  const first = await order([{ productId: "frites" }, { productId: "the" }]);
  const [frites, the] = first.items.map((line: { unitPrice: number }) => line.unitPrice);
  products.patch(COMPTOIR.id, "frites", { price: frites + 2 });

  try {
    const rewrite = async (items: object[]) =>
      (await owner("PATCH", `/api/orders/${first.id}/full-edit`, { items, tip: 0 })).body.order;

    expect(
      (
        await rewrite([
          { productId: "frites", quantity: 2, note: "Bien salées" },
          { productId: "the", quantity: 1 },
        ])
      ).total,
    ).toBeCloseTo(frites * 2 + the);
    // One more, added as a line of its own, is sold at today's price.
    expect(
      (
        await rewrite([
          { productId: "frites", quantity: 2, note: "Bien salées" },
          { productId: "frites", quantity: 1 },
        ])
      ).total,
    ).toBeCloseTo(frites * 3 + 2);
  } finally {
    products.patch(COMPTOIR.id, "frites", { price: frites });
  }
});

it("asks each member for the right that the action needs", async () => {
  const { store } = server.context;
  const paid = await order([{ productId: "the" }]);
  await pay(paid.id);
  expect((await cashier("POST", `/api/admin/orders/${paid.id}/refund`, {})).status).toBe(403);
  expect(
    (await cashier("PATCH", `/api/orders/${paid.id}/adjust`, { remove: [], add: [{ productId: "the", quantity: 1 }] }))
      .status,
  ).toBe(403);

  store.saveSetting(restaurantId, "sales-rules", { discountRoles: "OWNER_MANAGER" });
  const discounted = request([{ productId: "the", lineDiscount: { type: "percent", value: 10 } }]);
  expect((await cashier("POST", "/api/orders", discounted)).status).toBe(403);
  expect((await demoClient(server, "karim")("POST", "/api/orders", discounted)).status).toBe(200);
  // A discount given offline by a manager may well be sent while a cashier is signed in.
  expect(
    (await cashier("POST", "/api/orders", { ...discounted, offlineCreatedAt: new Date(START - 1000).toISOString() }))
      .status,
  ).toBe(200);
  store.saveSetting(restaurantId, "sales-rules", { discountRoles: "ALL" });

  const { accounts } = server.context.sessions;
  accounts.patch(restaurantId, "lea", { overrides: { granted: [], revoked: ["view_history", "open_item"] } });
  expect((await cashier("GET", "/api/admin/orders?status=ACTIVE")).status).toBe(200);
  expect((await cashier("GET", "/api/admin/orders")).status).toBe(403);
  expect(
    (await cashier("POST", "/api/orders", request([], { customItems: [{ name: "Divers", price: 3, quantity: 1 }] })))
      .status,
  ).toBe(403);
  accounts.patch(restaurantId, "lea", { overrides: { granted: [], revoked: [] } });
});

it("taxes what is typed in by hand at the restaurant's usual rate", async () => {
  const settings = await owner("GET", "/api/admin/settings/menu");
  await owner("PUT", "/api/admin/settings/menu", { country: "GB", vatRates: [0, 5, 20], defaultVatRate: 20 });
  const { items } = await order([], { customItems: [{ name: "Divers", price: 12, quantity: 1 }] });
  expect(items).toMatchObject([{ taxRate: 20 }]);
  await owner("PUT", "/api/admin/settings/menu", settings.body);
});

it("judges a discount by what it takes off, and sells whole dishes", async () => {
  const { accounts } = server.context.sessions;
  accounts.patch(COMPTOIR.id, "hugo", { overrides: { granted: [], revoked: ["offer_item"] } });
  const hugo = demoClient(server, "hugo");
  const sell = (line: object, more: object = {}) =>
    hugo("POST", "/api/orders", request([{ productId: "the", ...line }], more));
  const lineOff = (type: string, value: number) => sell({ lineDiscount: { type, value } });
  const refused = [
    await lineOff("percent", 100),
    await lineOff("percent", 99.999),
    await lineOff("amount", 500),
    await sell({}, { discount: { type: "amount", value: 500 } }),
  ];

  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403]);
  expect((await lineOff("percent", 50)).status).toBe(200);
  const { body } = await sell({});
  const change = (path: string, discount: object) =>
    hugo("PATCH", `/api/orders/${body.order.id}/${path}`, { discount });

  expect((await change(`items/${body.order.items[0].id}/discount`, { type: "amount", value: 500 })).status).toBe(403);
  expect((await change("discount", { type: "percent", value: 99.999 })).status).toBe(403);
  expect([(await sell({ quantity: 0.001 })).status, (await sell({ quantity: 1.5 })).status]).toEqual([400, 400]);
});

it("makes no gift of what a colleague discounted when the order changes", async () => {
  server.context.sessions.accounts.patch(COMPTOIR.id, "hugo", {
    overrides: { granted: ["void_item"], revoked: ["offer_item"] },
  });
  const hugo = demoClient(server, "hugo");
  const free = { type: "free", value: 0 };
  const gift = await order([{ productId: "the", lineDiscount: free }]);
  const rewrite = (id: string, quantity: number) =>
    hugo("PATCH", `/api/orders/${id}/full-edit`, { items: [{ productId: "the", quantity, lineDiscount: free }] });

  expect([(await rewrite(gift.id, 40)).status, (await rewrite(gift.id, 1)).status]).toEqual([403, 200]);

  // The discount is as much as the steak costs: without the tea nothing would be left to pay.
  const steak = server.context.store.kind<{ id: string; price: number }>("product").get(restaurantId, "entrecote");
  const discount = { type: "amount", value: steak.price };
  const both = (
    await hugo("POST", "/api/orders", request([{ productId: "the" }, { productId: "entrecote" }], { discount }))
  ).body.order;
  const tea = both.items[0].id as string;
  const refused = [
    await hugo("PATCH", `/api/orders/${both.id}/full-edit`, {
      items: [{ productId: "entrecote", quantity: 1 }],
      discount,
    }),
    await hugo("PATCH", `/api/orders/${both.id}/items`, { remove: [tea] }),
    await hugo("POST", `/api/orders/${both.id}/items/${tea}/split`, { quantity: 1, toTable: "9" }),
    await hugo("POST", `/api/orders/${both.id}/items/${tea}/cancel`, { quantity: 1, reason: "Erreur" }),
    await hugo("PATCH", `/api/orders/${both.id}/items/${both.items[1].id}/discount`, {
      discount: { type: "amount", value: 4 },
    }),
  ];

  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403, 403]);
  expect((await cashier("PATCH", `/api/orders/${both.id}/items`, { remove: [tea] })).status).toBe(200);
});

it("finds orders by what people remember of them, and exports them safely", async () => {
  const sale = await order([{ productId: "creme-brulee" }], {
    customerName: '=HYPERLINK("x")',
    kitchenNote: "Table 12",
  });

  await pay(sale.id, "CARD");
  const find = async (query: string) => (await owner("GET", `/api/admin/orders?${query}`)).body;
  for (const search of [
    "CREME BRULEE",
    "hyperlink",
    "table 12",
    sale.orderNumber,
    sale.displayOrderNumber,
    `#${sale.displayOrderNumber.padStart(4, "0")}`,
  ])
    expect((await find(`search=${encodeURIComponent(search)}`)).orders[0]?.id, search).toBe(sale.id);
  expect((await find("search=100%25")).total).toBe(0);
  // The year is part of every order's number, and nobody's own.
  expect((await find(`search=${sale.orderNumber.slice(0, 4)}`)).total).toBe(0);
  expect(await find("paymentMethod=CARD&minTotal=7.9&maxTotal=7.9&origin=MANUAL&limit=1&page=1")).toMatchObject({
    total: 1,
    totalPages: 1,
  });
  expect((await find("origin=KIOSK")).total).toBe(0);
  const { total, totalPages, orders } = await find("limit=2&page=2");
  expect([totalPages, orders.length]).toEqual([Math.ceil(total / 2), 2]);
  const csv = (await owner("GET", "/api/admin/orders/export?search=brulee")).body;
  expect(csv).toContain(`"'=HYPERLINK(""x"")"`);
  expect(csv).toContain(";7,9;");

  const seated = await order([{ productId: "the" }], { tableName: "731" });
  await order([{ productId: "the" }], { tableName: "7312" });
  expect((await find("search=Table%20731")).orders.map(({ id }: { id: string }) => id)).toEqual([seated.id]);
  const { bill } = (await owner("POST", "/api/waiter/bills", { tableName: "Véranda" })).body.data;
  const { order: served } = (
    await owner("POST", `/api/waiter/bills/${bill.id}/orders`, {
      items: [{ productId: "the", quantity: 1 }],
      idempotencyKey: randomUUID(),
    })
  ).body;

  expect((await find("search=veranda")).orders.map(({ id }: { id: string }) => id)).toEqual([served.id]);
});

it("tells a spreadsheet what was given back of an order, in the words of the till", async () => {
  const sale = await order([{ productId: "the" }, { productId: "frites" }]);
  await pay(sale.id, "COUNTER");
  await owner("POST", `/api/admin/orders/${sale.id}/refund`, { itemIds: [sale.items[0].id] });
  const csv: string = (await owner("GET", `/api/admin/orders/export?search=${sale.orderNumber}`)).body;
  const [head = [], row = []] = csv.split("\r\n").map((line) => line.replace("\uFEFF", "").split(";"));
  const cells = Object.fromEntries(head.map((name, column) => [name, row[column]]));
  const { subtotal } = sale.items[0];
  expect(cells).toMatchObject({
    Source: "Caisse",
    Service: "Sur place",
    Paiement: "Comptoir / TPE externe",
    Remboursé: String(subtotal).replace(".", ","),
    "Total TTC": String(sale.totalAmount).replace(".", ","),
  });
});

it("still sends a held dish in time when its order was rewritten meanwhile", async () => {
  const held = await order([{ productId: "fondant", isHeld: true, holdDelayMinutes: 30 }]);

  const tick = async (minutes: number) => {
    clock = START + minutes * 60_000;
    runOrderClock(server.context, kinds(server.context.store));

    return (await owner("GET", `/api/admin/orders/${held.id}`)).body.order.items.map(
      (line: { isHeld?: boolean }) => line.isHeld === true,
    );
  };

  await tick(20);
  // A delay that runs is not sent back by the register; a new one begins now.
  await owner("PATCH", `/api/orders/${held.id}/full-edit`, {
    items: [
      { productId: "fondant", quantity: 1, isHeld: true },
      { productId: "frites", quantity: 1, isHeld: true, holdDelayMinutes: 15 },
    ],
    tip: 0,
  });
  expect([await tick(29), await tick(31), await tick(36)]).toEqual([
    [true, true],
    [false, true],
    [false, false],
  ]);
  clock = START;
});

it("waits for the call once the guests have taken back when they want a held dish", async () => {
  const held = await order([{ productId: "fondant", isHeld: true, holdDelayMinutes: 30 }]);
  const edit = (more = {}) =>
    owner("PATCH", `/api/orders/${held.id}/full-edit`, {
      items: [{ productId: "fondant", quantity: 1, isHeld: true, ...more }],
      tip: 0,
    });

  const isHeldAfter = async (minutes: number) => {
    clock = START + minutes * 60_000;
    runOrderClock(server.context, kinds(server.context.store));
    return (await owner("GET", `/api/admin/orders/${held.id}`)).body.order.items[0].isHeld === true;
  };

  await edit({ waitsForCall: true });
  // The next edit is about something else.
  await edit();
  expect(await isHeldAfter(60)).toBe(true);
  await edit({ holdDelayMinutes: 10 });
  expect([await isHeldAfter(69), await isHeldAfter(71)]).toEqual([true, false]);
  clock = START;
});

it("sends held lines to the kitchen in time, and closes what everybody forgot", async () => {
  // The next day: the back end's time does not go back with the tests'.
  const start = START + 86_400_000;
  clock = start;
  const { order: held } = (
    await owner(
      "POST",
      "/api/orders",
      request([{ productId: "fondant", isHeld: true, holdDelayMinutes: 30 }, { productId: "the" }]),
    )
  ).body;

  await pay(held.id);
  const forgotten = await order([{ productId: "the" }]);
  const forTomorrow = await order([{ productId: "crepes", isHeld: true }]);
  await pay(forTomorrow.id);

  const tick = async (hours: number) => {
    clock = start + hours * 3_600_000;
    runOrderClock(server.context, kinds(server.context.store));
    return (await owner("GET", `/api/admin/orders/${held.id}`)).body.order;
  };

  expect((await tick(0.4)).items[0]).toMatchObject({ isHeld: true });
  const fired = await tick(0.6);
  expect(fired.items[0].isHeld).toBeUndefined();
  expect(fired.items[0].firedAt).toBe(new Date(clock).toISOString());
  await owner("PUT", "/api/admin/settings/order-auto-close", { orderAutoCloseHours: 48 });
  expect((await tick(25)).status).not.toBe("COMPLETED");
  expect((await owner("PUT", "/api/admin/settings/order-auto-close", { orderAutoCloseHours: 24 })).body).toEqual({
    orderAutoClose: { orderAutoCloseHours: 24 },
  });
  expect(await tick(25)).toMatchObject({ status: "COMPLETED", autoClosedAt: new Date(clock).toISOString() });
  const statusOf = async ({ id }: { id: string }) => (await owner("GET", `/api/admin/orders/${id}`)).body.order.status;
  expect([await statusOf(forgotten), await statusOf(forTomorrow)]).toEqual(["PENDING", "PAID"]);

  // Now the cook begins: the cake was called for, and whoever had ordered ahead has paid.
  await owner("PATCH", `/api/orders/${forTomorrow.id}/items/${forTomorrow.items[0].id}/fire`);
  await pay(forgotten.id);
  await tick(26);
  expect([await statusOf(forgotten), await statusOf(forTomorrow)]).toEqual(["PAID", "PAID"]);
  await owner("PUT", "/api/admin/settings/order-auto-close", { orderAutoCloseHours: 8 });
  await tick(34);
  expect([await statusOf(forgotten), await statusOf(forTomorrow)]).toEqual(["COMPLETED", "COMPLETED"]);
});

it("sends a held dish when it was wanted, though it has gone to another table meanwhile", async () => {
  // Later than any test before: the back end's time does not go back with theirs.
  const start = START + 60 * 3_600_000;

  const isHeldAfter = async (minutes: number, id: string) => {
    clock = start + minutes * 60_000;
    runOrderClock(server.context, kinds(server.context.store));
    return (await owner("GET", `/api/admin/orders/${id}`)).body.order.items[0].isHeld === true;
  };

  clock = start;
  const { id, items } = await order([{ productId: "crepes", isHeld: true, holdDelayMinutes: 30 }]);
  expect(await isHeldAfter(20, id)).toBe(true);
  const split = { quantity: 1, toTable: "7" };
  const moved = (await owner("POST", `/api/orders/${id}/items/${items[0].id}/split`, split)).body.order;
  expect([await isHeldAfter(29, moved.id), await isHeldAfter(31, moved.id)]).toEqual([true, false]);
});

it("gives the kitchen ticket of an outside order to one till", async () => {
  const { id } = await order([{ productId: "the" }]);
  const path = `/api/orders/${id}/kitchen-print-claim`;
  const claims = (await Promise.all([owner("POST", path), cashier("POST", path)])).map(({ body }) => body.data);
  expect(claims.filter(({ granted }) => granted)).toHaveLength(1);
  await owner("DELETE", path, { token: "somebody else's" });
  expect((await owner("POST", path)).body.data.granted).toBe(false);
  await owner("DELETE", path, { token: claims.find(({ granted }) => granted).token });
  expect((await cashier("POST", path)).body.data.granted).toBe(true);
  await cashier("POST", `/api/orders/${id}/kitchen-print-done`);
  expect((await owner("POST", path)).body.data).toMatchObject({ granted: false, alreadyPrinted: true });
});

it("keeps a deal with hours for the dishes that were ordered in them, however late the guests pay", async () => {
  const { formulas } = kinds(server.context.store);
  const deal = formulas.get(restaurantId, "menu-enfant");
  // Until 14:30 in Paris.
  formulas.put(restaurantId, { ...deal, availableTo: "14:30" });

  const orderAt = async (time: string, ...products: string[]) => {
    clock = Date.parse(`2026-03-06T${time}:00Z`);

    return (
      await order(
        products.map((productId) => ({ productId })),
        { table: { id: "table-4", covers: 2 } },
      )
    ).id as string;
  };

  const dueAt = async (time: string, orderIds: string[]) => {
    clock = Date.parse(`2026-03-06T${time}:00Z`);
    const { orders } = (await owner("POST", "/api/orders/formulas/reapply", { orderIds })).body;
    return Math.round(orders.reduce((sum: number, { total }: { total: number }) => sum + total, 0) * 100) / 100;
  };

  const inTime = [await orderAt("13:10", "pates-enfant"), await orderAt("13:29", "sirop-enfant", "glace-enfant")];
  expect(await dueAt("14:40", inTime)).toBe(10.9);
  const late = [await orderAt("14:41", "pates-enfant"), await orderAt("14:42", "sirop-enfant", "glace-enfant")];
  const full = await dueAt("14:45", late);
  expect(full).toBeGreaterThan(10.9);
  expect(await dueAt("14:46", [inTime[0] as string, late[1] as string])).toBe(full);

  // A dish that moves to another table was ordered when it was ordered.
  const sent = (await owner("GET", `/api/admin/orders/${inTime[1]}`)).body.order;
  const syrup = sent.items.find((line: { productId: string }) => line.productId === "sirop-enfant");
  const moved = await owner("POST", `/api/orders/${sent.id}/items/${syrup.id}/split`, {
    quantity: 1,
    toTableId: "table-5",
    toTable: "5",
  });

  expect(moved.status, JSON.stringify(moved.body)).toBe(200);
  expect(await dueAt("14:50", [...inTime, moved.body.order.id])).toBe(10.9);
  formulas.put(restaurantId, deal);
});
