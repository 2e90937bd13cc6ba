/*
 * Plays orders through the HTTP interface of a test server and checks that refunds, changes,
 * credit notes and gifts leave the right figures. Most cases begin with `refundedOrder`, which
 * pays an order, gives part of it back and returns functions to change it further and to read the
 * books. The tests share one server, one clock and the signed-in `owner`, so settings and sales of
 * one remain for the next. They keep apart by days and tills of their own, and the clock only
 * moves forward.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { vatShares } from "@/pricing/vat";
import { COMPTOIR } from "../demo/signIn";
import { kinds } from "../model";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";
import { vatFigures } from "./figures";
import { receiptsOf } from "./receipts";

const restaurantId = COMPTOIR.id;
// Ten in Paris: no timed menu and no happy hour.
let clock = Date.parse("2026-03-03T09:00:00Z");
/**
 * Both are set before use: the server once for all tests, `owner` by each test or by
 * `refundedOrder`, since `call` sends its requests as whoever is in it.
 */
let server: TestServer;
let owner: DemoClient;

beforeAll(async () => {
  // The server reads the variable at each call, so moving `clock` in a test moves the server's
  // time as well.
  server = await startTestServer({ now: () => new Date(clock) });
});
afterAll(() => server.dispose());

async function call(method: string, path: string, body?: object) {
  // A second passes before each request, so no two of them happen at the same moment.
  clock += 1000;
  const answer = await owner(method, path, body);
  // The answer's body is the message of the check, so a refused request shows its reason.
  expect(answer.status, JSON.stringify(answer.body)).toBe(200);
  return answer.body;
}

/**
 * A credit note of 10 on the order as a whole; it names no dish.
 */
const gesture = (orderId: string) =>
  call("POST", "/api/admin/credit-notes", { orderId, amount: 10, reason: "Longue attente" });

/**
 * On a day of its own: a salad at 10 % and two mojitos at 20 % are paid, and the mojitos given back. `isSorry`: after a
 * credit note for the long wait.
 */
async function refundedOrder(more: object = {}, isSorry = false) {
  // One day on. The list of dishes is read by day, so sales of the tests before would else be in
  // it.
  clock += 86_400_000;
  owner = demoClient(server, "claire", "till");
  const day = new Date(clock).toISOString().slice(0, 10);
  const deviceId = `till-${day}`;
  const { openedAt } = await call("POST", "/api/admin/cash/open", { openingFloat: 100, deviceId });
  // From here on requests come from the till that was just opened, whose name contains the day.
  owner = demoClient(server, "claire", deviceId);
  const { id, items } = (
    await call("POST", "/api/orders", {
      restaurantId,
      items: [
        { productId: "nicoise", quantity: 1 },
        { productId: "mojito", quantity: 2 },
      ],
      ...more,
    })
  ).order;

  await call("POST", "/api/payments/counter", { orderId: id });
  await call("POST", "/api/payments/counter/confirm", { orderId: id, paymentMethod: "CASH", deviceId });
  // Has to stand between payment and refund: `isSorry` is about a credit note that is there before
  // the mojitos come back. For one that comes after, a test calls `gesture` itself.
  if (isSorry) await gesture(id);
  await call("POST", `/api/admin/orders/${id}/refund`, { itemIds: [items[1].id], deviceId });

  // Only a positive `delta` has to be collected. When a change makes the order cheaper, nothing
  // more is called.
  const change = async (body: object) => {
    const { delta } = await call("PATCH", `/api/orders/${id}/adjust`, body);
    if (delta > 0) await call("POST", `/api/orders/${id}/adjust/collect`, { method: "CASH", amount: delta, deviceId });
  };

  // Reads the same sales from two sides, the till's X report and the day's list of dishes, so that
  // a test sees when only one of them is right.
  const books = async () => {
    const { vat, deliveryFees } = (
      await call("GET", `/api/admin/cash/x-report?openedAt=${openedAt}&deviceId=${deviceId}`)
    ).xReport.sales;
    const products: Array<{ productId: string; quantity: number; revenue: number }> = (
      await call("GET", `/api/admin/stats/top-products?from=${day}&to=${day}`)
    ).data;

    // A rate stays in the report when its VAT is back at 0, which is why the tests expect `20: 0`
    // and not a missing key.
    return {
      vat: Object.fromEntries(vat.map(({ rate, tva }: { rate: number; tva: number }) => [rate, tva])),
      sold: Object.fromEntries(products.map(({ productId, quantity, revenue }) => [productId, [quantity, revenue]])),
      deliveryFees,
    };
  };

  return {
    id,
    books,
    addSalmon: () => change({ add: [{ productId: "saumon", quantity: 1 }] }),
    // `items` is the order as it was first placed, with the salad in front.
    removeSalad: () => change({ remove: [items[0].id] }),
  };
}

