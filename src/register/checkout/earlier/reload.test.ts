import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { wait } from "@/core/lib/wait";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { COMPTOIR } from "../../../../server/demo/signIn";
import { kinds } from "../../../../server/model";
import { SIMULATOR_SETTING } from "../../../../server/tpe/simulator";

let backEnd: BackEnd;

const { setInterval: startInterval } = globalThis;
const pages: Array<{ close: () => void }> = [];

/** The till as a page loads it: modules of its own, over what the device has kept. */
async function openPage() {
  vi.resetModules();
  const ticks: Array<ReturnType<typeof setInterval>> = [];
  globalThis.setInterval = ((...args: Parameters<typeof setInterval>) => {
    const tick = startInterval(...args);
    ticks.push(tick);
    return tick;
  }) as typeof setInterval;
  const { authStore } = await import("@/core/session/authStore");
  const { getClient } = await import("@/core/http/client");
  const { sessions } = backEnd.context;
  const { id, email } = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore.setState({
    token: sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, id)),
    user: { id, email, role: "ADMIN", restaurantId: COMPTOIR.id } as never,
    apiUrl: "",
  });
  const { CartStore } = await import("../../cart/CartStore");
  const { processOrder } = await import("../processOrder");
  const { resumeSales } = await import("./resumeSales");
  const { unknownChargeStore } = await import("@/payments/collect/card/chargeCard");
  const { checkoutStore } = await import("../checkoutStore");
  const { openPayment } = await import("../paymentGuard");
  const { maySellCart, earlierPaymentStore } = await import("./earlierPayment");
  const { notifStore } = await import("@/core/notify/notifStore");
  const { leaveSharedStorage } = await import("@/core/lib/storage");
  const { goOnWithAll } = await import("@/core/connection/networkRecovery");
  const { ConnectionStore } = await import("@/core/connection/connectionStore");
  const disconnect = () => authStore.setState({ apiUrl: "http://127.0.0.1:9" });
  const page = {
    maySellCart,
    earlier: earlierPaymentStore,
    /** The messages on the screen. */
    told: () => notifStore.getState().notifs.map(({ message }) => message),
    disconnect,
    reconnect: () => {
      authStore.setState({ apiUrl: "" });
      ConnectionStore.getState().markServerReachable();
    },
    flush: goOnWithAll,
    cart: CartStore,
    checkout: checkoutStore,
    processOrder,
    resumeSales,
    unknownCharge: unknownChargeStore,
    openPayment,
    editing: (await import("@/register/editing/editingOrderStore")).editingOrderStore,
    loadOrderIntoCart: (await import("../../page/editedOrder")).loadOrderIntoCart,
    /** From now on the page reaches nobody, as when it is reloaded in the middle of anything. */
    close: () => {
      globalThis.dispatchEvent(new Event("pagehide"));
      leaveSharedStorage();
      // Refused, or unanswered for too long, what it was sending would become an offline sale, and be printed.
      getClient().send = () => new Promise(() => undefined);
      // A page that is gone prints nothing of what waits.
      ticks.forEach(clearInterval);
    },
  };

  pages.push(page);
  return page;
}

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterEach(() => pages.splice(0).forEach(({ close }) => close()));
afterAll(async () => {
  globalThis.setInterval = startInterval;
  await backEnd.dispose();
});

it("a page reloaded while the customer types the code finds the sale, and nobody pays twice", async () => {
  backEnd.knowAdditions();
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
});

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
});

