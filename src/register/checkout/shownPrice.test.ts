import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { formulasStore } from "@/pricing/formulasStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { CartStore, cartTotals } from "../cart/CartStore";
import { sellableProduct } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { closeCheckoutDialogs } from "./checkoutStore";
import { confirmCash, confirmSplit, handlePaymentChoice } from "./handlePaymentChoice";
import { openPayment } from "./paymentGuard";

const MINUTE = 60_000;
/** A Tuesday, 14:20 in Paris. The lunch deal ends at 14:30. */
const START = Date.parse("2026-03-03T13:20:00Z");
const DEAL = "crepes-cafe";
const WITH_DEAL = 7.5 + 1.1;
const WITHOUT = 7.5 + 2.2;

let backEnd: BackEnd;
let day = 0;
/** How far the till's clock is ahead of the back end's. */
let ahead = 0;
const records = () => kinds(backEnd.context.store);
const owner = () => demoClient(backEnd);
const wait = (minutes: number) => vi.setSystemTime(Date.now() + minutes * MINUTE);

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  backEnd = await openPageOnBackEnd({ additions: true, now: () => new Date(Date.now() - ahead * MINUTE) });
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
});

beforeEach(async () => {
  ahead = 0;
  // The back end's clock never goes back: each case has a day of its own.
  vi.setSystemTime(START + day++ * 24 * 60 * MINUTE);
  const { store } = backEnd.context;
  records().formulas.put(COMPTOIR.id, {
    ...records().formulas.get(COMPTOIR.id, DEAL),
    availableFrom: "12:00",
    availableTo: "14:30",
    percent: 50,
  });
  for (const kind of ["product", "formula"])
    for (const { id } of store.kind(`former-${kind}`).list(COMPTOIR.id))
      store.kind(`former-${kind}`).remove(COMPTOIR.id, id);
  records().products.patch(COMPTOIR.id, "expresso", { price: 2.2 });
  await Promise.all([catalogStore.getState().loadMenu({ silent: true }), formulasStore.getState().load()]);
});

afterEach(() => {
  closeCheckoutDialogs();
  CartStore.getState().clear();
  notifStore.setState({ notifs: [] });
  for (const { id } of records().orders.list(COMPTOIR.id)) records().orders.remove(COMPTOIR.id, id);
});

afterAll(async () => {
  vi.useRealTimers();
  await backEnd.dispose();
});

const ring = () => {
  CartStore.getState().addItem({ menuItemId: "crepes", name: "Crêpes", price: 7.5 });
  CartStore.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
};

const changeDeal = async () => {
  const { createdAt: _at, id: _id, ...deal } = records().formulas.get(COMPTOIR.id, DEAL);
  expect((await owner()("PUT", `/api/admin/formulas/${DEAL}`, { ...deal, percent: 10 })).status).toBe(200);
  await formulasStore.getState().load();
};

const changePrice = async () => {
  expect((await owner()("PUT", "/api/admin/products/expresso", { price: 9 })).status).toBe(200);
  await catalogStore.getState().loadMenu({ silent: true });
};

it.each<[string, { till?: number; opened?: number; meanwhile?: () => unknown; confirmed: number; total: number }]>([
  ["the deal ends before the cash is counted", { opened: 9, confirmed: 2, total: WITH_DEAL }],
  ["the payment is opened after its end", { opened: 11, confirmed: 0, total: WITHOUT }],
  ["the till's clock is behind", { till: -6, opened: 14, confirmed: 0, total: WITH_DEAL }],
  ["the till's clock is ahead", { till: 6, opened: 6, confirmed: 0, total: WITHOUT }],
  ["the owner changes the deal meanwhile", { opened: 2, meanwhile: changeDeal, confirmed: 1, total: WITH_DEAL }],
  ["the owner changes a price meanwhile", { opened: 2, meanwhile: changePrice, confirmed: 1, total: WITH_DEAL }],
])(
  "costs what was on the screen when the payment was opened: %s",
  async (_name, { till = 0, opened = 0, meanwhile, confirmed, total }) => {
    ahead = till;
    vi.setSystemTime(Date.now() + till * MINUTE);
    ring();
    wait(opened);
    openPayment();
    expect(cartTotals().total).toBe(total);
    await meanwhile?.();
    wait(confirmed);
    expect(cartTotals().total).toBe(total);
    await handlePaymentChoice("CASH");
    await confirmCash(total);
    expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual(["Commande encaissee"]);
    expect(records().orders.list(COMPTOIR.id)).toMatchObject([{ total, paymentStatus: "SUCCEEDED" }]);
  },
);