it("books nothing on a refunded dish when its order is changed afterwards", async () => {
  const { id, books, addSalmon, removeSalad } = await refundedOrder();
  await addSalmon();
  // The salad and the salmon make 15.50 + 21.90 = 37.40, and 37.40 / 11 = 3.40 is the 10 % VAT in
  // it. The mojitos must not come back with the change.
  expect(await books()).toEqual({
    vat: { 10: 3.4, 20: 0 },
    sold: { nicoise: [1, 15.5], saumon: [1, 21.9] },
    deliveryFees: 0,
  });
  await removeSalad();
  // Only the salmon is left: 21.90 / 11 = 1.99.
  expect(await books()).toEqual({ vat: { 10: 1.99, 20: 0 }, sold: { saumon: [1, 21.9] }, deliveryFees: 0 });
  // A refund without `itemIds` gives back what is left of the order.
  await call("POST", `/api/admin/orders/${id}/refund`, {});
  expect(await books()).toEqual({ vat: { 10: 0, 20: 0 }, sold: {}, deliveryFees: 0 });
});

it("sells no refunded dish again when it is all that a change leaves", async () => {
  const { books, removeSalad } = await refundedOrder();
  // The refunded mojitos are now the only dishes that were not removed, and must still count for
  // nothing.
  await removeSalad();
  expect(await books()).toEqual({ vat: { 10: 0, 20: 0 }, sold: {}, deliveryFees: 0 });
});

it("keeps off it also what an amount taken off the whole order no longer covers", async () => {
  const { id, books, addSalmon } = await refundedOrder({ discount: { type: "amount", value: 10 } });
  await addSalmon();
  // 2.99 is the VAT in about 32.90, while the two dishes cost 37.40. So about 4.50 of the 10 taken
  // off stay with them, and the rest went with the mojitos.
  expect((await books()).vat).toEqual({ 10: 2.99, 20: 0 });
  await call("POST", `/api/admin/orders/${id}/refund`, {});
  expect(await books()).toEqual({ vat: { 10: 0, 20: 0 }, sold: {}, deliveryFees: 0 });
});

const DELIVERY = { serviceMode: "DELIVERY", deliveryZoneId: "centre", deliveryAddress: "3 place Sathonay" };

it("counts the fee of a delivery once through such changes", async () => {
  const { id, books, addSalmon, removeSalad } = await refundedOrder(DELIVERY);
  const { deliveryFee } = kinds(server.context.store).orders.get(restaurantId, id);
  // With a fee of 0 the checks below would pass without showing anything.
  expect(deliveryFee).toBeGreaterThan(0);
  await addSalmon();
  await removeSalad();
  const { sold, deliveryFees } = await books();
  // The order changed twice after its refund, and the fee must be there once, neither repeated nor
  // lost.
  expect({ sold, deliveryFees }).toEqual({ sold: { saumon: [1, 21.9] }, deliveryFees: deliveryFee });
});

it("takes the fee of a delivery off no dish when it is all that is left to give back", async () => {
  const { id, books } = await refundedOrder(DELIVERY);
  const { items, deliveryFee } = kinds(server.context.store).orders.get(restaurantId, id);
  // Now both dishes are back and only the fee is still paid. It must show as a fee and not as
  // revenue of a dish.
  await call("POST", `/api/admin/orders/${id}/refund`, { itemIds: [items[0]?.id] });
  expect(await books()).toMatchObject({ sold: {}, deliveryFees: deliveryFee });
  await call("POST", `/api/admin/orders/${id}/refund`, {});
  expect(await books()).toEqual({ vat: { 10: 0, 20: 0 }, sold: {}, deliveryFees: 0 });
});

it("leaves no VAT of a delivery that was given back in two parts", async () => {
  const { id, books } = await refundedOrder(DELIVERY);
  await call("POST", `/api/admin/orders/${id}/refund`, {});
  // The second refund covers the salad and the fee together, at the rates of what was delivered.
  // Both rates have to end at exactly 0.
  expect(await books()).toEqual({ vat: { 10: 0, 20: 0 }, sold: {}, deliveryFees: 0 });
});

it("has nothing left of an order that was given back after a gesture for all of it", async () => {
  const giveBack = async ({ id, books }: Awaited<ReturnType<typeof refundedOrder>>) => {
    await call("POST", `/api/admin/orders/${id}/refund`, {});
    expect(await books()).toEqual({ vat: { 10: 0, 20: 0 }, sold: {}, deliveryFees: 0 });
  };

  const order = await refundedOrder();
  // Here the credit note follows the refund of the mojitos, so it falls on the salad alone: 15.50
  // - 10 = 5.50, with 5.50 / 11 = 0.50 of VAT.
  await gesture(order.id);
  // The guest has eaten the salad.
  expect(await order.books()).toEqual({ vat: { 10: 0.5, 20: 0 }, sold: { nicoise: [1, 5.5] }, deliveryFees: 0 });
  await giveBack(order);
  // These two have the credit note before the mojitos are given back, once without and once with a
  // delivery fee.
  await giveBack(await refundedOrder({}, true));
  await giveBack(await refundedOrder(DELIVERY, true));
});