it("a page reloaded while an order is rewritten goes on rewriting it, and sells it once", async () => {
  const orders = kinds(backEnd.context.store).orders;
  const before = await openPage();
  const { createOrder } = await import("@/core/orders/service/orderService");
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "the", quantity: 1 }],
    serviceMode: "DELIVERY",
    deliveryZoneId: "centre",
    deliveryAddress: "3 place Sathonay",
    customerName: "Zoé",
  });
  const count = orders.list(COMPTOIR.id).length;
  before.editing.getState().enterEditMode(order);
  before.loadOrderIntoCart(order);
  before.cart.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
  before.close();

  const page = await openPage();
  expect(page.cart.getState()).toMatchObject({
    items: [{ menuItemId: "the" }, { menuItemId: "expresso" }],
    guestName: "Zoé",
  });
  await page.processOrder("CASH", { cashAmount: 50 });
  expect(orders.list(COMPTOIR.id)).toHaveLength(count);
  expect(orders.get(COMPTOIR.id, order.id)).toMatchObject({
    paymentStatus: "SUCCEEDED",
    customerName: "Zoé",
    deliveryAddress: "3 place Sathonay",
    items: [{ productId: "the" }, { productId: "expresso" }],
  });

  const next = await openPage();
  expect([next.editing.getState().editingOrder, next.cart.getState().items]).toEqual([null, []]);
});

async function printForKitchenOnly() {
  const { deviceSettingsStore } = await import("@/settings/device/deviceSettingsStore");
  const { setPrinters, setAutoPrintMode, setAutoPrintKitchen } = deviceSettingsStore.getState();
  setPrinters(null, KITCHEN);
  setAutoPrintMode("none");
  setAutoPrintKitchen(true);
}

it.each(["a paid sale", "a sale without the server", "an order to be paid later"])(
  "a page reloaded as soon as %s has left the cart leaves its kitchen ticket to the next one",
  async (what) => {
    const shell = openInShell();
    const { printer } = shell.shell;
    const sent = vi.fn(() => new Promise<never>(() => undefined));
    if (printer) shell.shell.printer = { ...printer, print: sent };

    try {
      const before = await openPage();
      await printForKitchenOnly();
      const { leaveSharedStorage } = await import("@/core/lib/storage");
      before.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
      const isSold = new Promise<void>((resolve) =>
        before.cart.subscribe(({ items }) => items.length === 0 && resolve()),
      );

      if (what === "a sale without the server") before.disconnect();
      if (what === "an order to be paid later") {
        before.cart.getState().setCustomer({ id: "camille-roux", name: "Camille Roux" });
        void (await import("../payLater")).payLater();
      } else void before.processOrder("CASH");
      await isSold;
      leaveSharedStorage();
      before.close();
      // What the closed page still tries reaches no printer.
      await vi.waitFor(() => expect(sent).toHaveBeenCalled());
      if (printer) shell.shell.printer = printer;

      const page = await openPage();
      const { processKitchenRetryQueue } = await import("@/kitchen/queue/kitchenRetries");
      for (const seconds of [21, 90]) await processKitchenRetryQueue(Date.now() + seconds * 1000);
      expect(page.cart.getState().items).toEqual([]);
      expect(shell.tickets(KITCHEN).filter((ticket) => !ticket.includes("tiroir-caisse"))).toEqual([
        expect.stringContaining("Café crème"),
      ]);
    } finally {
      shell.close();
    }
  },
);

it("a page closed after the kitchen had what a card has paid leaves the books to the next one, and no second ticket", async () => {
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  const shell = openInShell();
  const tickets = () => shell.tickets(KITCHEN).filter((ticket) => ticket.includes("Café crème"));

  try {
    const before = await openPage();
    await printForKitchenOnly();
    before.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });

    backEnd.faults.dropAnswer = ({ url }) => {
      if (url.endsWith("/tpe/payment")) before.disconnect();
      return false;
    };

    await before.processOrder("CARD");
    await vi.waitFor(() => expect(tickets()).toHaveLength(1));
    before.close();
    backEnd.faults.dropAnswer = () => false;

    const page = await openPage();
    await page.resumeSales();
    expect([localStorage.getItem("caisse_open_collections") ?? "[]", page.told()]).toEqual([
      "[]",
      ["Commande encaissee"],
    ]);
    await wait(500);
    expect(tickets()).toHaveLength(1);
  } finally {
    shell.close();
  }
}, 30_000);

