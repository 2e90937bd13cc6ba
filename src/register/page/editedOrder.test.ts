import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { getClient } from "@/core/http/client";
import { uuid } from "@/core/lib/ids";
import { round2 } from "@/core/lib/money";
import { wait } from "@/core/lib/wait";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder, fetchOrder, updateOrderItems } from "@/core/orders/service/orderService";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { formatMoney } from "@/i18n";
import { printExternalOrderKitchenTicket } from "@/kitchen/outside/externalOrderPrinting";
import { ordersStore } from "@/orders/ordersStore";
import { createDeposit } from "@/payments/credits/deposits";
import { zonedDayTime } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { loadPrintRun } from "@/register/lazyParts";
import { serviceModeStore } from "@/register/serviceModeStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { formulasOf } from "../../../server/demo/comptoir";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { CartStore, cartTotals } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { currentAmounts } from "../checkout/checkoutAmounts";
import { saveEditWithoutPayment } from "../checkout/edits/saveEdit";
import { handlePaymentChoice } from "../checkout/handlePaymentChoice";
import { processOrder } from "../checkout/processOrder";
import { loadOrderIntoCart } from "./editedOrder";

let backEnd: BackEnd;
const records = () => kinds(backEnd.context.store);
const restaurantId = COMPTOIR.id;
const findOrder = (id: string) => records().orders.find(restaurantId, id);

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  await catalogStore.getState().loadMenu();
  // Coming late, it would print the sales of these tests in the ones after them.
  await loadPrintRun();
});
beforeEach(() => {
  CartStore.getState().clear();
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

it("brings an order back as it was taken, though the menu has changed, and pays it once", async () => {
  const option = (id: string, name: string) => ({ id, name, price: 0 });
  const { order } = await createOrder({
    restaurantId,
    items: [
      {
        menuItemId: "bavette",
        quantity: 1,
        selectedOptions: [option("saignant", "Saignant"), option("g-gratin", "Gratin dauphinois")],
      },
      {
        menuItemId: "burger-comptoir",
        quantity: 1,
        selectedOptions: [
          option("bleu", "Bleu"),
          option("x-bacon", "Bacon"),
          { ...option("i-oignon", "Sans Oignons"), removed: true },
        ],
      },
    ],
    applyFormulas: true,
    customerId: "paul-marchand",
    customerGroupId: "equipe",
    tip: 3,
    kitchenNote: "Table pressée",
  });
  const extras = records().optionGroups.find(restaurantId, "supplements");
  records().optionGroups.patch(restaurantId, "supplements", {
    items: extras?.items.filter(({ id }) => id !== "x-bacon") ?? [],
  });
  records().products.patch(restaurantId, "burger-comptoir", { price: 20 });
  await catalogStore.getState().loadMenu({ silent: true });

  // What the sale before left behind must not end up in this order.
  const cart = CartStore.getState();
  cart.setTip(50);
  cart.setCreditNote({ code: "AV-1", available: 10 });
  cart.setGuestName("Zoé");

  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  await vi.waitFor(() =>
    expect(CartStore.getState().customerGroup).toMatchObject({ id: "equipe", scope: "SELECTION" }),
  );
  expect(CartStore.getState()).toMatchObject({
    tip: 3,
    creditNote: null,
    guestName: "",
    kitchenNote: "Table pressée",
    customer: { id: "paul-marchand" },
  });
  expect(cartTotals().total).toBe(order.totalAmount + 3);
  const burger = order.items[1]?.id ?? "";
  expect(CartStore.getState().editedOrder?.unresolvedLines).toEqual([burger]);
  expect(notifStore.getState().notifs).toHaveLength(1);

  const before = records().orders.list(restaurantId).length;
  await processOrder("CASH", { cashAmount: 100 });
  // The keypad that showed the change has gone when the drawer opens.
  expect(notifStore.getState().notifs.at(-1)?.message).toBe(
    `${formatMoney(100 - order.totalAmount - 3)} à rendre · Commande encaissee`,
  );
  expect(records().orders.list(restaurantId)).toHaveLength(before);
  const paid = findOrder(order.id);
  expect(paid).toMatchObject({ total: order.totalAmount, paymentStatus: "SUCCEEDED" });
  expect(paid?.items[1]?.selectedOptions?.map((entry) => ("name" in entry ? entry.name : ""))).toEqual([
    "Bleu",
    "Bacon",
    "Sans Oignons",
  ]);
  expect([editingOrderStore.getState().editingOrder, CartStore.getState().editedOrder]).toEqual([null, null]);
});

it("keeps the deals of the hour at which the order was taken", async () => {
  const yesterday = new Date(Date.now() - 86_400_000);
  const sold = { menuItemId: "expresso", quantity: 2 };
  const { order } = await createOrder({ restaurantId, items: [sold] });
  records().orders.patch(restaurantId, order.id, {
    createdAt: yesterday.toISOString(),
    receivedAt: yesterday.toISOString(),
  });
  const deal = formulasOf(order.createdAt)[0];
  if (!deal) throw new Error("the demo has deals");

  const { day } = zonedDayTime(yesterday, businessStore.getState().timeZone);
  const group = {
    role: "COMPONENT" as const,
    name: "Expresso",
    quantity: 1,
    categoryIds: [],
    productIds: ["expresso"],
  };

  records().formulas.put(restaurantId, {
    ...deal,
    id: "hier",
    kind: "BUY_X_GET_Y",
    buyQuantity: 1,
    getQuantity: 1,
    getPercent: 100,
    availableDays: [day],
    groups: [group],
  });
  await formulasStore.getState().load();

  const taken = await fetchOrder(order.id);
  editingOrderStore.getState().enterEditMode(taken);
  loadOrderIntoCart(taken);
  expect(cartTotals().total).toBe(round2(order.totalAmount / 2));
  await processOrder("CASH", { cashAmount: 100 });
  expect(findOrder(order.id)).toMatchObject({ total: round2(order.totalAmount / 2), paymentStatus: "SUCCEEDED" });
  records().formulas.remove(restaurantId, "hier");
  await formulasStore.getState().load();
});

it("keeps the formulas of what was sold before an offer began, and adds the next one at the price of the offer", async () => {
  const { order } = await createOrder({
    restaurantId,
    items: [{ menuItemId: "blonde", quantity: 4 }],
    applyFormulas: true,
  });

  records().offers.patch(restaurantId, "soir-de-match", {
    active: true,
    availableFrom: null,
    availableTo: null,
    availableDays: [],
  });
  await catalogStore.getState().loadMenu({ silent: true });
  const beer = catalogStore.getState().menuItemById.get("blonde");
  const taken = await fetchOrder(order.id);
  editingOrderStore.getState().enterEditMode(taken);
  loadOrderIntoCart(taken);
  expect(cartTotals().total).toBe(order.totalAmount);
  CartStore.getState().addItem({ menuItemId: "blonde", name: "Blonde", price: beer?.price ?? 0 });
  const total = round2(order.totalAmount + (beer?.price ?? 0));
  expect(cartTotals().total).toBe(total);
  await processOrder("CASH", { cashAmount: 100 });
  expect(findOrder(order.id)).toMatchObject({ total, paymentStatus: "SUCCEEDED" });
  records().offers.patch(restaurantId, "soir-de-match", { active: false });
  await catalogStore.getState().loadMenu({ silent: true });
});

it("prints for the kitchen only what it has not had when an order is changed and paid", async () => {
  const shell = openInShell();
  deviceSettingsStore.getState().setPrinters(null, KITCHEN);
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: true });

  try {
    const { order } = await createOrder({ restaurantId, items: [{ menuItemId: "the", quantity: 1 }] });
    records().orders.patch(restaurantId, order.id, { status: "PREPARING" });
    const taken = await fetchOrder(order.id);
    editingOrderStore.getState().enterEditMode(taken);
    loadOrderIntoCart(taken);
    CartStore.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
    await processOrder("CASH", { cashAmount: 100 });
    expect(findOrder(order.id)).toMatchObject({ paymentStatus: "SUCCEEDED" });
    await vi.waitFor(() => expect(shell.tickets(KITCHEN).join()).toContain("Expresso"));
    await wait(300);
    // Those of the tests before may only come now.
    const tickets = shell
      .tickets(KITCHEN)
      .filter((ticket) => new RegExp(`N° #?${getDisplayOrderNumber(order)}$`, "m").test(ticket));

    expect(tickets).toHaveLength(1);
    expect(tickets[0]).not.toMatch(/Th[ée]/);
  } finally {
    deviceSettingsStore.setState({ autoPrintKitchen: false });
    shell.close();
  }
});

