import { afterEach, beforeEach, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { normalizeOrder } from "@/core/orders/service/normalizeOrder";
import { creditableAmount, orderVatBreakdown, selectionPoints } from "@/orders/detail/orderMoney";
import { orderVat } from "@/printing/model/orderAmounts";
import { COMPTOIR } from "../../demo/signIn";
import { type DemoClient, demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";

const PHONE = "06 39 98 04 21";

let server: TestServer;
let owner: DemoClient;
let now: Date;

beforeEach(async () => {
  now = new Date("2026-03-10T12:00:00Z");
  server = await startTestServer({ now: () => now });
  owner = demoClient(server, "claire", "till-1");
});
afterEach(() => server.dispose());

async function sell(items: object[], more: object = {}): Promise<Order> {
  const made = await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items, ...more });
  expect(made.status, JSON.stringify(made.body)).toBeLessThan(300);
  const { order } = made.body;
  await owner("POST", "/api/payments/counter", { orderId: order.id });
  const paid = await owner("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH" });
  expect(paid.status).toBe(200);
  return normalizeOrder(paid.body.order ?? paid.body);
}

async function customer(points: number) {
  await sell([{ productId: "the", quantity: 1 }], { customerId: "ines-ferreira" });
  const account = async () => (await owner("GET", `/api/loyalty/lookup?phone=${encodeURIComponent(PHONE)}`)).body.data;
  const { id, points: had } = await account();
  await owner("POST", `/api/admin/loyalty/accounts/${id}/adjust`, { points: points - had, reason: "Test" });

  return async () => {
    const { data } = (await owner("GET", `/api/loyalty/transactions/${id}`)).body;
    const balance = (await account()).points;
    expect(data.reduce((sum: number, entry: { points: number }) => sum + entry.points, 0)).toBe(balance);
    return balance;
  };
}

/** Refunds some dishes as the order's panel asks for it, and holds the answer to what the panel had said. */
async function refund(order: Order, names?: readonly string[], door: "refund" | "credit" = "refund") {
  const itemIds = order.items.filter(({ name }) => names?.includes(name)).map(({ id }) => id);
  const selected = new Set(itemIds);
  const told = { money: creditableAmount(order, selected), points: names ? selectionPoints(order, selected) : 0 };
  const { status, body } =
    door === "refund"
      ? await owner("POST", `/api/admin/orders/${order.id}/refund`, names ? { itemIds } : {})
      : await owner("POST", "/api/admin/credit-notes", { orderId: order.id, amount: told.money, reason: "R", itemIds });

  expect(status, JSON.stringify(body)).toBeLessThan(300);
  const after = normalizeOrder((await owner("GET", `/api/admin/orders/${order.id}`)).body.order);
  expect(body.refundAmount ?? body.creditNote.amount).toBe(told.money);
  return { ...told, order: after };
}

const DISHES = ["the", "entrecote", "expresso"].map((productId) => ({ productId, quantity: 1 }));

it.each([
  ["one dish after the other", "refund", [0, 1, 2]],
  ["from the dearest on", "refund", [1, 2, 0]],
  ["as credit notes", "credit", [2, 0, 1]],
] as const)("gives back money and points with each dish, and never more than all: %s", async (_name, door, turns) => {
  const balance = await customer(200);
  let order = await sell(DISHES, { customerId: "ines-ferreira", loyaltyRedeem: { phone: PHONE, points: 101 } });
  const earned = (await balance()) - 99;
  const given = { money: 0, points: 0 };

  for (const turn of turns) {
    const { name, totalPrice } = order.items[turn]!;
    const back = await refund(order, [name], door);
    // Together they are what the dish had cost.
    expect(Math.abs(back.money + (back.points * 5) / 100 - totalPrice)).toBeLessThan(0.04);
    given.money = round2(given.money + back.money);
    given.points += back.points;
    order = back.order;
  }

  expect(given).toEqual({ money: order.totalAmount, points: 101 });
  expect(await balance()).toBe(200);
  expect(earned).toBeGreaterThan(0);
  expect((await owner("POST", `/api/admin/orders/${order.id}/refund`, {})).status).toBe(400);
  expect(await balance()).toBe(200);
});

it("gives back the rest of the points with the rest of the order", async () => {
  const balance = await customer(200);
  const sold = await sell(DISHES, { customerId: "ines-ferreira", loyaltyRedeem: { phone: PHONE, points: 100 } });
  const { order, points } = await refund(sold, [sold.items[1]!.name]);
  expect(points).toBeGreaterThan(50);
  await refund(order);
  expect(await balance()).toBe(200);
});

