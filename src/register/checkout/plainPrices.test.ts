import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { notifStore } from "@/core/notify/notifStore";
import { cancelOrderItem, createOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { createCreditNote } from "@/payments/credits/creditNotes";
import { createDeposit } from "@/payments/credits/deposits";
import { withDue } from "@/payments/credits/withDue";
import { sumOf } from "@/payments/split/splitPayment";
import { formulasStore } from "@/pricing/formulasStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";
import { CartStore, cartTotals } from "../cart/CartStore";
import { sellableProduct } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { followPrices } from "../catalog/followPrices";
import { editingOrderStore } from "../editing/editingOrderStore";
import { loadOrderIntoCart } from "../page/editedOrder";
import { closeCheckoutDialogs } from "./checkoutStore";
import { confirmCash, confirmSplit, handlePaymentChoice } from "./handlePaymentChoice";
import { payLater } from "./payLater";
import { openPayment } from "./paymentGuard";

/** A plain server sells at its prices of the moment at which it hears of an order, and the customer was told others. */

const MINUTE = 60_000;
/** A Monday, 18:50 in Paris. Happy hour ends at 19:00, and there is none at weekends. */
const START = Date.parse("2026-01-05T17:50:00Z");

let backEnd: BackEnd;
let day = 0;
/** The member may give none. */
let refusesDiscounts = false;
/** The discount with this number never gets to the server. */
let lostDiscount = 0;
const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

const ring = (id: string) => {
  const { name, price, effectivePrice } = sellableProduct(
    catalogStore.getState().menuItemById.get(id) ?? expect.fail(),
  );

  CartStore.getState().addItem({ menuItemId: id, name, price: effectivePrice ?? price });
};

/** What the register does whenever a minute begins. */
const minutesPass = async (minutes: number) => {
  vi.setSystemTime(Date.now() + minutes * MINUTE);
  followPrices();
  await catalogStore.getState().loadMenu({ silent: true });
};

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ url, raw }, reply) => {
        if (!url.endsWith("/discount")) return;
        lostDiscount -= 1;
        if (lostDiscount === 0) raw.socket.destroy();
        if (lostDiscount === 0 || refusesDiscounts) return reply.status(403).send({ message: "Non" });
      });
    },
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
});
beforeEach(async () => {
  // The back end's clock never goes back: each case has a weekday of its own.
  vi.setSystemTime(START + (day + 2 * Math.floor(day / 5)) * 24 * 60 * MINUTE);
  day += 1;
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  notifStore.setState({ notifs: [] });
  for (const { id } of orders()) kinds(backEnd.context.store).orders.remove(COMPTOIR.id, id);
  const { formulas } = kinds(backEnd.context.store);
  const deal = formulas.get(COMPTOIR.id, "crepes-cafe");
  formulas.put(COMPTOIR.id, { ...deal, availableFrom: "12:00", availableTo: "19:00", percent: 50 });
  await Promise.all([catalogStore.getState().loadMenu({ silent: true }), formulasStore.getState().load()]);
});
afterEach(() => {
  refusesDiscounts = false;
  lostDiscount = 0;
  closeCheckoutDialogs();
  editingOrderStore.getState().exitEditMode();
  CartStore.getState().clear();
});
afterAll(async () => {
  vi.useRealTimers();
  await backEnd.dispose();
});

const legs = () =>
  orders().flatMap(({ id }) =>
    kinds(backEnd.context.store)
      .payments.list(COMPTOIR.id, { state: id })
      .map(({ method, amount }) => `${method} ${amount}`),
  );
const cart = () => CartStore.getState();

const apart: PaymentLine[] = [
  { method: "CASH", amount: 3 },
  { method: "COUNTER", amount: 3 },
  { method: "CASH", amount: 3 },
];

const ringBeers = () => ["blonde", "blonde", "blonde"].forEach(ring);
const news = () => toasts().filter((message) => message.startsWith("Les prix"));

