import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { adjustOrder, collectOrderAdjustment, createOrder, fetchOrder } from "@/core/orders/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { createDeposit } from "@/payments/credits/deposits";
import { withDue } from "@/payments/credits/withDue";
import { COUNTER, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { collectUnpaidOrder } from "./ordersStore";
import { giveBack } from "./refunds";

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
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([expect.stringMatching(told)]);
  expect(openDrawer).toHaveBeenCalledTimes(drawers);
  const refunds = kinds(backEnd.context.store)
    .payments.list(COMPTOIR.id, { state: id })
    .filter(({ kind }) => kind === "REFUND");

  expect(refunds.reduce((sum, { amount }) => sum + amount, 0)).toBeCloseTo(-17.4);
  openDrawer.mockRestore();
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