it("takes a reward back with its own dish, and its VAT from no other", async () => {
  const program = { mode: "STAMPS", stampsRequired: 10, rewardProductId: "the", resetBalances: true };
  await owner("PUT", "/api/admin/settings/loyalty", program);
  now = new Date(now.getTime() + 60_000);
  const balance = await customer(12);
  const items = ["the", "blanche"].map((productId) => ({ productId, quantity: 1 }));
  const loyaltyRedeem = { phone: PHONE, points: 10 };
  const sold = await sell(items, { customerId: "ines-ferreira", loyaltyRedeem });
  const [tea, beer] = sold.items;
  expect(sold.totalAmount).toBe(beer!.totalPrice);
  expect(orderVatBreakdown(sold)?.lines.filter(({ ht }) => ht > 0)).toMatchObject([{ rate: 20 }]);
  const withoutTea = await refund(sold, [tea!.name]);
  expect(withoutTea).toMatchObject({ money: 0, points: 10, order: { status: "PAID" } });
  const last = await refund(withoutTea.order, [beer!.name]);
  expect(last).toMatchObject({ money: beer!.totalPrice, points: 0, order: { status: "CANCELLED" } });
  expect(await balance()).toBe(12);

  const other = await sell(items, { customerId: "ines-ferreira", loyaltyRedeem });
  const withoutBeer = await refund(other, [other.items[1]!.name]);
  expect(withoutBeer).toMatchObject({ money: beer!.totalPrice, points: 0, order: { status: "PAID" } });
  await refund(withoutBeer.order);
  expect(await balance()).toBe(12);
});

it("taxes each dish of a combo at its own rate, on receipts, in reports and in the accounts", async () => {
  const { openedAt } = (await owner("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId: "till-1" })).body;
  now = new Date(now.getTime() + 60_000);
  const combo = (drink: string, more: object = {}) => ({
    productId: "menu-burger",
    comboMenuId: "menu-burger",
    quantity: 2,
    comboSelections: [
      { stepId: "mb-burger", productId: "burger-bleu", selectedOptions: [{ id: "x-cheddar" }] },
      { stepId: "mb-garniture", productId: "frites" },
      { stepId: "mb-boisson", productId: drink },
    ],
    ...more,
  });
  const plain = await sell([combo("cola")]);
  expect(plain.items[0]).not.toHaveProperty("taxParts");
  const sold = await sell([combo("blanche"), { productId: "the", quantity: 1 }], {
    discount: { type: "percent", value: 10 },
  });

  // The beer's share of 21.00, and the 1.50 that it costs extra.
  expect(sold.items[0]!.taxParts).toEqual([
    { rate: 10, amount: 19.54 },
    { rate: 20, amount: 5.46 },
  ]);
  const { tvaBreakdown, subtotal, tax } = orderVat(sold);
  expect(tvaBreakdown).toMatchObject({ "10": { ttc: 38.68 }, "20": { ttc: 9.83, tva: 1.64 } });
  expect(orderVatBreakdown(sold)).toMatchObject({ totalHt: subtotal, totalVat: tax });

  const ofBeer = async () => {
    const { vat } = (await owner("GET", `/api/admin/cash/x-report?openedAt=${openedAt}`)).body.xReport.sales;
    const accounts = (await owner("GET", "/api/admin/fiscal/fec?from=2026-03-10&to=2026-03-10")).body as string;
    const row = accounts.split("\r\n").find((line) => line.includes("TVA collectée 20 %"));
    return [vat.find(({ rate }: { rate: number }) => rate === 20).tva, row?.split("\t")[12]];
  };

  expect(await ofBeer()).toEqual([1.64, "1,64"]);
  await refund(sold, [sold.items[0]!.name]);
  expect(await ofBeer()).toEqual([0, undefined]);
});

it("takes back from each guest of a shared table what they earned on the refunded order, and gives back what they used", async () => {
  const [ana, ben] = ["0611111111", "0622222222"] as const;
  const balances = () =>
    Promise.all(
      [ana, ben].map(
        async (phone) => (await owner("GET", `/api/loyalty/lookup?phone=${phone}`)).body.data?.points ?? 0,
      ),
    );
  const take = async (items: object[]): Promise<string> =>
    (await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items })).body.order.id;

  const pay = async (
    orderIds: string[],
    guests: ReadonlyArray<readonly [phone: string, amountPaid: number, points?: number]>,
  ) => {
    for (const [phone, amountPaid, points] of guests) {
      const redeem = points ? { redeem: { points, maxValue: 20 } } : {};
      const shareKey = `${orderIds[0]}-${phone}`;
      const made = await owner("POST", "/api/admin/table-loyalty-shares", {
        shareKey,
        orderIds,
        phone,
        amountPaid,
        ...redeem,
      });

      expect(made.status, JSON.stringify(made.body)).toBeLessThan(300);
    }

    await owner("POST", "/api/admin/table-loyalty-shares/allocate", { orderIds });

    for (const orderId of orderIds) {
      await owner("POST", "/api/payments/counter", { orderId });
      expect((await owner("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH" })).status).toBe(
        200,
      );
    }
  };

  const giveBack = (orderId: string) => owner("POST", `/api/admin/orders/${orderId}/refund`, {});

  // Two meals for 33.80 €, and a coffee for 2.20 € that came later.
  const [meals, coffee] = [
    await take([{ productId: "linguine", quantity: 2 }]),
    await take([{ productId: "expresso", quantity: 1 }]),
  ];

  await pay(
    [meals, coffee],
    [
      [ana, 16.9],
      [ben, 19.1],
    ],
  );
  expect(await balances()).toEqual([16, 19]);
  await owner("PATCH", `/api/admin/orders/${coffee}/customer`, { customerId: "ines-ferreira" });
  expect(await balances()).toEqual([16, 19]);
  await giveBack(coffee);
  expect(await balances()).toEqual([15, 18]);

  const giveCredit = (orderId: string) =>
    owner("POST", "/api/admin/credit-notes", { orderId, amount: 16.2, reason: "R", itemIds: [] });

  for (const door of [giveBack, giveCredit]) {
    const later = await take([{ productId: "linguine", quantity: 1 }]);
    await pay([later], [[ana, 16.2, 14]]);
    expect(await balances()).toEqual([17, 18]);
    expect((await door(later)).status).toBeLessThan(300);
    expect(await balances()).toEqual([15, 18]);
  }

  await giveBack(meals);
  expect(await balances()).toEqual([0, 0]);
});