/** Three beers at 3.00, which cost 4.00 from 19:00 on. */
it.each<[string, { before?: () => unknown; pay: () => unknown; paid: string[]; total?: number }]>([
  ["in cash", { pay: () => confirmCash(20), paid: ["CASH 9"] }],
  ["by card", { pay: () => handlePaymentChoice("CARD"), paid: ["CARD 9"] }],
  ["on another terminal", { pay: () => handlePaymentChoice("COUNTER"), paid: ["COUNTER 9"] }],
  ["with meal vouchers", { pay: () => handlePaymentChoice("MEAL_VOUCHER"), paid: ["MEAL_VOUCHER 9"] }],
  ["by three friends apart", { pay: () => confirmSplit(apart), paid: ["CASH 3", "COUNTER 3", "CASH 3"] }],
  ["with a tip", { before: () => cart().setTip(2), pay: () => handlePaymentChoice("COUNTER"), paid: ["COUNTER 11"] }],
  [
    "with ten percent off",
    {
      before: () => cart().setDiscount({ type: "percent", value: 10 }),
      pay: () => confirmCash(8.1),
      paid: ["CASH 8.1"],
      total: 8.1,
    },
  ],
  [
    "with one offered",
    {
      before: () => cart().setLineDiscount(cart().items[0]?.cartId ?? "", { type: "free", value: 0 }, 1),
      pay: () => confirmCash(6),
      paid: ["CASH 6"],
      total: 6,
    },
  ],
  [
    "later",
    { before: () => cart().setCustomer({ id: "nadia-benali", name: "Nadia" }), pay: () => payLater(), paid: [] },
  ],
])(
  "what was told when the payment was opened is paid and booked, though happy hour has ended: %s",
  async (_how, { before, pay, paid, total = 9 }) => {
    ringBeers();
    before?.();
    openPayment();
    const told = cartTotals().total;
    await minutesPass(11);
    // Pressed once more.
    openPayment();
    expect(cartTotals().total).toBe(told);
    await pay();
    expect([orders(), legs().sort()]).toMatchObject([[{ total }], paid.sort()]);
    expect(news()).toEqual([expect.stringMatching(/^Les prix viennent de changer : \d,\d\d.€ sont comptés/)]);
    expect(cart().items).toEqual([]);
  },
);

const addMenu = (scheduleFrom: string, scheduleTo: string, priceOverride: number) => {
  const { menus } = kinds(backEnd.context.store);
  const [menu = expect.fail()] = menus.list(COMPTOIR.id);
  const overrides = [{ id: "one", productId: "expresso", priceOverride, isVisible: true }];
  const schedule = { active: true, scheduleEnabled: true, scheduleFrom, scheduleTo, scheduleDays: [] };
  menus.put(COMPTOIR.id, { ...menu, ...schedule, id: "timed", overrides });
  return catalogStore.getState().loadMenu({ silent: true });
};

const setPrice = (price: number) => kinds(backEnd.context.store).products.patch(COMPTOIR.id, "expresso", { price });

it.each<[string, { before?: () => unknown; meanwhile?: () => unknown; ids?: string[]; total: number; rows: number[] }]>(
  [
    ["a deal ends", { ids: ["crepes", "expresso"], total: 8.6, rows: [7.5, 2.2] }],
    ["a menu ends", { before: () => addMenu("12:00", "19:00", 1.5), total: 1.5, rows: [2.2] }],
    ["a menu begins", { before: () => addMenu("19:00", "23:00", 1.5), total: 2.2, rows: [1.5, 0.7] }],
    ["a colleague raises the price", { meanwhile: () => setPrice(3), total: 2.2, rows: [3] }],
    ["a colleague lowers the price", { meanwhile: () => setPrice(2), total: 2.2, rows: [2, 0.2] }],
  ],
)("is paid as it was told when %s", async (_what, { before, meanwhile, ids = ["expresso"], total, rows }) => {
  await before?.();
  ids.forEach(ring);
  openPayment();
  await meanwhile?.();
  await minutesPass(11);
  await handlePaymentChoice("COUNTER");
  kinds(backEnd.context.store).menus.remove(COMPTOIR.id, "timed");
  setPrice(2.2);
  expect([toasts().at(-1), legs()]).toEqual(["Commande encaissee", [`COUNTER ${total}`]]);
  expect(orders()).toMatchObject([{ total, items: rows.map((grossUnitPrice) => ({ grossUnitPrice })) }]);
});

