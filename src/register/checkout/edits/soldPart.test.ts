import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../../server/demo/signIn";
import { CartStore, cartTotals } from "../../cart/CartStore";
import { catalogStore } from "../../catalog/catalogStore";
import { loadOrderIntoCart } from "../../page/editedOrder";
import { processOrder } from "../processOrder";
import { saveEditWithoutPayment } from "./saveEdit";

/** Beers that were put on a tab in happy hour, of which some are discounted once it is over. */

const HOUR = 3_600_000;
/** A Tuesday, 18:50 in Paris. Happy hour ends at 19:00. */
const START = Date.parse("2026-01-06T17:50:00Z");
let backEnd: BackEnd;
let day = 0;
/** Discounts that the server does not let this member give. */
let isRefused = false;
/** It lists the dishes of an order as it pleases. */
let isReversed = false;
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preSerialization", async (_request, _reply, answer) => {
        const { order } = (answer ?? {}) as { order?: { items?: object[] } };

        return isReversed && order?.items
          ? { ...(answer as object), order: { ...order, items: order.items.toReversed() } }
          : answer;
      });
      app.addHook("preHandler", async ({ url }) => {
        if (isRefused && url.endsWith("/discount")) throw Object.assign(new Error("no"), { statusCode: 403 });
      });
    },
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
});
beforeEach(() => {
  vi.setSystemTime(START + day++ * 7 * 24 * HOUR);
  notifStore.setState({ notifs: [] });
});
afterEach(() => {
  isRefused = false;
  isReversed = false;
  CartStore.getState().clear();
});
afterAll(async () => {
  vi.useRealTimers();
  await backEnd.dispose();
});

const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

/** Three at 3.00, taken up again when one costs 4.00. */
async function takeUpTab() {
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "blonde", name: "Blonde", price: 3, quantity: 3 }],
  });

  expect(order.totalAmount).toBe(9);
  vi.setSystemTime(Date.now() + HOUR);
  await catalogStore.getState().loadMenu();
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  return order.id;
}

const discount = (type: "percent" | "amount" | "free", value: number, quantity: number) => {
  const line = CartStore.getState().items.find(({ lineDiscount }) => !lineDiscount);
  CartStore.getState().setLineDiscount(line?.cartId ?? "", { type, value }, quantity);
};

it.each([
  { what: "ten percent off one", give: () => discount("percent", 10, 1), total: 8.7 },
  { what: "fifty cents off two", give: () => discount("amount", 0.5, 2), total: 8 },
  { what: "one offered", give: () => discount("free", 0, 1), total: 6 },
  {
    what: "ten percent off one, and another one for all",
    give: () => {
      discount("percent", 10, 1);
      discount("percent", 20, 1);
    },
    total: 8.1,
  },
])("a tab costs what the till says with $what", async ({ give, total }) => {
  const id = await takeUpTab();
  give();
  CartStore.getState().setTip(2);
  expect(cartTotals().total).toBeCloseTo(total + 2);
  expect(await saveEditWithoutPayment()).toBe(true);
  expect((await fetchOrder(id)).totalAmount).toBe(total);
  expect(toasts()).toEqual([expect.stringMatching(/^Commande #\S+ modifiée$/)]);
});

/** Burgers that differ in what is on them, and so in their price. */
async function takeUpBurgers(quantities: readonly number[]) {
  const bacon = { id: "x-bacon", name: "Bacon", price: 2, groupId: "supplements", groupName: "Suppléments" };
  const cheddar = { ...bacon, id: "x-cheddar", name: "Cheddar", price: 1.5 };
  const items = [[], [bacon], [bacon, cheddar]].map((selectedOptions, index) => ({
    menuItemId: "burger-poulet",
    name: "Burger",
    price: 15.9,
    quantity: quantities[index] ?? 0,
    selectedOptions,
  }));

  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items: items.filter(({ quantity }) => quantity) });
  await catalogStore.getState().loadMenu();
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  return order.id;
}

it.each([
  { what: "two", quantities: [1, 1], give: ["percent", 20, [1, 1]], total: 27.04 },
  { what: "three", quantities: [1, 1, 1], give: ["percent", 20, [1, 1, 1]], total: 42.56 },
  { what: "one of two each", quantities: [2, 2], give: ["percent", 20, [1, 1]], total: 60.84 },
  { what: "all of two each", quantities: [2, 2], give: ["percent", 20, [2, 2]], total: 54.08 },
  { what: "two, for a sum", quantities: [1, 1], give: ["amount", 3, [1, 1]], total: 27.8 },
  { what: "two that are offered", quantities: [1, 1, 1], give: ["free", 0, [1, 1]], total: 19.4 },
] as const)("alike dishes keep their own prices when they are discounted alike: $what", async (each) => {
  for (const isOtherOrder of [false, true]) {
    isReversed = false;
    const id = await takeUpBurgers(each.quantities);
    const [type, value, counts] = each.give;

    for (const [options, count] of counts.entries()) {
      const { items, setLineDiscount } = CartStore.getState();
      const line = items.find(({ selectedOptions = [] }) => selectedOptions.length === options);
      setLineDiscount(line?.cartId ?? "", { type, value }, count);
    }

    expect(cartTotals().total).toBeCloseTo(each.total);
    isReversed = isOtherOrder;
    await processOrder("CASH");
    expect(await fetchOrder(id)).toMatchObject({ totalAmount: each.total, paymentStatus: "SUCCEEDED" });
  }
});

it("a tab is paid at once with its discount", async () => {
  const id = await takeUpTab();
  discount("percent", 10, 1);
  await processOrder("CASH");
  expect(await fetchOrder(id)).toMatchObject({ totalAmount: 8.7, paymentStatus: "SUCCEEDED" });
});

it("says at once what a saved order costs when that is not what the till said", async () => {
  const id = await takeUpTab();
  discount("percent", 10, 1);
  isRefused = true;
  expect(await saveEditWithoutPayment()).toBe(true);
  expect((await fetchOrder(id)).totalAmount).toBe(9.6);
  expect(toasts()).toContainEqual(expect.stringMatching(/9\.60 € au lieu de 8\.70 €/));
});
