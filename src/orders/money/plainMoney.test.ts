import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { openCashSession } from "@/core/cash/cashService";
import { notifStore } from "@/core/notify/notifStore";
import { adjustOrder, collectOrderAdjustment, createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { createDeposit } from "@/payments/credits/deposits";
import { withDue } from "@/payments/credits/withDue";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { COUNTER, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { creditableAmount } from "../detail/orderMoney";
import { refundedCash } from "./refundedCash";
import { giveBack } from "./refunds";
import { collectUnpaidOrder } from "./takePayment";

/** A restaurant's own server says little of a payment: money and paper must be right all the same. */

let backEnd: BackEnd;
let shell: ReturnType<typeof openInShell>;

const order = async (more: object = {}) => {
  const items = [{ menuItemId: "custom-plat", name: "Plat", price: 17.4, quantity: 1 }];
  return (await createOrder({ restaurantId: COMPTOIR.id, items, ...more })).order;
};

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  shell = openInShell();
  deviceSettingsStore.setState({ autoPrintMode: "detailed", autoPrintKitchen: false, printerCaisse: COUNTER });
});
beforeEach(() => {
  notifStore.setState({ notifs: [] });
  shell.clear(COUNTER);
});
afterAll(async () => {
  shell.close();
  await backEnd.dispose();
});

const legs = (...payments: NonNullable<PaymentDetails["payments"]>) => ({ payments });

it.each<[CheckoutMethod, PaymentDetails | undefined, RegExp, number]>([
  ["CASH", undefined, /^17,40.€ à rendre en espèces$/, 1],
  ["CARD", undefined, /^17,40.€ à rendre sur la carte/, 0],
  ["COUNTER", undefined, /^17,40.€ à rendre depuis le TPE externe$/, 0],
  ["MEAL_VOUCHER", undefined, /^17,40.€ à rendre en titres-restaurant$/, 0],
  [
    "MIXED",
    legs({ method: "CASH", amount: 7.4 }, { method: "MEAL_VOUCHER", amount: 10 }),
    /^Remboursement de 17,40.€ effectue\. Commande payée de plusieurs façons/,
    1,
  ],
])("an order paid by %s is given back as it was paid, and booked once", async (method, details, told, drawers) => {
  const openDrawer = vi.spyOn(shell.shell.printer ?? expect.unreachable(), "openDrawer");
  const { id } = (await startCounterPayment((await order()).id)).order;
  await giveBack((await confirmCounterPayment(id, method, details)).order);
  await new Promise((resolve) => void setTimeout(resolve, 50));
  const { notifs } = notifStore.getState();
  expect(notifs.map(({ message }) => message)).toEqual([expect.stringMatching(told)]);
  // Who reads it an hour later finds whose money it is.
  expect(notifs.map(({ about, link }) => about && link)).toEqual([
    ["CASH", "MEAL_VOUCHER"].includes(method) ? undefined : `/history?order=${id}`,
  ]);
  expect(openDrawer).toHaveBeenCalledTimes(drawers);
  const refunds = kinds(backEnd.context.store)
    .payments.list(COMPTOIR.id, { state: id })
    .filter(({ kind }) => kind === "REFUND");

  expect(refunds.reduce((sum, { amount }) => sum + amount, 0)).toBeCloseTo(-17.4);
  openDrawer.mockRestore();
});

it.each<[ordered: string, paidHereBy: CheckoutMethod | undefined, told: RegExp]>([
  ["at our back end", undefined, /comme il a été payé, mais pas en espèces$/],
  ["at our back end", "CARD", /sur la carte depuis le TPE$/],
  ["at a plain server", undefined, /comme il a été payé, mais pas en espèces$/],
  ["at a plain server", "CARD", /sur la carte depuis le TPE$/],
  ["at a plain server", "COUNTER", /depuis le TPE externe$/],
  ["at a plain server", "CASH", /à rendre en espèces$/],
])("what was ordered at a kiosk %s, and paid here by %s, is given back where it was paid", async (at, method, told) => {
  if (at === "at our back end") backEnd.knowAdditions();
  const { body } = await demoClient(backEnd)("POST", "/api/outside/orders", {
    source: "KIOSK",
    isPaid: !method,
    items: [{ productId: "expresso", quantity: 1 }],
    idempotencyKey: `${at} ${method}`,
  });

  if (method) await confirmCounterPayment(body.order.id, method);
  await giveBack(await fetchOrder(body.order.id));
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([expect.stringMatching(told)]);
});