it("says once what the cart costs by now, when the payment was given up", async () => {
  ringBeers();
  openPayment();
  await minutesPass(11);
  expect([cartTotals().total, news()]).toEqual([9, []]);
  closeCheckoutDialogs();
  const told = [expect.stringMatching(/le panier est à 12,00.€ au lieu de 9,00.€/)];
  await vi.waitFor(() => expect([cartTotals().total, news()]).toEqual([12, told]));
  notifStore.setState({ notifs: [] });
  await minutesPass(1);
  ring("expresso");
  cart().setDiscount(null);
  await minutesPass(1);
  openPayment();
  await confirmCash(20);
  expect([news(), legs()]).toEqual([[], ["CASH 14.2"]]);
});

it("asks the friends of who has paid for no more, though the page is loaded anew before happy hour ends", async () => {
  ringBeers();
  cart().setSplit({ payments: [{ method: "CASH", amount: 3, group: 1 }], legs: [], selection: {} });
  // No payment has been opened on this page.
  await minutesPass(11);
  openPayment();
  await confirmSplit(apart);
  expect([legs().sort(), orders()]).toMatchObject([["CASH 3", "CASH 3", "COUNTER 3"], [{ total: 9 }]]);
});

it("says nothing of a cart that becomes cheaper", async () => {
  await addMenu("19:00", "23:00", 1.5);
  ring("expresso");
  await minutesPass(11);
  kinds(backEnd.context.store).menus.remove(COMPTOIR.id, "timed");
  expect([cartTotals().total, toasts()]).toEqual([1.5, []]);
});

/** An expresso for 2.20 that somebody is to pay with a beer. */
async function editOrder(deposit = 0): Promise<void> {
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "expresso", quantity: 1 }],
  });

  if (deposit > 0) await createDeposit(order.id, deposit);
  editingOrderStore.getState().enterEditMode(await withDue(order));
  loadOrderIntoCart(order);
  ring("blonde");
}

it.each<[string, boolean, number, string[]]>([
  ["a restaurant's own server", false, 0, ["COUNTER 5.2"]],
  ["a restaurant's own server, after a deposit", false, 1, ["COUNTER 4.2"]],
  ["our back end", true, 0, ["COUNTER 5.2"]],
])("adds a beer to an order at the price that was told, at %s", async (_server, isOurs, deposit, paid) => {
  if (isOurs) backEnd.knowAdditions();
  await editOrder(deposit);
  openPayment();
  await minutesPass(11);
  await handlePaymentChoice("COUNTER");
  expect([legs().filter((leg) => leg.startsWith("COUNTER")), orders()]).toMatchObject([paid, [{ total: 5.2 }]]);
});

it("asks for the rest beside a credit note, as it was told", async () => {
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items: [{ menuItemId: "frites", quantity: 1 }] });
  await startCounterPayment(order.id);
  await confirmCounterPayment(order.id, "CASH");
  const { code } = await createCreditNote({ orderId: order.id, amount: 4, reason: "Froid" });
  ringBeers();
  cart().setCreditNote({ code, available: 4 });
  openPayment();
  await minutesPass(11);
  await handlePaymentChoice("COUNTER");
  expect(legs()).toEqual(expect.arrayContaining(["CREDIT_NOTE 4", "COUNTER 5"]));
});

it.each(["/api/orders", "/discount", "/counter"])(
  "is paid once as it was told though the answer of %s is lost",
  async (address) => {
    vi.spyOn(console, "error").mockImplementation(() => undefined);
    ringBeers();
    openPayment();
    await minutesPass(11);
    let isLost = false;
    backEnd.faults.dropAnswer = ({ url, method }) => !isLost && method !== "GET" && (isLost = url.endsWith(address));
    await confirmCash(9);
    ConnectionStore.getState().markServerReachable();
    await vi.waitFor(() => expect(ConnectionStore.getState().offlineQueue).toEqual([]), 5000);
    expect([isLost, legs(), orders()]).toMatchObject([true, ["CASH 9"], [{ total: 9 }]]);
  },
);