describe("cash that the server booked while the page was loaded anew", () => {
  let shell: ReturnType<typeof openInShell>;
  const paid = () =>
    kinds(backEnd.context.store)
      .orders.list(COMPTOIR.id)
      .filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED")
      .map(({ total }) => total);
  const kitchen = () => shell.tickets(KITCHEN).filter((ticket) => !ticket.includes("tiroir-caisse"));
  let known = 0;
  const sold = () =>
    paid()
      .slice(known)
      .sort((a, b) => a - b);

  /** Sells a coffee of 3.80 for a note of 5, and closes the page before it has the answer. */
  async function payAndClose(prepare: (page: Awaited<ReturnType<typeof openPage>>) => unknown = () => undefined) {
    known = paid().length;
    const before = await openPage();
    await printForKitchenOnly();
    await prepare(before);
    before.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
    backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/confirm");
    void before.processOrder("CASH", { cashAmount: 5 });
    await vi.waitFor(() => expect(paid().length).toBe(known + 1));
    before.close();
    backEnd.faults.dropAnswer = () => false;
  }

  const expresso = { menuItemId: "expresso", name: "Expresso", price: 2.2 };

  beforeEach(() => {
    shell = openInShell();
  });
  afterEach(() => shell.close());

  it("ends the sale as it would have ended, once, and the next dish is paid by itself", async () => {
    backEnd.knowAdditions();
    await payAndClose();
    const page = await openPage();
    page.cart.getState().addItem(expresso);
    await Promise.all([page.resumeSales(), page.maySellCart()]);
    expect(page.cart.getState().items).toMatchObject([{ menuItemId: "expresso", quantity: 1 }]);
    expect(page.told()).toEqual([expect.stringMatching(/^Commande #\d+ bien encaissée : 3,80.€ · à rendre : 1,20.€/)]);
    await vi.waitFor(() => expect(kitchen()).toEqual([expect.stringContaining("Café crème")]));
    await page.processOrder("CASH");
    expect(sold()).toEqual([2.2, 3.8]);
    await page.resumeSales();
    await vi.waitFor(() => expect(kitchen()).toHaveLength(2));
  });

  it("leaves the cart at a plain server too, which cannot say that this till took it: somebody looks after the tickets", async () => {
    await payAndClose();
    const page = await openPage();
    page.cart.getState().addItem(expresso);
    await page.resumeSales();
    expect(page.told()).toEqual([expect.stringContaining("Verifiez que ses tickets sont sortis")]);
    await page.processOrder("CASH");
    expect([page.cart.getState().items, sold()]).toEqual([[], [2.2, 3.8]]);
    await vi.waitFor(() => expect(kitchen()).toEqual([expect.stringContaining("Expresso")]));
  });

  it("is found out at the payment of the changed cart at the latest, and nothing is taken twice", async () => {
    backEnd.knowAdditions();
    await payAndClose();
    const page = await openPage();
    page.cart.getState().addItem(expresso);
    await page.processOrder("CASH");
    expect([sold(), page.cart.getState().items.map(({ menuItemId }) => menuItemId)]).toEqual([[3.8], ["expresso"]]);
    await vi.waitFor(() => expect(kitchen()).toHaveLength(1));
  });

  it("leaves the cart wherever that is: set aside for another order, or on its way into a window", async () => {
    backEnd.knowAdditions();
    await payAndClose();
    const page = await openPage();
    const { createOrder } = await import("@/core/orders/service/orderService");
    const { order } = await createOrder({
      restaurantId: COMPTOIR.id,
      items: [{ menuItemId: "the", quantity: 1 }],
      serviceMode: "DINE_IN",
    });

    page.editing.getState().enterEditMode(order);
    page.loadOrderIntoCart(order);
    await page.resumeSales();
    expect(page.cart.getState().items).toMatchObject([{ menuItemId: "the" }]);
    page.cart.getState().clear();
    page.editing.getState().exitEditMode();
    expect(page.cart.getState().items).toEqual([]);
    await vi.waitFor(() => expect(kitchen()).toHaveLength(1));
    page.close();

    await payAndClose();
    const draft = sessionStorage.getItem("caisse_cart_draft") ?? "";
    sessionStorage.clear();
    localStorage.removeItem("caisse_cart_draft");
    localStorage.removeItem("caisse_cart");
    const other = await openPage();
    other.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
    await other.resumeSales();
    expect(other.cart.getState().items).toMatchObject([{ menuItemId: "creme" }]);
    sessionStorage.setItem("caisse_cart_draft", draft);
    expect((await openPage()).cart.getState().items).toEqual([]);
    await vi.waitFor(() => expect(kitchen()).toHaveLength(2));
  });

  it.each([
    { answer: "paid", added: true, expected: [2.2, 3.8], tickets: 2 },
    { answer: "unpaid", added: false, expected: [3.8], tickets: 1 },
    // The person was wrong: both are booked, and somebody has to give the first back.
    { answer: "unpaid", added: true, expected: [3.8, 6], tickets: 1 },
  ] as const)(
    "while the server is away, whoever sells is asked first: $answer, added: $added",
    async ({ answer, added, expected, tickets }) => {
      await payAndClose();
      const page = await openPage();
      page.disconnect();
      await page.resumeSales();
      expect(page.told()).toEqual([expect.stringContaining("peut-être été encaissée")]);
      if (added) page.cart.getState().addItem(expresso);
      const maySell = page.maySellCart();
      await vi.waitFor(() => expect(page.earlier.getState().question).toMatchObject({ amount: 3.8 }));
      page.earlier.getState().question?.answer(answer);
      expect(await maySell).toBe(page.cart.getState().items.length > 0);
      await page.processOrder("CASH");
      expect([page.cart.getState().items, sold()]).toEqual([[], [3.8]]);
      page.reconnect();
      await page.flush();
      await vi.waitFor(() => expect(sold()).toEqual(expected));
      await page.resumeSales();
      expect(page.told().filter((message) => message.includes("une seconde fois"))).toHaveLength(
        sold().includes(6) ? 1 : 0,
      );
      await vi.waitFor(() => expect(kitchen()).toHaveLength(tickets));
    },
    30_000,
  );

  it("is left alone while the till is used for training", async () => {
    backEnd.knowAdditions();
    await payAndClose();
    const page = await openPage();
    const { trainingModeStore } = await import("@/core/training/trainingMode");
    trainingModeStore.setState({ isTraining: true });
    await page.resumeSales();
    expect([await page.maySellCart(), page.cart.getState().items.length]).toEqual([true, 1]);
    trainingModeStore.setState({ isTraining: false });
    await page.resumeSales();
    expect(page.cart.getState().items).toEqual([]);
    await vi.waitFor(() => expect(kitchen()).toHaveLength(1));
  });

  it("is known from its order alone, as when somebody has collected it from a list", async () => {
    await payAndClose();
    localStorage.removeItem("caisse_open_collections");
    const page = await openPage();
    await page.resumeSales();
    expect([page.cart.getState().items, page.told()]).toEqual([
      [],
      [expect.stringContaining("Verifiez que ses tickets sont sortis")],
    ]);
  });
});

it("an order whose payment never reached the server stays in the cart, and is paid once", async () => {
  const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
  const count = orders().length;
  const before = await openPage();
  before.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });

  // The page is closed with its request on the way.
  backEnd.faults.dropAnswer = ({ url }) => {
    if (url.endsWith("/payments/counter")) before.disconnect();
    return false;
  };

  void before.processOrder("CASH");
  await vi.waitFor(() => expect(localStorage.getItem("caisse_open_collections")).not.toBeNull());
  before.close();
  backEnd.faults.dropAnswer = () => false;

  const page = await openPage();
  await page.resumeSales();
  expect([page.cart.getState().items.length, page.told(), await page.maySellCart()]).toEqual([1, [], true]);
  await page.processOrder("CASH");
  expect([orders().length - count, page.cart.getState().items]).toEqual([1, []]);
});

describe("a sale with points whose order got no answer as the network went", () => {
  const phone = "0612345678";
  const points = () => kinds(backEnd.context.store).loyaltyAccounts.get(COMPTOIR.id, "points").points;
  const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
  let before: ReadonlySet<string>;
  const made = () => orders().filter(({ id }) => !before.has(id));
  const states = () => made().map(({ status, paymentStatus }) => (status === "CANCELLED" ? status : paymentStatus));

  /** The server has the order, with the customer's points, and the cart still has the dish. */
  async function loseOrder(
    page: Awaited<ReturnType<typeof openPage>>,
    { isPaidLater, isNextServed }: { isPaidLater?: boolean | undefined; isNextServed?: boolean } = {},
  ) {
    const at = new Date().toISOString();
    kinds(backEnd.context.store).loyaltyAccounts.put(COMPTOIR.id, {
      id: "points",
      phone,
      customerName: "Léa",
      points: 300,
      totalEarned: 300,
      totalRedeemed: 0,
      createdAt: at,
      updatedAt: at,
    });
    before = new Set(orders().map(({ id }) => id));
    page.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
    page.cart.getState().setLoyalty({ phone, accountId: "points", points: 40, eurosPer100: 5, redemptionEuros: 2 });

    backEnd.faults.dropAnswer = ({ method, url }) => {
      if (method !== "POST" || !url.endsWith("/api/orders")) return false;
      page.disconnect();
      if (isNextServed) page.cart.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
      return true;
    };

    if (isPaidLater) {
      page.cart.getState().setCustomer({ id: "camille-roux", name: "Camille Roux" });
      await (await import("../payLater")).payLater();
    } else {
      await page.processOrder("CASH");
      expect(page.told()).toContainEqual(expect.stringMatching(/^Points fidelite.* retirez-les/));
    }

    backEnd.faults.dropAnswer = () => false;
    expect([page.cart.getState().items.length, made().length, points()]).toEqual([1, 1, 260]);
  }

  it.each<{ next: string; isReloaded?: true; isPaidLater?: true; additions?: true }>([
    { next: "paid in cash without it" },
    { next: "paid in cash without it", isReloaded: true },
    { next: "paid in cash without it", additions: true },
    { next: "paid in cash once it is back" },
    { next: "paid in cash once it is back", isReloaded: true },
    { next: "cleared" },
    { next: "cleared", isReloaded: true },
    { next: "cleared", isPaidLater: true },
    { next: "cleared", additions: true },
  ])(
    "is given up, and its points come back, when the cart is changed or cleared: %o",
    async ({ next, isReloaded, isPaidLater, additions }) => {
      if (additions) backEnd.knowAdditions();
      let page = await openPage();
      await loseOrder(page, { isPaidLater });

      if (isReloaded) {
        page.close();
        page = await openPage();
        page.disconnect();
      }

      if (next === "cleared") page.cart.getState().clear();
      else page.cart.getState().setLoyalty(null);
      if (next.endsWith("is back")) page.reconnect();
      if (next !== "cleared") await page.processOrder("CASH");
      expect(page.cart.getState().items).toEqual([]);
      page.reconnect();
      await page.flush();
      await vi.waitFor(() =>
        expect(states().sort()).toEqual(next === "cleared" ? ["CANCELLED"] : ["CANCELLED", "SUCCEEDED"]),
      );
      expect(points()).toBe(300);
    },
  );

  it("is left alone while its cart may still be paid: set aside for another order, in training, or pressed again", async () => {
    const page = await openPage();
    await loseOrder(page);
    page.reconnect();
    const { createOrder } = await import("@/core/orders/service/orderService");
    const items = [{ menuItemId: "the", quantity: 1 }];
    const { order } = await createOrder({ restaurantId: COMPTOIR.id, items, serviceMode: "DINE_IN" });
    page.editing.getState().enterEditMode(order);
    page.loadOrderIntoCart(order);
    await page.flush();
    page.cart.getState().clear();
    page.editing.getState().exitEditMode();

    const { trainingModeStore } = await import("@/core/training/trainingMode");
    trainingModeStore.setState({ isTraining: true });
    page.cart.getState().clear();
    trainingModeStore.setState({ isTraining: false });
    await page.flush();

    await page.processOrder("CASH");
    // The other order is still unpaid. What was paid in money has earned a point.
    expect([states().sort(), points()]).toEqual([["PENDING", "SUCCEEDED"], 261]);
  });

  it("is the same order once its cart, which waited while the next customer was served, is taken up again", async () => {
    const page = await openPage();
    await loseOrder(page, { isNextServed: true });
    page.reconnect();
    await page.flush();
    await page.processOrder("CASH");
    const { parkedSalesStore, resumeParkedSale } = await import("@/register/editing/parkedSales");
    const [waiting] = parkedSalesStore.getState().sales;
    if (waiting) resumeParkedSale(waiting);
    expect(page.cart.getState().items).toMatchObject([{ menuItemId: "creme" }]);
    await page.processOrder("CASH");
    expect([page.cart.getState().items, states()]).toEqual([[], ["SUCCEEDED", "SUCCEEDED"]]);
  });

  it("is the same order in a window that has taken the cart over", async () => {
    const page = await openPage();
    await loseOrder(page);
    // What the other one says as it opens.
    const newValue = `9 ${localStorage.getItem("caisse_cart_draft")}`;
    globalThis.dispatchEvent(new StorageEvent("storage", { key: "caisse_cart_taken_at", newValue }));
    expect(page.cart.getState().items).toEqual([]);
    const other = await openPage();
    await other.flush();
    await other.processOrder("CASH");
    expect([other.cart.getState().items, states()]).toEqual([[], ["SUCCEEDED"]]);
  });

  it("stays paid where somebody has collected it from the list before the cart was cleared", async () => {
    const page = await openPage();
    await loseOrder(page);
    page.reconnect();
    const { confirmCounterPayment, startCounterPayment } = await import("@/core/payments/counterPayments");
    const [{ id = "" } = {}] = made();
    await startCounterPayment(id);
    await confirmCounterPayment(id, "CASH");
    page.cart.getState().clear();
    await page.flush();
    expect([states(), points(), localStorage.getItem("caisse_sale_keys")]).toEqual([["SUCCEEDED"], 261, null]);
  });

  it("waits until its restaurant is signed in again", async () => {
    const page = await openPage();
    await loseOrder(page);
    const { switchRestaurantSession } = await import("@/core/session/restaurantSession");
    switchRestaurantSession(COMPTOIR.id, "another");
    page.reconnect();
    await page.flush();
    expect(states()).toEqual(["PENDING"]);
    switchRestaurantSession("another", COMPTOIR.id);
    await page.flush();
    expect([states(), points()]).toEqual([["CANCELLED"], 300]);
  });
});

it("a sale that never arrived leaves no order behind where its cashier may not cancel", async () => {
  const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
  const known = orders().length;
  const page = await openPage();
  page.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
  const { serviceModeStore } = await import("@/register/serviceModeStore");
  const { deliveryDraftStore } = await import("@/register/delivery/deliveryDraftStore");
  serviceModeStore.getState().setMode("DELIVERY");
  deliveryDraftStore.getState().setField("address", "3 place Sathonay");
  page.disconnect();
  await page.processOrder("CASH");
  page.cart.getState().clear();

  const { authStore } = await import("@/core/session/authStore");
  const { permissionsStore } = await import("@/core/permissions/permissionsStore");
  const { user } = authStore.getState();
  authStore.setState({ user: { ...user, role: "CASHIER" } as never });
  permissionsStore.getState().setMine(["process_payment"]);
  page.reconnect();
  await page.flush();
  expect(orders()).toHaveLength(known);

  authStore.setState({ user });
  await page.flush();
  expect(orders().slice(known)).toMatchObject([{ status: "CANCELLED" }]);
});

it("sends nothing more of a sale that the server has refused, however its cart goes on", async () => {
  const page = await openPage();
  const count = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id).length;
  const known = count();
  page.cart.getState().addItem({ menuItemId: "creme", name: "Café crème", price: 3.8 });
  page.cart
    .getState()
    .setLoyalty({ phone: "0600000000", accountId: "nobody", points: 40, eurosPer100: 5, redemptionEuros: 2 });
  await page.processOrder("CASH");
  // The cart has lost its points by itself.
  expect([page.cart.getState().loyalty, count()]).toEqual([null, known]);

  const sent = vi.fn(() => false);
  backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url.endsWith("/api/orders") && sent();
  await page.processOrder("CASH");
  backEnd.faults.dropAnswer = () => false;
  await page.flush();
  expect([count() - known, sent.mock.calls.length]).toEqual([1, 1]);
});
