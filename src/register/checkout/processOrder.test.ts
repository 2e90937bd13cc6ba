import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { ConnectionStore, probeServerReachable } from "@/core/connection/connectionStore";
import { notifStore } from "@/core/notify/notifStore";
import { fetchOrder } from "@/core/orders/service/orderService";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney } from "@/i18n";
import { setAsideUnknownCharge, unknownChargeStore } from "@/payments/collect/card/chargeCard";
import { allMoneyInHand } from "@/payments/collect/inHand/moneyInHand";
import { openCharges } from "@/payments/collect/openCollections";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds, type OrderRecord } from "../../../server/model";
import { SIMULATOR_SETTING, type SimulatorSetting } from "../../../server/tpe/simulator";
import { CartStore, cartTotals } from "../cart/CartStore";
import { sellableProduct } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { deliveryDraftStore } from "../delivery/deliveryDraftStore";
import { loadOrderIntoCart } from "../page/editedOrder";
import { serviceModeStore } from "../serviceModeStore";
import { checkoutStore } from "./checkoutStore";
import { resumeSales } from "./earlier/resumeSales";
import { saveEditWithoutPayment } from "./edits/saveEdit";
import { confirmCash, handlePaymentChoice } from "./handlePaymentChoice";
import { payLater } from "./payLater";
import { openPayment } from "./paymentGuard";
import { processOrder } from "./processOrder";

let backEnd: BackEnd;
/** Before it reads such a call, a colleague cancels the order that it is about. */
let cancelsAt: RegExp | undefined;
/** The gateway before the server fails at the next such call. */
let failsAt: RegExp | undefined;
const records = () => kinds(backEnd.context.store);
const allOrders = () => records().orders.list(COMPTOIR.id);
const legsOf = (order: OrderRecord) =>
  records()
    .payments.list(COMPTOIR.id, { state: order.id })
    .map(({ method, amount }) => ({ method, amount }));
const charges = () =>
  backEnd.context.store
    .kind<{ id: string; isVoid?: true; isAccepted: boolean }>("tpe-payment")
    .list(COMPTOIR.id)
    .filter(({ isVoid, isAccepted }) => !isVoid && isAccepted);
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const simulate = (setting: SimulatorSetting) =>
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, setting);

/** Cuts the connection in place of the next answer to such a request. */
function loseAnswer(url: RegExp, times = 1) {
  let left = times;
  backEnd.faults.dropAnswer = (request) => request.method === "POST" && url.test(request.url) && left-- > 0;
}

const ring = (id = "expresso") => {
  const product = catalogStore.getState().menuItemById.get(id);
  if (!product) throw new Error(`No product ${id}`);
  CartStore.getState().addItem({ menuItemId: id, name: product.name, price: product.effectivePrice ?? product.price });
  return product.effectivePrice ?? product.price;
};

/** The one order of the test, paid whole and once. */
function expectPaidOnce(method: string): OrderRecord {
  const orders = allOrders();
  expect(orders).toHaveLength(1);
  const [order] = orders as [OrderRecord];
  expect(order).toMatchObject({ paymentStatus: "SUCCEEDED", isFinalized: true });
  expect(legsOf(order)).toEqual([{ method, amount: order.total + order.tip }]);
  return order;
}

const arrived = async () => {
  ConnectionStore.getState().markServerReachable();
  await vi.waitFor(() => expect(ConnectionStore.getState().offlineQueue).toEqual([]));
};

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async (request) => {
        const { orderId = "" } = (request.body ?? {}) as { orderId?: string };
        if (cancelsAt?.test(request.url)) records().orders.patch(COMPTOIR.id, orderId, { status: "CANCELLED" });
        if (!failsAt?.test(request.url)) return;

        failsAt = undefined;
        throw Object.assign(new Error("Service unavailable"), { statusCode: 503 });
      });
    },
  });
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  await catalogStore.getState().loadMenu();
});

beforeEach(() => {
  simulate({ seconds: 0 });
  vi.spyOn(console, "info").mockImplementation(() => undefined);
});

afterEach(() => {
  backEnd.faults.dropAnswer = () => false;
  CartStore.getState().clear();
  notifStore.setState({ notifs: [] });
  trainingModeStore.setState({ isTraining: false });
  for (const { id } of allOrders()) records().orders.remove(COMPTOIR.id, id);
  const payments = backEnd.context.store.kind("tpe-payment");
  for (const { id } of payments.list(COMPTOIR.id)) payments.remove(COMPTOIR.id, id);
  vi.restoreAllMocks();
});

