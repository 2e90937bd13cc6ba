import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { adjustOrder, createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { newTotal } from "@/orders/detail/edit/pendingAdditions";
import { collectOrder } from "@/orders/money/collectOrder";
import { collectUnpaidOrder } from "@/orders/money/takePayment";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { shortagesOf } from "../catalog/shortages";
import { editingOrderStore } from "../editing/editingOrderStore";
import { loadOrderIntoCart } from "../page/editedOrder";
import { closeCheckoutDialogs } from "./checkoutStore";
import { saveEditWithoutPayment } from "./edits/saveEdit";
import { payLater } from "./payLater";
import { openPayment } from "./paymentGuard";
import { processOrder } from "./processOrder";

let backEnd: BackEnd;
let refusesPayments = false;
/** Takes a percentage off another sum than the till does. */
let takesMoreOff = false;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: async (app) => {
      app.addHook("onSend", async ({ url }, _reply, answer) =>
        url === "/api/payments/counter" ? String(answer).replace(/"tip":"[\d.]+",?/, "") : answer,
      );
      app.addHook("preHandler", async ({ url, method, body }) => {
        const { discount } = (body ?? {}) as { discount?: { type: string; value: number } };
        if (takesMoreOff && method === "POST" && discount?.type === "percent") discount.value += 1;
        if (refusesPayments && url === "/api/payments/counter/confirm")
          throw Object.assign(new Error("no"), { statusCode: 400 });
      });
    },
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  await catalogStore.getState().loadMenu();
});
afterAll(() => backEnd.dispose());

it("has an edited order paid by card at a plain server, which only names its group", async () => {
  const items = ["saumon", "expresso"].map((menuItemId) => ({ menuItemId, quantity: 1 }));
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, customerGroupId: "equipe", tip: 3 });
  expect(order.groupDiscountAmount).toBeGreaterThan(0);
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  await vi.waitFor(
    () => expect(CartStore.getState().customerGroup).toMatchObject({ id: "equipe", scope: "SELECTION" }),
    10_000,
  );
  await processOrder("CARD");
  expect(kinds(backEnd.context.store).orders.get(COMPTOIR.id, order.id)).toMatchObject({
    paymentStatus: "SUCCEEDED",
    total: order.totalAmount,
    tip: 3,
  });
});

it("hears as the payment opens of the last ones that a colleague has just sold", async () => {
  const { products } = kinds(backEnd.context.store);
  const left = (quantity: number) =>
    products.patch(COMPTOIR.id, "fondant", {
      stock: { quantity, isAvailable: true, temporaryUnavailableUntil: null },
    });
  const ring = (menuItemId: string) => CartStore.getState().addItem({ menuItemId, name: menuItemId, price: 8.5 });
  const shortages = () =>
    [...shortagesOf(CartStore.getState().items, [], catalogStore.getState().menuItemById).values()].map(
      ({ most }) => most,
    );

  left(4);
  await catalogStore.getState().loadMenu();
  for (let count = 0; count < 3; count += 1) ring("fondant");
  left(2);
  expect(shortages()).toEqual([]);
  expect(openPayment()).toBe("pay");
  await vi.waitFor(() => expect(shortages()).toEqual([2]));
  closeCheckoutDialogs();
  CartStore.getState().clear();
});

it("collects from the list what has a tip, also where the server does not repeat it as the payment begins", async () => {
  const items = [{ menuItemId: "saumon", quantity: 1 }];
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, tip: 3 });
  await collectUnpaidOrder(order, "CASH");
  const { orders } = kinds(backEnd.context.store);
  expect(orders.get(COMPTOIR.id, order.id)).toMatchObject({ paymentStatus: "SUCCEEDED", tip: 3 });
});

it("asks nobody for a tip that a colleague has just taken off, in cash or by card", async () => {
  const items = [{ menuItemId: "saumon", quantity: 1 }];
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, tip: 3 });
  const { orders } = kinds(backEnd.context.store);
  orders.put(COMPTOIR.id, { ...orders.get(COMPTOIR.id, order.id), tip: 0 });

  expect(await collectOrder({ order, method: "CARD", cardAmount: 24.9 })).toMatchObject({ state: "refused" });
  await expect(collectUnpaidOrder(order, "CASH")).rejects.toThrow(/montant/);
  expect(orders.get(COMPTOIR.id, order.id).paymentStatus).not.toBe("SUCCEEDED");
});

it.each(["put off", "changed", "refused"])(
  "takes half off an order that was %s unpaid, whatever dishes it has by the time it is paid",
  async (how) => {
    const cart = CartStore.getState();
    const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
    const before = new Set(orders().map(({ id }) => id));
    const made = () => orders().find(({ id }) => !before.has(id));
    cart.addItem({ menuItemId: "curry", name: "Curry", price: 15.9 });
    cart.setDiscount({ type: "percent", value: 50 });
    cart.setCustomer({ id: "nadia-benali", name: "Nadia" });
    if (how === "refused") vi.spyOn(console, "error").mockImplementation(() => undefined);
    refusesPayments = how === "refused";
    await (how === "refused" ? processOrder("COUNTER") : payLater());
    refusesPayments = false;

    const edit = async () => {
      const order = await fetchOrder(made()?.id ?? "");
      editingOrderStore.getState().enterEditMode(order);
      loadOrderIntoCart(order);
    };

    await vi.waitFor(() => expect(made()).toMatchObject({ discountType: "percent", total: 7.95 }));

    if (how === "changed") {
      await edit();
      cart.addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
      expect(await saveEditWithoutPayment()).toBe(true);
    }

    await edit();
    cart.setItems([]);
    cart.addItem({ menuItemId: "frites", name: "Frites maison", price: 4.9 });
    await processOrder("COUNTER");
    expect(made()).toMatchObject({ paymentStatus: "SUCCEEDED", total: 2.45 });
  },
);

it.each([
  ["half off", false, { total: 10.4, discountType: "percent" }, -7.95],
  ["half off, of which the server makes another sum", true, { total: 10.4, discountType: "amount" }, -10.4],
])("gives back for a dish of a paid order what the till announces, with %s", async (_what, isOther, sold, delta) => {
  const cart = CartStore.getState();
  const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
  const before = new Set(orders().map(({ id }) => id));
  cart.addItem({ menuItemId: "curry", name: "Curry", price: 15.9 });
  cart.addItem({ menuItemId: "frites", name: "Frites maison", price: 4.9 });
  cart.setDiscount({ type: "percent", value: 50 });
  takesMoreOff = isOther;
  await processOrder("CASH");
  takesMoreOff = false;
  const made = orders().find(({ id }) => !before.has(id));
  expect(made).toMatchObject({ paymentStatus: "SUCCEEDED", ...sold });
  const order = await fetchOrder(made?.id ?? "");
  const remove = [order.items[0]?.id ?? ""];
  const announced = newTotal(order, new Set(remove), []);
  expect(await adjustOrder(order.id, { remove, add: [] }, "key")).toMatchObject({
    delta,
    order: { totalAmount: announced },
  });
});