it("a dish that was added after the payment, and paid in another way, is given back as it was paid", async () => {
  const { id } = (await startCounterPayment((await order()).id)).order;
  await confirmCounterPayment(id, "CARD", { tpeTransactionId: "t-1" });
  const { delta } = await adjustOrder(id, { add: [{ productId: "expresso", quantity: 1 }] }, "coffee");
  await collectOrderAdjustment(id, { method: "CASH", amount: delta });

  const openDrawer = vi.spyOn(shell.shell.printer ?? expect.unreachable(), "openDrawer");
  notifStore.setState({ notifs: [] });
  await giveBack(await fetchOrder(id));
  await vi.waitFor(() => expect(openDrawer).toHaveBeenCalledOnce());
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^Remboursement de 19,60.€ effectue\. Commande payée de plusieurs façons/),
  ]);
  openDrawer.mockRestore();
});

it("an order that was paid later has its deposit apart on the receipt, and gives it back in cash", async () => {
  const { id } = await order({ paymentDeferred: true, customerName: "Ana" });
  await createDeposit(id, 5);
  await collectUnpaidOrder(await withDue(await fetchOrder(id)), "COUNTER");
  await vi.waitFor(() => expect(shell.tickets(COUNTER)).toHaveLength(1));
  expect(shell.tickets(COUNTER)[0]).toMatch(/Espèces +5[.,]00[\s\S]*Terminal CB +12[.,]40/);

  const openDrawer = vi.spyOn(shell.shell.printer ?? expect.unreachable(), "openDrawer");
  notifStore.setState({ notifs: [] });
  await giveBack(await fetchOrder(id));
  await vi.waitFor(() => expect(openDrawer).toHaveBeenCalledOnce());
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^17,40.€ à rendre depuis le TPE externe\. Un acompte se rend en espèces\.$/),
  ]);
  openDrawer.mockRestore();
});

describe("with the drawer open", () => {
  beforeAll(async () => {
    await openCashSession(100);
    await cashSessionStore.getState().syncCurrentSession();
  });
  afterAll(() => cashSessionStore.getState().clearSession());

  it.each<[string, { cash: number; dishes: string[]; told: RegExp; booked: number }]>([
    ["in cash", { cash: 15, dishes: ["Expresso"], told: /^2,20.€ à rendre en espèces$/, booked: 2.2 }],
    ["as a voucher", { cash: 4, dishes: ["Expresso"], told: /^2,20.€ à rendre comme .*, mais pas en esp/, booked: 0 }],
    ["as both", { cash: 11, dishes: ["Plat"], told: /^11,00.€ à rendre en espèces · 6,40.€ .* pas/, booked: 11 }],
    ["whole", { cash: 4, dishes: [], told: /^4,00.€ à rendre en espèces · 15,60.€ .* pas en espèces$/, booked: 4 }],
  ])("what was paid in several ways is given back as the server books it: %s", async (_name, refund) => {
    const { cash, dishes, told, booked } = refund;
    const items = [
      { menuItemId: "custom-plat", name: "Plat", price: 17.4, quantity: 1 },
      { menuItemId: "expresso", quantity: 1 },
    ];
    const { id } = (await startCounterPayment((await order({ items })).id)).order;
    const parts = legs({ method: "CASH", amount: cash }, { method: "MEAL_VOUCHER", amount: 19.6 - cash });
    const paid = (await confirmCounterPayment(id, "MIXED", parts)).order;

    const openDrawer = vi.spyOn(shell.shell.printer ?? expect.unreachable(), "openDrawer");
    const chosen = paid.items.filter(({ name }) => dishes.includes(name));
    await giveBack(
      paid,
      chosen.map((line) => line.id),
    );
    expect(notifStore.getState().notifs.map(({ message }) => message)).toContainEqual(expect.stringMatching(told));
    await new Promise((resolve) => void setTimeout(resolve, 50));
    expect(openDrawer).toHaveBeenCalledTimes(booked > 0 ? 1 : 0);
    openDrawer.mockRestore();

    const outOfDrawer = kinds(backEnd.context.store)
      .payments.list(COMPTOIR.id, { state: id })
      .filter(({ kind, method }) => kind === "REFUND" && method === "CASH")
      .reduce((sum, { amount }) => sum - amount, 0);

    expect(outOfDrawer).toBeCloseTo(booked);
  });

  it("so is an order that was paid later and had a deposit", async () => {
    const { id } = await order({ paymentDeferred: true, customerName: "Ana" });
    await createDeposit(id, 5);
    await collectUnpaidOrder(await withDue(await fetchOrder(id)), "COUNTER");
    await giveBack(await fetchOrder(id));
    expect(notifStore.getState().notifs.map(({ message }) => message)).toContainEqual(
      expect.stringMatching(/^5,00.€ à rendre en espèces · 12,40.€ à rendre depuis le TPE externe$/),
    );
  });
});