it("has a coffee for points as sold when only the other dishes were given back", async () => {
  const phone = "06 39 98 05 64";
  owner = demoClient(server, "claire", "till-of-points");
  const rewards = [{ productId: "expresso", pointsCost: 20 }];
  // The setting stays on the shared server for the tests that follow.
  await call("PUT", "/api/admin/settings/loyalty", { mode: "REWARDS", rewards });
  const account = async () => (await call("GET", `/api/loyalty/lookup?phone=${encodeURIComponent(phone)}`)).data;
  // The account is read again after the points were added, because the id of the reward is taken
  // from that answer.
  await call("POST", `/api/admin/loyalty/accounts/${(await account()).id}/adjust`, { points: 20, reason: "Essai" });
  const [{ id: rewardId }] = (await account()).rewards;
  const items = ["the", "expresso"].map((productId) => ({ productId, quantity: 1 }));
  const loyaltyRedeem = { phone, points: 20, rewardId };
  const { order } = await call("POST", "/api/orders", { restaurantId, items, loyaltyRedeem });
  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH" });
  // Gives back the tea, the first item. The coffee was had for points and stays with the guest.
  await call("POST", `/api/admin/orders/${order.id}/refund`, { itemIds: [order.items[0].id] });
  const day = new Date(clock).toISOString().slice(0, 10);
  // Looks for the coffee alone, so other dishes sold that day do not matter. It gives `undefined`
  // when the coffee is not in the list.
  const coffee = async () =>
    (await call("GET", `/api/admin/stats/top-products?from=${day}&to=${day}`)).data.find(
      ({ productId }: { productId: string }) => productId === "expresso",
    );

  expect(await coffee()).toMatchObject({ quantity: 1, revenue: 0 });
  // Then it comes back too, for points alone.
  await call("POST", `/api/admin/orders/${order.id}/refund`, {});
  // No money moves for the coffee itself, yet its quantity has to go back as well.
  expect(await coffee()).toBeUndefined();
});