it.each(["the order list", "the register"])(
  "gives an order from a kiosk, to be paid at the counter, one kitchen ticket when it is paid in %s",
  async (place) => {
    const shell = openInShell();
    deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
    deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: true });

    try {
      const placed = await getClient().post<{ order: { id: string } }>("/api/outside/orders", {
        source: "KIOSK",
        idempotencyKey: `kiosk-${place}`,
        items: [{ productId: "the", quantity: 1 }],
      });
      const order = await fetchOrder(placed.data.order.id);
      expect(order.status).toBe("AWAITING_PAYMENT");
      await printExternalOrderKitchenTicket(order);
      expect(shell.tickets(KITCHEN)).toEqual([]);
      if (place === "the register") {
        editingOrderStore.getState().enterEditMode(order);
        loadOrderIntoCart(order);
        await processOrder("CASH", { cashAmount: 100 });
      } else await ordersStore.getState().confirmOrder(order, "CASH");
      // The server tells every till of it, this one too.
      await printExternalOrderKitchenTicket(await fetchOrder(order.id));
      await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toEqual([expect.stringMatching(/Th[ée]/)]));
      await wait(300);
      expect(shell.tickets(KITCHEN)).toHaveLength(1);
    } finally {
      deviceSettingsStore.setState({ autoPrintKitchen: false });
      shell.close();
    }
  },
);