it.each<[string, object, object, number | undefined]>([
  ["a server that books a refund as a movement of cash", {}, { expectedCash: 91 }, 9],
  ["one that does not say what it expects", { expectedCash: undefined }, { totalRevenue: 191 }, undefined],
  ["one whose figures do not know of the refund yet", {}, {}, undefined],
  ["a sale at the same moment", {}, { totalRevenue: 196, totalCash: 85, expectedCash: 105 }, undefined],
  ["cash put in at the same moment", {}, { totalRevenue: 191, totalCash: 71, expectedCash: 96 }, undefined],
])("the drawer's figures tell the cash of a refund only where they are sure: %s", (_name, was, is, cash) => {
  const figures = { reportedAt: "", openedAt: "", totalRevenue: 200, totalCash: 80, totalCard: 120, totalOrders: 9 };
  const before = { ...figures, expectedCash: "100.00", ...was };
  expect(refundedCash(9, before, { ...before, ...is })).toBe(cash);
});

it("a credit note for one dish is worth what was paid for it, where a reward has paid another", async () => {
  const call = demoClient(backEnd, "claire", "till-of-points");
  const phone = "06 39 98 05 64";
  await call("PUT", "/api/admin/settings/loyalty", {
    enabled: true,
    collectPhone: true,
    mode: "REWARDS",
    pointsPerEuro: 1,
    expiryMonths: 12,
    kioskRedeem: false,
    rewards: [{ productId: "fondant", pointsCost: 20 }],
  });
  const account = async () => (await call("GET", `/api/loyalty/lookup?phone=${encodeURIComponent(phone)}`)).body.data;
  await call("POST", `/api/admin/loyalty/accounts/${(await account()).id}/adjust`, { points: 20, reason: "Essai" });
  const { order: sold } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: ["curry", "fondant"].map((menuItemId) => ({ menuItemId, quantity: 1 })),
    loyaltyRedeem: { phone, points: 20, rewardId: (await account()).rewards[0].id },
  });

  await startCounterPayment(sold.id);
  const { order: paid } = await confirmCounterPayment(sold.id, "CASH");
  const [curry, fondant] = paid.items.map(({ id }) => creditableAmount(paid, new Set([id])));
  expect([curry, fondant]).toEqual([paid.totalAmount, 0]);
  // The server names the reward, which need not be called like its dish.
  const renamed = { ...paid, loyaltyRewardName: "Dessert offert" };
  expect(creditableAmount(renamed, new Set([paid.items[0]?.id ?? ""]))).toBe(paid.totalAmount);
});