it("counts a gift once, also when something is bought with it afterwards", async () => {
  const deviceId = "till-of-gifts";
  owner = demoClient(server, "claire", deviceId);
  const { openedAt } = await call("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId });
  // A line with a discount of its own that makes it free: the order is confirmed before anything
  // in it costs money.
  const gift = { productId: "kir", quantity: 1, lineDiscount: { type: "free", value: 0 } };
  const { id } = (await call("POST", "/api/orders", { restaurantId, items: [gift] })).order;
  await call("POST", "/api/payments/counter", { orderId: id });
  await call("POST", "/api/payments/counter/confirm", { orderId: id, paymentMethod: "CASH" });
  await call("PATCH", `/api/orders/${id}/adjust`, { add: [{ productId: "curry", quantity: 1 }] });
  await call("POST", `/api/orders/${id}/adjust/collect`, { method: "CASH", amount: 15.9 });
  const sales = async () => (await call("GET", `/api/admin/cash/x-report?openedAt=${openedAt}`)).xReport.sales;
  // 15.90 for the curry and 5.50 for the gift make 21.40 gross. Counting the gift again with the
  // later payment would show 11 as given away.
  expect(await sales()).toMatchObject({ grossSales: 21.4, discounts: { free: 5.5, total: 5.5 }, netSales: 15.9 });
  // A credit note for the long wait takes no part of the gift back.
  await gesture(id);
  // The credit note lowers net sales to 15.90 - 10 = 5.90. The gift stays at 5.50, so gross sales
  // are 11.40.
  expect(await sales()).toMatchObject({ grossSales: 11.4, discounts: { free: 5.5, total: 5.5 }, netSales: 5.9 });
  // Nor is it given again when it is all that is left.
  const curry = kinds(server.context.store)
    .orders.get(restaurantId, id)
    .items.find(({ productId }) => productId === "curry");

  // Without the curry net sales are 0, and the gross 5.50 is the gift alone.
  await call("PATCH", `/api/orders/${id}/adjust`, { remove: [curry?.id] });
  expect(await sales()).toMatchObject({ grossSales: 5.5, discounts: { free: 5.5, total: 5.5 }, netSales: 0 });
});

it("leaves nothing of a gift that goes after a gesture, and sells the same as the list of dishes", async () => {
  clock += 86_400_000;
  const deviceId = "till-of-sorry-gifts";
  owner = demoClient(server, "claire", deviceId);
  const { openedAt } = await call("POST", "/api/admin/cash/open", { openingFloat: 0, deviceId });
  const gift = { productId: "kir", quantity: 1, lineDiscount: { type: "free", value: 0 } };
  const items = [{ productId: "curry", quantity: 1 }, gift];
  // `lines[1]` is the gift. The delivery adds a fee, which `netSales` leaves out, so it can be
  // held against the revenue of the dishes.
  const { id, items: lines } = (await call("POST", "/api/orders", { restaurantId, items, ...DELIVERY })).order;
  await call("POST", "/api/payments/counter", { orderId: id });
  await call("POST", "/api/payments/counter/confirm", { orderId: id, paymentMethod: "CASH" });
  const day = new Date(clock).toISOString().slice(0, 10);

  const freeDishes = async () => {
    const { sales } = (await call("GET", `/api/admin/cash/x-report?openedAt=${openedAt}`)).xReport;
    const { data } = await call("GET", `/api/admin/stats/top-products?from=${day}&to=${day}`);
    // Checked at each call, so the report and the list have to agree after the gesture and again
    // after the gift is removed.
    expect(sales.netSales).toBe(data.reduce((sum: number, { revenue }: { revenue: number }) => sum + revenue, 0));
    return sales.discounts.free;
  };

  await gesture(id);
  expect(await freeDishes()).toBe(5.5);
  // The gift leaves an order that already has a credit note. Its 5.50 must go entirely, without a
  // remainder from the gesture.
  await call("PATCH", `/api/orders/${id}/adjust`, { remove: [lines[1].id] });
  expect(await freeDishes()).toBe(0);
});

it("takes a dish off the day on which it is given back, in the list of dishes as in that of categories", async () => {
  const { id } = await refundedOrder();
  // The rest comes back a day after the sale. The mojitos were given back on the day before, so
  // the new day shows one row, the salad, at -1 and -15.50.
  clock += 86_400_000;
  owner = demoClient(server, "claire", "till");
  await call("POST", `/api/admin/orders/${id}/refund`, {});
  const day = new Date(clock).toISOString().slice(0, 10);
  for (const list of ["top-products", "category-sales"])
    expect((await call("GET", `/api/admin/stats/${list}?from=${day}&to=${day}`)).data).toMatchObject([
      { quantity: -1, revenue: -15.5 },
    ]);
});

it("books the VAT of each changed order as its new receipt has it, and none once it was given back", async () => {
  owner = demoClient(server, "claire", "till-of-changes");
  const { payments, orders } = kinds(server.context.store);
  const line = (productId: string) => ({ productId, quantity: 1 });
  // Added one at a time, so roundings have many chances to drift apart from the receipt.
  const added = ["kir", "fondant", "spritz", "frites", "mojito", "limonade", "curry", "tarte-citron"];

  for (const first of ["nicoise", "saumon", "terrine"]) {
    const { id, items } = (await call("POST", "/api/orders", { restaurantId, items: [first, "kir"].map(line) })).order;
    await call("POST", "/api/payments/counter", { orderId: id });
    await call("POST", "/api/payments/counter/confirm", { orderId: id, paymentMethod: "CARD" });

    // Adds up the VAT of all payments of the order so far, calculated from the stored records
    // without a report in between.
    const booked = () => {
      const legs = payments.list(restaurantId, { state: id });
      const { vat } = vatFigures(receiptsOf(legs, () => orders.get(restaurantId, id)).flatMap(({ sold }) => sold));
      return Object.fromEntries(vat.map(({ rate, ht, tva }) => [rate, { ht, tva }]));
    };

    // The other side of the comparison: the VAT of the order as it stands now, shared out in one
    // go over its whole total.
    const onReceipt = () => {
      const { items: lines, total } = orders.get(restaurantId, id);
      const shares = vatShares(
        lines.map((sold) => ({ ...sold, totalPrice: sold.subtotal })),
        total,
      );

      return Object.fromEntries(shares.map(({ rate, ht, tva }) => [rate, { ht, tva }]));
    };

    // Eight additions, then the removal of the first dish. The comparison comes after each step,
    // so a difference is found where it arises and cannot be evened out by a later one.
    for (const body of [...added.map((productId) => ({ add: [line(productId)] })), { remove: [items[0].id] }]) {
      const { delta } = await call("PATCH", `/api/orders/${id}/adjust`, body);
      if (delta > 0) await call("POST", `/api/orders/${id}/adjust/collect`, { method: "CASH", amount: delta });
      expect(booked()).toEqual(onReceipt());
    }

    await call("POST", `/api/admin/orders/${id}/refund`, {});
    // Rates at 0 remain in the figures, so they are filtered out: what is left would be VAT still
    // booked on an order given back in full.
    expect(Object.values(booked()).filter(({ ht, tva }) => ht !== 0 || tva !== 0)).toEqual([]);
  }
});