it("gives back at a table what its guests had used: points with their dishes, and no money for a free one", async () => {
  const balance = await customer(200);

  const table = async (items: object[], redeem: object) => {
    const { order } = (await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items })).body;
    const share = { shareKey: order.id, orderIds: [order.id], phone: PHONE, amountPaid: 20, redeem };
    expect((await owner("POST", "/api/admin/table-loyalty-shares", share)).status).toBeLessThan(300);
    await owner("POST", "/api/admin/table-loyalty-shares/allocate", { orderIds: [order.id] });
    return order.id as string;
  };

  const pay = async (orderId: string) => {
    await owner("POST", "/api/payments/counter", { orderId });
    const { body } = await owner("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH" });
    return normalizeOrder(body.order ?? body);
  };

  const sold = await pay(await table(DISHES, { points: 100, maxValue: 20 }));
  const half = await refund(sold, [sold.items[1]!.name]);
  expect(half.points).toBeGreaterThan(50);
  await refund(half.order);
  expect(await balance()).toBe(200);

  const program = { mode: "STAMPS", stampsRequired: 10, rewardProductId: "the", resetBalances: true };
  await owner("PUT", "/api/admin/settings/loyalty", program);
  now = new Date(now.getTime() + 60_000);
  const stamps = await customer(20);
  const items = ["the", "blanche"].map((productId) => ({ productId, quantity: 1 }));
  const visit = await pay(await table(items, { points: 10, maxValue: 20 }));
  expect(await stamps()).toBe(11);
  const [tea, beer] = visit.items;
  expect(visit.totalAmount).toBe(beer!.totalPrice);
  const withoutTea = await refund(visit, [tea!.name]);
  // The beer is still paid: so is the visit.
  expect([withoutTea.money, withoutTea.points, await stamps()]).toEqual([0, 10, 21]);
  await refund(withoutTea.order, [beer!.name]);
  expect(await stamps()).toBe(20);

  // Put off as unpaid, and then the free dish is taken off: the others cost what they cost.
  const orderId = await table(items, { points: 10, maxValue: 20 });
  const open = normalizeOrder((await owner("GET", `/api/admin/orders/${orderId}`)).body.order);
  const remove = open.items.filter(({ name }) => name === tea!.name).map(({ id }) => id);
  const edited = await owner("PATCH", `/api/orders/${orderId}/items`, { remove, add: [] });
  expect([edited.status, edited.body.order?.total ?? edited.body.order?.totalAmount]).toEqual([200, beer!.totalPrice]);
  await pay(orderId);
  expect(await stamps()).toBe(21);
});

it("gives two guests of a table their free tea, though they ordered it one after the other", async () => {
  const program = { mode: "STAMPS", stampsRequired: 10, rewardProductId: "the", resetBalances: true };
  await owner("PUT", "/api/admin/settings/loyalty", program);
  now = new Date(now.getTime() + 60_000);
  await customer(20);
  const items = ["the", "linguine"].map((productId) => ({ productId, quantity: 1 }));
  const orderIds: string[] = [];
  for (const _guest of ["first", "second"])
    orderIds.push((await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items })).body.order.id);

  for (const shareKey of orderIds) {
    const share = { shareKey, orderIds, phone: PHONE, amountPaid: 16.9, redeem: { points: 10, maxValue: 20.8 } };
    expect((await owner("POST", "/api/admin/table-loyalty-shares", share)).status).toBeLessThan(300);
  }

  await owner("POST", "/api/admin/table-loyalty-shares/allocate", { orderIds });
  const totals = orderIds.map(async (id) => (await owner("GET", `/api/admin/orders/${id}`)).body.order.totalAmount);
  expect(await Promise.all(totals)).toEqual([16.9, 16.9]);
});

it("keeps the stamp of a visit of which something is still paid", async () => {
  const program = { mode: "STAMPS", stampsRequired: 10, rewardProductId: "the", resetBalances: true };
  await owner("PUT", "/api/admin/settings/loyalty", program);
  now = new Date(now.getTime() + 60_000);
  const stamps = await customer(3);
  const sold = await sell(DISHES, { customerId: "ines-ferreira" });
  const { order } = await refund(sold, [sold.items[1]!.name]);
  expect(await stamps()).toBe(4);
  await refund(order);
  expect(await stamps()).toBe(3);
});