afterAll(() => backEnd.dispose());

describe("an answer that is lost", () => {
  it.each([
    ["the order", /\/api\/orders$/],
    ["the opened payment", /payments\/counter$/],
    ["the confirmation", /counter\/confirm$/],
  ])("of %s leaves a cash sale paid once", async (_step, url) => {
    ring();
    loseAnswer(url);
    await processOrder("CASH", { cashAmount: 50 });
    await arrived();
    expectPaidOnce("CASH");
    expect(CartStore.getState().items).toEqual([]);
    expect(checkoutStore.getState().isProcessing).toBe(false);
  });

  it.each<[string, RegExp, true?]>([
    ["the order", /\/api\/orders$/],
    ["the opened payment", /payments\/counter$/],
    // Elsewhere a person looks at the terminal.
    ["the terminal", /tpe\/payment$/, true],
    ["the confirmation", /counter\/confirm$/],
  ])("of %s leaves a card sale charged and paid once", async (_step, url, needsAdditions) => {
    if (needsAdditions) backEnd.knowAdditions();
    ring();
    loseAnswer(url);
    await processOrder("CARD");
    expectPaidOnce("CARD");
    expect(charges()).toHaveLength(1);
    expect(openCharges()).toEqual([]);
    expect(toasts()).toContain("Commande encaissee");
  });

  it("of the confirmation and of the paid order keeps back a receipt that could be wrong, but not the kitchen's ticket", async () => {
    const shell = openInShell();
    onTestFinished(() => {
      shell.close();
      deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
    });
    deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
    deviceSettingsStore.setState({ autoPrintMode: "detailed", autoPrintKitchen: true });
    ring();
    let confirmations = 0;
    backEnd.faults.dropAnswer = ({ method, url }) =>
      method === "GET" ? /\/api\/admin\/orders\/[^/?]+$/.test(url) : url.endsWith("confirm") && ++confirmations === 1;
    await processOrder("COUNTER");
    expectPaidOnce("COUNTER");
    expect(toasts()).toContainEqual(expect.stringMatching(/ticket non imprime automatiquement/));
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toEqual([expect.stringContaining("1x  Expresso")]), 5000);
    expect(shell.tickets(COUNTER)).toEqual([]);
  });

  it.each([{ isChanged: false }, { isChanged: true }])(
    "of the order, for which a gateway has failed, is asked for once more ($isChanged)",
    async ({ isChanged }) => {
      ring();

      if (isChanged) {
        simulate({ seconds: 0, outcome: "refuse" });
        await processOrder("CARD");
        simulate({ seconds: 0 });
        const order = await fetchOrder(allOrders()[0]?.id ?? "");
        editingOrderStore.getState().enterEditMode(order);
        loadOrderIntoCart(order);
        ring("the");
      }

      failsAt = isChanged ? /full-edit$/ : /\/api\/orders$/;
      await processOrder("CARD");
      expect(expectPaidOnce("CARD").items).toHaveLength(isChanged ? 2 : 1);
      expect([failsAt, toasts().at(-1)]).toEqual([undefined, "Commande encaissee"]);
    },
  );

  it("of the order, lost twice, keeps a card sale in the cart, and paying again pays that order", async () => {
    ring();
    loseAnswer(/\/api\/orders$/, 2);
    await processOrder("CARD");
    expect(CartStore.getState().items).toHaveLength(1);
    expect(toasts()[0]).toMatch(/^Carte integree indisponible hors-ligne/);
    await processOrder("CARD");
    expectPaidOnce("CARD");
    expect(charges()).toHaveLength(1);
  });
});