describe("where only managers may discount", () => {
  const payLate = async (pay: () => unknown, meanwhile?: () => unknown) => {
    vi.spyOn(console, "error").mockImplementation(() => undefined);
    ringBeers();
    cart().setCustomer({ id: "nadia-benali", name: "Nadia" });
    openPayment();
    await minutesPass(11);
    refusesDiscounts = true;
    const paid = pay();
    meanwhile?.();
    await paid;
    expect([legs(), orders()]).toMatchObject([[], [{ total: 12 }]]);
  };

  it.each<[string, () => unknown, RegExp, string]>([
    ["in cash", () => confirmCash(20), /12,00.€ au lieu de 9,00.€.*puis encaissez.$/, "CASH 12"],
    ["by card", () => handlePaymentChoice("CARD"), /12,00.€ au lieu de 9,00.€.*puis encaissez.$/, "CARD 12"],
    ["elsewhere", () => handlePaymentChoice("COUNTER"), /Si 9,00.€ ont déjà été payés au TPE externe/, "COUNTER 12"],
  ])("asks nobody for more than they heard, and goes on with the new price: %s", async (_how, pay, told, paid) => {
    await payLate(pay);
    expect([cartTotals().total, toasts()]).toEqual([12, [expect.stringMatching(told)]]);
    openPayment();
    await pay();
    expect([legs(), orders(), cart().items]).toMatchObject([[paid], [{ total: 12 }], []]);
  });

  it("lets a manager who takes over give the difference", async () => {
    await payLate(() => confirmCash(20));
    refusesDiscounts = false;
    cart().setDiscount({ type: "amount", value: 3 });
    openPayment();
    await confirmCash(20);
    expect([legs(), orders()]).toMatchObject([["CASH 9"], [{ total: 9 }]]);
  });

  it.each<[string, () => unknown, (() => void) | undefined, number]>([
    ["friends have paid apart", () => confirmSplit(apart), undefined, 9],
    ["the next customer is served", () => confirmCash(20), () => ring("expresso"), 0],
    ["it is paid later", () => payLater(), undefined, 0],
  ])("keeps the order in the list, with what was told and given, when %s", async (_when, pay, meanwhile, given) => {
    await payLate(pay, meanwhile);
    const { parts } = moneyInHandOf(orders()[0]?.id ?? "");
    expect([sumOf(parts), cart().items.length, editingOrderStore.getState().editingOrder]).toEqual([
      given,
      meanwhile ? 1 : 0,
      null,
    ]);
    expect(toasts()).toContainEqual(
      expect.stringMatching(/Le client a entendu 9,00.€ : demandez d'abord à un responsable la remise de 3,00.€/),
    );
  });
});

it("leaves the last of three beers at its price, when the others are cancelled from an order that was put off", async () => {
  ringBeers();
  cart().setCustomer({ id: "nadia-benali", name: "Nadia" });
  openPayment();
  await minutesPass(11);
  await payLater();
  const [{ id, items } = expect.fail()] = orders();
  await cancelOrderItem(id, items[0]?.id ?? "", 2, "Partis", "cancel");
  expect(orders()).toMatchObject([{ total: 3 }]);
});

it("is paid as it was told though one of several discounts never arrived", async () => {
  await addMenu("12:00", "19:00", 1.5);
  ["blonde", "expresso"].forEach(ring);
  openPayment();
  await minutesPass(11);
  lostDiscount = 2;
  await confirmCash(4.5);
  kinds(backEnd.context.store).menus.remove(COMPTOIR.id, "timed");
  expect([legs(), orders()]).toMatchObject([["CASH 4.5"], [{ items: [{ subtotal: 3 }, { subtotal: 1.5 }] }]]);
});

it("takes what a beer costs more by now off the beer, also for a group that allows no other discount", async () => {
  const team = kinds(backEnd.context.store).customerGroups.get(COMPTOIR.id, "equipe");
  ["blonde", "crepes"].forEach(ring);
  cart().setCustomerGroup({ ...team, source: "manual" });
  openPayment();
  await minutesPass(11);
  await handlePaymentChoice("COUNTER");
  // Whoever gives the crêpes back gets what they have cost.
  expect([legs(), orders()]).toMatchObject([["COUNTER 10.5"], [{ items: [{ subtotal: 3 }, { subtotal: 7.5 }] }]]);
});

it("is paid as it was told when a cheaper menu begins as happy hour ends", async () => {
  await addMenu("19:00", "23:00", 1.5);
  ["blonde", "expresso"].forEach(ring);
  openPayment();
  await minutesPass(11);
  await handlePaymentChoice("COUNTER");
  kinds(backEnd.context.store).menus.remove(COMPTOIR.id, "timed");
  expect([legs(), orders()]).toMatchObject([["COUNTER 5.2"], [{ total: 5.2 }]]);
});
