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
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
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

it("two alike dishes of another price keep their own prices when both are discounted", async () => {
  const burger = { menuItemId: "burger-poulet", name: "Burger", quantity: 1 };
  const bacon = { id: "x-bacon", name: "Bacon", price: 2, groupId: "supplements", groupName: "Suppléments" };
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [
      { ...burger, price: 15.9 },
      { ...burger, price: 17.9, selectedOptions: [bacon] },
    ],
  });

  await catalogStore.getState().loadMenu();
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  discount("percent", 20, 1);
  discount("percent", 20, 1);
  await processOrder("CASH");
  expect(await fetchOrder(order.id)).toMatchObject({ totalAmount: 27.04, paymentStatus: "SUCCEEDED" });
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