describe("a card whose result is unknown", () => {
  beforeEach(() => backEnd.knowAdditions());

  it("holds the sale until the terminal says so, and is not charged again", async () => {
    ring();
    simulate({ seconds: 1 });
    loseAnswer(/tpe\/payment$/);
    // The till's connection breaks while the customer types the code.
    const payment = processOrder("CARD");
    await vi.waitFor(() => expect(charges()).toHaveLength(1));
    await vi.waitFor(() => expect(unknownChargeStore.getState().charge ?? openCharges()[0]).toBeTruthy());
    expect(openPayment()).toBe("none");
    await processOrder("CASH");
    await payment;
    expectPaidOnce("CARD");
    expect(charges()).toHaveLength(1);
    expect(unknownChargeStore.getState().charge).toBeNull();
  });

  it("may be set aside: the next customer pays, and the sale is booked once it is known", async () => {
    ring();
    simulate({ seconds: 3 });
    backEnd.faults.dropAnswer = ({ url }) => url.includes("tpe/payment");
    const payment = processOrder("CARD");
    await vi.waitFor(() => expect(unknownChargeStore.getState().charge?.isChecking).toBe(false));
    setAsideUnknownCharge();
    await payment;
    expect(toasts().at(-1)).toMatch(/resultat du paiement carte inconnu/);
    expect(CartStore.getState().items).toEqual([]);

    // The same coffee again: it is another customer's.
    ring();
    backEnd.faults.dropAnswer = () => false;
    await resumeSales();
    expect(CartStore.getState().items).toHaveLength(1);
    expectPaidOnce("CARD");
    expect(charges()).toHaveLength(1);
    // What was said about the card is settled: nobody may refund it now.
    expect(toasts().filter((text) => text.includes("inconnu"))).toEqual([]);
  });
});