it("keeps the fee of a delivery", async () => {
  const { order } = await createOrder({
    restaurantId,
    items: [{ menuItemId: "the", quantity: 1 }],
    serviceMode: "DELIVERY",
    deliveryZoneId: "centre",
    deliveryAddress: "3 place Sathonay",
  });

  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  expect(currentAmounts().grandTotal).toBe(order.totalAmount);
  CartStore.getState().clear();
  editingOrderStore.getState().exitEditMode();
  // The next customer is served as before.
  expect(serviceModeStore.getState().mode).toBe("DINE_IN");
});

it("saves an order without its payment, and goes on with the sale of before and what is tapped meanwhile", async () => {
  const { order } = await createOrder({ restaurantId, items: [{ menuItemId: "the", quantity: 1 }] });
  const tap = () => CartStore.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
  tap();
  editingOrderStore.getState().enterEditMode(order);
  // Saved before its own lines are there, the order would become the sale before it.
  expect(CartStore.getState().items).toEqual([]);
  loadOrderIntoCart(order);
  tap();
  const saving = saveEditWithoutPayment();
  tap();
  await processOrder("CASH");
  expect(await saving).toBe(true);
  expect(findOrder(order.id)).toMatchObject({
    paymentStatus: "PENDING",
    items: [{ productId: "the" }, { productId: "expresso", quantity: 1 }],
  });
  expect(CartStore.getState()).toMatchObject({
    items: [
      { menuItemId: "expresso", quantity: 1 },
      { menuItemId: "expresso", quantity: 1 },
    ],
    editedOrder: null,
  });
  expect(editingOrderStore.getState().editingOrder).toBeNull();
});

it("goes on from what a colleague has changed of the order first", async () => {
  const { order } = await createOrder({
    restaurantId,
    items: [
      { menuItemId: "the", quantity: 2 },
      { menuItemId: "frites", quantity: 1 },
    ],
  });

  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  const { updateQuantity, addItem, setItemNote, setLineDiscount, items } = CartStore.getState();
  updateQuantity(items[0]?.cartId ?? "", 1);
  setItemNote(items[1]?.cartId ?? "", "sans sel, allergie");
  setLineDiscount(items[0]?.cartId ?? "", { type: "percent", value: 50 });
  addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
  await updateOrderItems(order.id, { add: [{ productId: "cola", quantity: 1 }] }, uuid());
  expect(await saveEditWithoutPayment()).toBe(false);
  expect(CartStore.getState().items.map(({ menuItemId, quantity }) => [menuItemId, quantity])).toEqual([
    ["the", 1],
    ["frites", 1],
    ["cola", 1],
    ["expresso", 1],
  ]);
  expect(await saveEditWithoutPayment()).toBe(true);
  const saved = findOrder(order.id)?.items;
  expect(saved?.map(({ productId }) => productId)).toEqual(["the", "frites", "cola", "expresso"]);
  expect(saved).toMatchObject([{ lineDiscount: { value: 50 } }, { note: "sans sel, allergie" }, {}, {}]);
});

it("asks for the price less what was paid in advance, and keeps a percentage one", async () => {
  backEnd.knowAdditions();
  const { order } = await createOrder({
    restaurantId,
    items: [
      { menuItemId: "the", quantity: 1 },
      { menuItemId: "frites", quantity: 1 },
    ],
    discount: { type: "percent", value: 50 },
    paymentDeferred: true,
  });

  await createDeposit(order.id, 3);
  const live = await fetchOrder(order.id);
  editingOrderStore.getState().enterEditMode(live);
  loadOrderIntoCart(live);
  expect(currentAmounts()).toMatchObject({ grandTotal: 4.4, restToPay: 1.4, toReturn: 0 });
  const fries = CartStore.getState().items[1]?.cartId ?? "";
  CartStore.getState().removeItem(fries);
  expect(currentAmounts()).toMatchObject({ grandTotal: 1.95, restToPay: 0, toReturn: 1.05 });
  await handlePaymentChoice("CASH");
  expect(findOrder(order.id)).toMatchObject({
    total: 1.95,
    paymentStatus: "SUCCEEDED",
    discountType: "percent",
    discountValue: 50,
  });
});