it("a payment given up and one left open for too long cost what they cost now", async () => {
  ring();
  openPayment();
  closeCheckoutDialogs();
  wait(11);
  await Promise.resolve();
  expect(cartTotals().total).toBe(WITHOUT);

  vi.setSystemTime(START + day++ * 24 * 60 * MINUTE);
  openPayment();
  wait(40);
  await confirmCash(WITH_DEAL);
  expect(notifStore.getState().notifs[0]?.message).toMatch(/^Le total est maintenant de 9,70/);
  expect([CartStore.getState().items.length, cartTotals().total, records().orders.list(COMPTOIR.id)]).toEqual([
    2,
    WITHOUT,
    [],
  ]);
  openPayment();
  await confirmCash(WITHOUT);
  expect(records().orders.list(COMPTOIR.id)).toMatchObject([{ total: WITHOUT, paymentStatus: "SUCCEEDED" }]);
});

it("the guests who have not paid yet pay what they were told, though somebody looks at another page meanwhile", async () => {
  ring();
  openPayment();
  CartStore.getState().setSplit({ payments: [{ method: "CASH", amount: 5, group: 1 }], legs: [], selection: {} });
  closeCheckoutDialogs();
  wait(11);
  await Promise.resolve();
  openPayment();
  expect(cartTotals().total).toBe(WITH_DEAL);
  await confirmSplit([
    { method: "CASH", amount: 5 },
    { method: "COUNTER", amount: 3.6 },
  ]);
  expect(records().orders.list(COMPTOIR.id)).toMatchObject([{ total: WITH_DEAL, paymentStatus: "SUCCEEDED" }]);
  ring();
  expect(cartTotals().total).toBe(WITHOUT);
});

it.each([
  ["ends", "12:00", 13.2],
  ["begins", "14:30", 13.8],
])(
  "a menu that %s meanwhile mixes its price with that of a quantity neither on the screen nor at the payment",
  async (_name, scheduleFrom, total) => {
    const lunch = records().menus.list(COMPTOIR.id)[0] ?? expect.fail();
    const overrides = [{ id: "six", productId: "huitres", priceOverride: 2.2, isVisible: true }];
    const scheduleTo = scheduleFrom === "12:00" ? "14:30" : "15:30";
    records().menus.put(COMPTOIR.id, {
      ...lunch,
      id: "oysters",
      active: true,
      scheduleEnabled: true,
      scheduleFrom,
      scheduleTo,
      scheduleDays: [],
      overrides,
    });
    await catalogStore.getState().loadMenu({ silent: true });
    const { menuItemById, tick } = catalogStore.getState();
    const {
      id: menuItemId,
      name,
      price: own,
      effectivePrice,
    } = sellableProduct(menuItemById.get("huitres") ?? expect.fail());

    for (let count = 0; count < 6; count += 1)
      CartStore.getState().addItem({ menuItemId, name, price: effectivePrice ?? own });
    wait(9);
    openPayment();
    expect(cartTotals().total).toBe(total);
    wait(2);
    tick();
    expect(cartTotals().total).toBe(total);
    await confirmCash(20);
    expect(records().orders.list(COMPTOIR.id)).toMatchObject([{ total, paymentStatus: "SUCCEEDED" }]);
    records().menus.remove(COMPTOIR.id, "oysters");
  },
);

it.each([
  [120, 2, WITH_DEAL],
  [-120, 11, WITHOUT],
])("a till whose clock is %i minutes off sells at the prices of the restaurant's hour", async (till, opened, total) => {
  ahead = till;
  vi.setSystemTime(Date.now() + till * MINUTE);
  // Any answer tells the till the time.
  await formulasStore.getState().load();
  ring();
  wait(opened);
  openPayment();
  expect(cartTotals().total).toBe(total);
  await confirmCash(total);
  expect(records().orders.list(COMPTOIR.id)).toMatchObject([{ total, paymentStatus: "SUCCEEDED" }]);
});