describe("before anything is charged", () => {
  it("a price that changed long ago is told with nothing charged, and the cart then has the new one", async () => {
    backEnd.knowAdditions();
    const price = ring();
    CartStore.getState().addCustomItem("Bougie", 2);
    ring("creme");
    const product = records().products.get(COMPTOIR.id, "expresso");
    records().products.put(COMPTOIR.id, { ...product, price: price + 1 });
    await processOrder("CARD");
    expect(toasts()).toEqual([
      expect.stringMatching(/^Le total est maintenant de 9,00.€ au lieu de 8,00.€. Rien n'a été encaissé/),
    ]);
    expect([charges(), allOrders()]).toEqual([[], []]);
    expect(CartStore.getState().items.map((line) => line.price)).toEqual([price + 1, 2, 3.8]);

    await processOrder("CARD");
    expect(expectPaidOnce("CARD").total).toBe(9);
    records().products.put(COMPTOIR.id, product);
    await catalogStore.getState().loadMenu({ silent: true });
  });

  it("a price of which a plain server tells only with the order is not asked of who was told another", async () => {
    const price = ring();
    const product = records().products.get(COMPTOIR.id, "expresso");
    records().products.put(COMPTOIR.id, { ...product, price: price + 1 });
    await processOrder("CARD");
    expect(toasts()).toEqual([expect.stringMatching(/1,00.€ sont comptés en remise/), "Commande encaissee"]);
    expect(expectPaidOnce("CARD")).toMatchObject({ total: price, items: [{ discountAmount: 1 }] });
    await vi.waitFor(() => expect(ring()).toBe(price + 1));
    records().products.put(COMPTOIR.id, product);
    await catalogStore.getState().loadMenu({ silent: true });
  });

  it("another sum that no new price explains leaves the order to be paid from the list, and says what was told", async () => {
    const bacon = { id: "x-bacon", name: "Bacon", price: 1, groupId: "supplements", groupName: "Suppléments" };
    CartStore.getState().addItem({
      menuItemId: "burger-poulet",
      name: "Burger",
      price: 16.9,
      selectedOptions: [bacon],
    });
    await processOrder("CARD");
    expect(toasts()).toEqual([
      expect.stringMatching(
        /^Total recalcule par le serveur : 17.90 € au lieu de 16.90 € affiches. Rien n'a ete encaisse.* 16,90.€ .* remise de 1,00.€/,
      ),
    ]);
    expect([charges(), allOrders(), CartStore.getState().items]).toMatchObject([
      [],
      [{ status: "AWAITING_PAYMENT", total: 17.9 }],
      [],
    ]);
  });

  it("a credit note is worth what is left of it", async () => {
    const price = ring();
    const note = {
      id: "n",
      code: "AV-TEST",
      status: "ACTIVE" as const,
      expiresAt: null,
      usedAt: null,
      usedOnOrderNumber: null,
      orderId: "o",
      orderNumber: "1",
      reason: "x",
      customer: null,
      itemIds: null,
      createdAt: new Date().toISOString(),
    };

    records().creditNotes.put(COMPTOIR.id, { ...note, amount: 10, remainingAmount: 0.5 });
    CartStore.getState().setCreditNote({ code: note.code, available: 1 });
    await processOrder("CARD");
    expect(toasts()[0]).toMatch(/^Avoir AV-TEST plus disponible/);
    expect([allOrders(), CartStore.getState().items.length]).toEqual([[], 1]);

    CartStore.getState().setCreditNote({ code: note.code, available: 0.5 });
    await processOrder("CARD");
    const [order] = allOrders() as [OrderRecord];
    expect(legsOf(order)).toEqual(
      expect.arrayContaining([
        { method: "CREDIT_NOTE", amount: 0.5 },
        { method: "CARD", amount: Math.round((price - 0.5) * 100) / 100 },
      ]),
    );
    expect(records().creditNotes.get(COMPTOIR.id, "n").remainingAmount).toBe(0);
  });

  it("a credit note that another till takes at the same moment keeps nobody waiting, and is named", async () => {
    backEnd.knowAdditions();
    ring();
    CartStore.getState().setCreditNote({ code: "AV-GONE", available: 0.5 });
    const startedAt = Date.now();
    await processOrder("CASH");
    expect(Date.now() - startedAt).toBeLessThan(5000);
    expect(toasts()).toEqual([
      expect.stringMatching(/^Avoir introuvable\. Commande #\S+ conservee en attente paiement/),
    ]);
    expect(allOrders()).toMatchObject([{ paymentStatus: "PENDING" }]);
  });

  it("a refused card leaves the order to be paid otherwise", async () => {
    ring();
    simulate({ seconds: 0, outcome: "refuse" });
    await processOrder("CARD");
    expect(toasts()[0]).toMatch(/^TPE: Paiement refusé par la banque\. Commande #\S+ conservee en attente paiement\.$/);
    expect([allOrders()[0]?.status, openCharges(), CartStore.getState().items]).toEqual(["AWAITING_PAYMENT", [], []]);
  });

  it.each<[string, (rest: number) => [CheckoutMethod, PaymentDetails]]>([
    [
      "other guests have paid",
      (rest) => [
        "MIXED",
        {
          payments: [
            { method: "CASH", amount: 1 },
            { method: "CARD", amount: rest },
          ],
        },
      ],
    ],
    [
      "vouchers have paid",
      (rest) => ["MEAL_VOUCHER", { voucherAmount: 1, complementMethod: "CARD", cardAmount: rest }],
    ],
  ])("says what %s already when a card is refused", async (_who, pay) => {
    const price = ring();
    simulate({ seconds: 0, outcome: "refuse" });
    await processOrder(...pay(Math.round((price - 1) * 100) / 100));
    expect(toasts()[0]).toMatch(/conservee en attente paiement\. 1,00.€ déjà reçus pour cette commande/);
  });
});

it.each([
  ["opened", /payments\/counter$/],
  ["booked", /counter\/confirm$/],
])("an order that a colleague cancels while its cash is %s says what to give back", async (_step, url) => {
  ring();
  const price = ring("creme") + 2.2;
  cancelsAt = url;
  const takenAt = Date.now();
  await processOrder("CASH", { cashAmount: 10 });
  cancelsAt = undefined;
  // The customer is still there.
  expect(Date.now() - takenAt).toBeLessThan(5000);
  expect([allOrders()[0]?.status, CartStore.getState().items]).toEqual(["CANCELLED", []]);
  expect(toasts()).toEqual([
    expect.stringMatching(
      `^Commande #\\S+ annulée\\. ${formatMoney(price)} reçus ici ne sont pas comptés : rendez-les`,
    ),
  ]);
  const [told] = notifStore.getState().notifs;
  expect(allMoneyInHand()).toHaveLength(1);
  notifStore.getState().removeNotif(told?.id ?? "");
  expect(allMoneyInHand()).toEqual([]);
});

it("what is tapped while a sale is sent belongs to the next one", async () => {
  ring();
  const payment = processOrder("CASH");
  ring();
  ring();
  await payment;
  expect(CartStore.getState().items).toMatchObject([{ menuItemId: "expresso", quantity: 2 }]);
  expect(expectPaidOnce("CASH").items).toMatchObject([{ quantity: 1 }]);
});

describe.each(["accept", "refuse"] as const)("while a changed order is paid by card: %s", (outcome) => {
  const { setMode } = serviceModeStore.getState();
  const { setField } = deliveryDraftStore.getState();
  afterEach(() => setMode("DINE_IN"));

  /** At the price of its tile: 15.90 here, 13.90 to take away. */
  const ringShown = () => {
    const dish = catalogStore.getState().menuItemById.get("plat-du-jour");
    if (!dish) throw new Error("No dish of the day");
    const { id, name, price, effectivePrice = price } = sellableProduct(dish);
    CartStore.getState().addItem({ menuItemId: id, name, price: effectivePrice });
  };

  it.each<[string, () => void, object]>([
    ["has said nothing", () => {}, { mode: "DINE_IN", total: 0, address: "" }],
    ["is to be served at home", () => setMode("DELIVERY"), { mode: "DELIVERY", total: 0, address: "" }],
    ["is told a price", ringShown, { mode: "TAKEAWAY", total: 13.9, address: "" }],
    [
      "eats here",
      () => {
        setMode("DINE_IN");
        ringShown();
      },
      { mode: "DINE_IN", total: 15.9, address: "" },
    ],
    [
      "says where they live",
      () => {
        setMode("DELIVERY");
        setField("address", "5 rue Garibaldi");
      },
      { mode: "DELIVERY", total: 0, address: "5 rue Garibaldi" },
    ],
  ])("the next customer %s, and that stands", async (_what, serve, expected) => {
    setMode("TAKEAWAY");
    ring();
    simulate({ seconds: 0, outcome: "refuse" });
    await processOrder("CARD");
    setMode("DINE_IN");
    const order = await fetchOrder(allOrders()[0]?.id ?? "");
    editingOrderStore.getState().enterEditMode(order);
    loadOrderIntoCart(order);
    ring("the");
    simulate({ seconds: 1, outcome });
    const payment = processOrder("CARD");
    serve();
    await payment;
    expect({
      mode: serviceModeStore.getState().mode,
      total: cartTotals().total,
      address: deliveryDraftStore.getState().draft.address,
    }).toEqual(expected);
    expect(allOrders()).toMatchObject([{ serviceMode: "TAKEAWAY", items: [{}, {}] }]);
  });
});

it.each<[string, () => Promise<void>, true?]>([
  ["paid", () => processOrder("CASH")],
  ["put off", () => payLater()],
  ["paid without the server", () => processOrder("CASH"), true],
])("a sale that is %s while another order is taken up does not come back after it", async (_how, sell, isCutOff) => {
  ring();
  CartStore.getState().setCustomer({ id: "c", name: "Ana" });
  if (isCutOff) await backEnd.stop();
  const selling = sell();
  editingOrderStore.getState().enterEditMode({ id: "other", serviceMode: "DINE_IN", items: [] } as never);
  ring("the");
  await selling;
  expect(CartStore.getState().items).toMatchObject([{ menuItemId: "the" }]);
  CartStore.getState().clear();
  editingOrderStore.getState().exitEditMode();
  expect(CartStore.getState().items).toEqual([]);
  if (isCutOff) await backEnd.restart();
  await arrived();
  expect(allOrders()).toHaveLength(1);
});

it("says once in an outage what becomes of its sales, with the first that has no change to give", async () => {
  await backEnd.stop();
  const sales = [
    ["CASH", /€ à rendre · Vente enregistrée/],
    ["COUNTER", /^Vente OFF-\w+ enregistree hors-ligne/],
    ["COUNTER", /^Vente enregistrée/],
    ["CASH", /€ à rendre · Vente enregistrée/],
  ] as const;

  for (const [method, said] of sales) {
    ring();
    await processOrder(method, method === "CASH" ? { cashAmount: 100 } : undefined);
    expect(toasts()).toEqual([expect.stringMatching(said)]);
  }

  await backEnd.restart();
  await arrived();
});

it("does not say what the customer before gets back while the next one's payment is booked", async () => {
  ring();
  await processOrder("CASH", { cashAmount: 100 });
  expect(toasts()).toEqual([expect.stringMatching(/€ à rendre · Commande encaissee$/)]);
  ring();
  const booking = processOrder("CASH", { cashAmount: 50 });
  expect(toasts()).toEqual([]);
  await booking;
  expect(toasts()).toEqual([expect.stringMatching(/€ à rendre · Commande encaissee$/)]);
});

it("sells for cash without a server, and refuses a card with the cart kept", async () => {
  ring();
  await backEnd.stop();
  await processOrder("CARD");
  expect(CartStore.getState().items).toHaveLength(1);
  await handlePaymentChoice("CASH");
  await confirmCash(20);
  expect(CartStore.getState().items).toEqual([]);
  expect(toasts().at(-1)).toMatch(/€ à rendre · Vente enregistrée/);
  await backEnd.restart();
  await arrived();
  expectPaidOnce("CASH");
});

it("lets nobody wait for a server that has just been asked in vain", async () => {
  const deaf = createServer().listen(0, "127.0.0.1");
  await once(deaf, "listening");
  authStore.setState({ apiUrl: `http://127.0.0.1:${(deaf.address() as AddressInfo).port}` });
  expect(await probeServerReachable()).toBe(false);
  ring();
  const paidAt = Date.now();
  await handlePaymentChoice("CASH");
  await confirmCash(20);
  expect(Date.now() - paidAt).toBeLessThan(2000);
  expect(CartStore.getState().items).toEqual([]);
  authStore.setState({ apiUrl: "" });
  deaf.close();
  await arrived();
  expectPaidOnce("CASH");
});

it("changes nothing real in training", async () => {
  ring();
  await processOrder("CASH");
  const [order] = allOrders() as [OrderRecord];
  trainingModeStore.setState({ isTraining: true });
  ring();
  editingOrderStore.setState({ editingOrder: { id: order.id } as never });
  expect(await saveEditWithoutPayment()).toBe(true);
  ring();
  await processOrder("CARD");
  expect([allOrders(), charges(), CartStore.getState().items]).toEqual([[order], [], []]);
});

it("hands an order over to be paid later, for a customer who is known", async () => {
  ring();
  await payLater("repassera");
  expect([toasts(), allOrders()]).toEqual([["Payer plus tard nécessite un client"], []]);
  CartStore.getState().setCustomer({ id: "c", name: "Ana" });
  const isNextKeptWaiting: boolean[] = [];

  backEnd.faults.dropAnswer = ({ url }) => {
    if (url.includes("/kds/")) isNextKeptWaiting.push(checkoutStore.getState().isProcessing);
    return false;
  };

  await payLater("repassera");
  expect(isNextKeptWaiting).toEqual([false]);
  expect(allOrders()).toMatchObject([
    { status: "PREPARING", paymentDeferred: true, deferReason: "repassera", paymentStatus: "PENDING" },
  ]);
  expect(toasts().at(-1)).toMatch(/^Commande \S+ remise : .* a regler par Ana/);
});

it("hands an order over once, although the answer was lost and the reason or the payment is another one by then", async () => {
  const loseAnswer = async () => {
    ring();
    CartStore.getState().setCustomer({ id: "c", name: "Ana" });
    backEnd.faults.dropAnswer = ({ url }) => url === "/api/orders";
    await payLater("repassera");
    backEnd.faults.dropAnswer = () => false;
    expect(CartStore.getState().items).toHaveLength(1);
  };

  await loseAnswer();
  await payLater();
  expect(allOrders()).toMatchObject([{ status: "PREPARING", paymentDeferred: true }]);
  await loseAnswer();
  await processOrder("CASH");
  expect(
    allOrders()
      .map(({ paymentStatus }) => paymentStatus)
      .sort(),
  ).toEqual(["PENDING", "SUCCEEDED"]);
});

it("tells a cashier whose right was taken away meanwhile, instead of asking for another card", async () => {
  const { token, user } = authStore.getState();
  if (!token || !user) throw new Error("Nobody is signed in");

  const lea = COMPTOIR.members.find(({ id }) => id === "lea");
  const session = await loginWithPassword("", lea?.email ?? "", demoPassword());
  authStore.getState().setAuth(session.token, session.user, "");
  const { sessions } = backEnd.context;
  sessions.accounts.patch(COMPTOIR.id, "lea", { overrides: { granted: [], revoked: ["process_payment"] } });
  ring();
  await processOrder("CASH");
  expect(toasts()).toEqual(["Vous n'avez plus le droit d'encaisser. La commande reste en attente de paiement."]);
  expect(allOrders().map(({ paymentStatus }) => paymentStatus === "SUCCEEDED")).toEqual([false]);
  sessions.accounts.patch(COMPTOIR.id, "lea", { overrides: { granted: [], revoked: [] } });
  authStore.getState().setAuth(token, user, "");
});
