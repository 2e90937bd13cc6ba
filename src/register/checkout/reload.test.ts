import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";

let backEnd: BackEnd;

/** The till as a page loads it: modules of its own, over what the device has kept. */
async function openPage() {
  vi.resetModules();
  const { authStore } = await import("@/core/session/authStore");
  const { sessions } = backEnd.context;
  const { id, email } = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore.setState({ token: sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, id)), user: { id, email, role: "ADMIN", restaurantId: COMPTOIR.id } as never, apiUrl: "" });
  const { CartStore } = await import("../cart/CartStore");
  const { processOrder } = await import("./processOrder");
  const { resumeSales } = await import("./resumeSales");
  const { unknownChargeStore } = await import("@/payments/collect/chargeCard");
  const { checkoutStore } = await import("./checkoutStore");
  const { openPayment } = await import("./paymentGuard");
  return {
    cart: CartStore,
    checkout: checkoutStore,
    processOrder,
    resumeSales,
    unknownCharge: unknownChargeStore,
    openPayment,
    editing: (await import("@/register/editing/editingOrderStore")).editingOrderStore,
    loadOrderIntoCart: (await import("../page/editedOrder")).loadOrderIntoCart,
    /** From now on the page reaches nobody, as when it is reloaded in the middle of anything. */
    close: () => {
      globalThis.dispatchEvent(new Event("pagehide"));
      authStore.setState({ apiUrl: "http://127.0.0.1:9" });
    },
  };
}

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterAll(() => backEnd.dispose());

it("a page reloaded while the customer types the code finds the sale, and nobody pays twice", async () => {
  const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
  const charges = () => backEnd.context.store.kind("tpe-payment").list(COMPTOIR.id);
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 2 });
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/tpe/payment");

  const before = await openPage();
  before.cart.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
  before.cart.getState().setDiscount({ type: "percent", value: 10 });
  void before.processOrder("CARD");
  await vi.waitFor(() => expect(charges()).toHaveLength(1));
  before.close();

  const page = await openPage();
  expect(page.cart.getState().items).toHaveLength(1);
  const resumed = page.resumeSales();
  expect(page.openPayment()).toBe("none");
  await page.processOrder("CASH");
  await vi.waitFor(() => expect(page.unknownCharge.getState().charge).toMatchObject({ amount: 1.98 }));
  await resumed;

  expect(page.cart.getState()).toMatchObject({ items: [], discount: null });
  expect([page.checkout.getState().isProcessing, page.unknownCharge.getState().charge]).toEqual([false, null]);
  expect(orders()).toMatchObject([{ paymentStatus: "SUCCEEDED", paymentMethod: "CARD", total: 1.98 }]);
  expect(charges()).toHaveLength(1);
}, 20_000);

it("a page reloaded while a sale is sent sends the same sale again", async () => {
  const count = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id).length;
  const known = count();
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/counter");
  const before = await openPage();
  before.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
  void before.processOrder("CASH");
  await vi.waitFor(() => expect(count()).toBe(known + 1));
  before.close();
  backEnd.faults.dropAnswer = () => false;

  const page = await openPage();
  await page.processOrder("CASH");
  expect(count()).toBe(known + 1);
  expect(page.cart.getState().items).toEqual([]);
}, 20_000);

it("a page reloaded while an order is rewritten goes on rewriting it, and sells it once", async () => {
  const orders = kinds(backEnd.context.store).orders;
  const before = await openPage();
  const { createOrder } = await import("@/core/orders/orderService");
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items: [{ menuItemId: "the", quantity: 1 }], serviceMode: "DELIVERY", deliveryZoneId: "centre", deliveryAddress: "3 place Sathonay", customerName: "Zoé" });
  const count = orders.list(COMPTOIR.id).length;
  before.editing.getState().enterEditMode(order);
  before.loadOrderIntoCart(order);
  before.cart.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
  before.close();

  const page = await openPage();
  expect(page.cart.getState()).toMatchObject({ items: [{ menuItemId: "the" }, { menuItemId: "expresso" }], guestName: "Zoé" });
  await page.processOrder("CASH", { cashAmount: 50 });
  expect(orders.list(COMPTOIR.id)).toHaveLength(count);
  expect(orders.get(COMPTOIR.id, order.id)).toMatchObject({ paymentStatus: "SUCCEEDED", customerName: "Zoé", deliveryAddress: "3 place Sathonay", items: [{ productId: "the" }, { productId: "expresso" }] });

  const next = await openPage();
  expect([next.editing.getState().editingOrder, next.cart.getState().items]).toEqual([null, []]);
}, 20_000);

it("a page reloaded as soon as a paid sale has left the cart leaves its kitchen ticket to the next one", async () => {
  const shell = openInShell();
  const { printer } = shell.shell;
  const sent = vi.fn(() => new Promise<never>(() => undefined));
  if (printer) shell.shell.printer = { ...printer, print: sent };
  try {
    const before = await openPage();
    const { deviceSettingsStore } = await import("@/settings/device/deviceSettingsStore");
    const { setPrinters, setAutoPrintMode, setAutoPrintKitchen } = deviceSettingsStore.getState();
    setPrinters(null, KITCHEN);
    setAutoPrintMode("none");
    setAutoPrintKitchen(true);
    const { leaveSharedStorage } = await import("@/core/lib/storage");
    before.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
    const isSold = new Promise<void>((resolve) => before.cart.subscribe(({ items }) => items.length === 0 && resolve()));
    void before.processOrder("CASH");
    await isSold;
    leaveSharedStorage();
    before.close();
    // What the closed page still tries reaches no printer.
    await vi.waitFor(() => expect(sent).toHaveBeenCalled(), 5000);
    if (printer) shell.shell.printer = printer;

    const page = await openPage();
    const { processKitchenRetryQueue } = await import("@/kitchen/queue/kitchenRetries");
    for (const seconds of [21, 90]) await processKitchenRetryQueue(Date.now() + seconds * 1000);
    expect(page.cart.getState().items).toEqual([]);
    expect(shell.tickets(KITCHEN).filter((ticket) => !ticket.includes("tiroir-caisse"))).toEqual([expect.stringContaining("Café crème")]);
  } finally {
    shell.close();
  }
}, 20_000);

it.each(["empties the cart", "sells it with one more"])("a cashier who %s, although its payment was booked before the reload, is told", async (what) => {
  const paid = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id).filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED").length;
  const known = paid();
  const before = await openPage();
  before.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/confirm");
  void before.processOrder("CASH");
  await vi.waitFor(() => expect(paid()).toBe(known + 1), 5000);
  (await import("@/core/lib/storage")).leaveSharedStorage();
  before.close();
  backEnd.faults.dropAnswer = () => false;

  const page = await openPage();
  const { notifStore } = await import("@/core/notify/notifStore");
  const told = () => notifStore.getState().notifs.filter(({ message }) => message.includes("deja encaissee avant le rechargement"));
  if (what === "empties the cart") page.cart.getState().clear();
  else {
    page.cart.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
    await page.processOrder("CASH");
  }
  await vi.waitFor(() => expect(told()).toHaveLength(1));
  page.cart.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
  await page.processOrder("CASH");
  page.cart.getState().clear();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(told()).toHaveLength(1);
}, 20_000);
