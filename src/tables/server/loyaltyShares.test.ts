import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { cancelOrderItem, createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, rejectCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { defaultTablePayer, tableLoyaltyShareKey } from "@/tables/rules/payerLoyalty";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds, LOYALTY_SETTING } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { allocateShares, cancelShare, registerShare, settleShares } from "./loyaltyShares";

let backEnd: BackEnd;
let daysLater = 0;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ now: () => new Date(Date.now() + daysLater * 86_400_000) });
});
afterAll(() => backEnd.dispose());

const T1 = "default-t1";
const PHONE = "06 99 88 77 66";
const store = () => tableStore.getState();

const session = () => {
  const open = store().sessions[T1];
  if (!open) throw new Error("The table is closed");
  return open;
};

const accounts = () => kinds(backEnd.context.store).loyaltyAccounts;
const points = (phone = PHONE) => accounts().findByRef(phone.replace(/\D/g, ""), COMPTOIR.id)?.record.points;
const messages = () => notifStore.getState().notifs.map(({ message }) => message);
const payer = (phone = PHONE) => ({
  payer: { phone, name: "Ana" },
  shareKey: tableLoyaltyShareKey({ tableId: T1, openedAt: session().openedAt, phone, shares: session().loyaltyShares }),
});

async function order(quantity: number): Promise<string> {
  const added = store().addLinesToTable(T1, [{ menuItemId: "frites", name: "Frites maison", price: 4.9, quantity }]);
  const { order: created } = await createOrder({ restaurantId: COMPTOIR.id, items: added });
  store().markSentToKitchen(T1, created.id, added);
  return created.id;
}

async function pay(orderId: string) {
  await startCounterPayment(orderId);
  return confirmCounterPayment(orderId, "CASH");
}

const register = (choice: Parameters<typeof registerShare>[1], amountPaid: number, maxValue = amountPaid) =>
  registerShare(T1, choice, {
    orderIds: session().orders.map(({ id }) => id),
    amountPaid,
    maxValue,
    tableName: "T1",
  });

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { sessions, store: data } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id },
      "",
    );
  data.saveSetting(COMPTOIR.id, LOYALTY_SETTING, { enabled: true, mode: "POINTS", pointsPerEuro: 1, eurosPer100: 5 });
  const now = new Date().toISOString();
  accounts().put(COMPTOIR.id, {
    id: "ana",
    phone: PHONE,
    customerName: "Ana",
    points: 100,
    totalEarned: 100,
    totalRedeemed: 0,
    createdAt: now,
    updatedAt: now,
  });
  tableStore.setState({ sessions: {} });
  notifStore.setState({ notifs: [] });
  store().openSession(T1, 2);
});

it("takes a guest's points off the table's orders, and credits each share once all of them are paid", async () => {
  backEnd.knowAdditions();
  const first = await order(1);
  const redeemed = { ...payer(), redeem: { points: 100, value: 5 } };
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/table-loyalty-shares");
  expect(await register(redeemed, 4.8, 9.8)).toEqual({ ok: false });
  expect(messages()).toEqual(["Serveur injoignable : points fidélité non utilisés, rien n’a été encaissé."]);
  backEnd.faults.dropAnswer = () => false;
  expect(await register(redeemed, 4.8, 9.8)).toMatchObject({
    ok: true,
    share: { pointsRedeemed: 100, redeemValue: 5 },
  });
  expect(points()).toBe(0);
  // Their friend pays with the same number, for dishes that were ordered later.
  const second = await order(3);
  const again = payer("0699887766");
  expect(again.shareKey).toMatch(/:1$/);
  await register(again, 9.8);

  for (let times = 0; times < 2; times += 1) await allocateShares(T1, [first, second]);
  expect(await Promise.all([first, second].map(fetchOrder))).toMatchObject([
    { totalAmount: 0, loyaltyDiscountAmount: 4.9 },
    { totalAmount: 14.6, loyaltyDiscountAmount: 0.1 },
  ]);
  expect((await pay(first)).loyalty).toBeFalsy();
  expect(points()).toBe(0);
  await pay(second);
  expect(points()).toBe(13);
  await settleShares(T1, [first, second]);
  expect(points()).toBe(13);
  expect(messages().slice(1)).toEqual([expect.stringMatching(/^Ana — \+4 /), expect.stringMatching(/^Ana — \+9 /)]);
});

it("gives points back when nobody pays with them, or the table is cancelled", async () => {
  const orderId = await order(2);
  const redeem = { points: 100, value: 5 };
  const { share } = await register({ ...payer(), redeem }, 4.8, 9.8);
  await allocateShares(T1, [orderId]);
  if (share) await cancelShare(T1, share);
  expect([points(), session().loyaltyShares, (await fetchOrder(orderId)).totalAmount]).toEqual([100, [], 9.8]);

  await register({ ...payer(), redeem }, 4.8, 9.8);
  await rejectCounterPayment(orderId);
  expect(points()).toBe(100);
});

it("credits a guest who paid while the server was away with their own part, and proposes them for no other", async () => {
  backEnd.knowAdditions();
  const orderId = await order(3);
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/table-loyalty-shares");
  await register(payer(), 4.9);
  expect(defaultTablePayer({ name: "Ana", phone: PHONE }, session().loyaltyShares)).toBeNull();
  await expect(allocateShares(T1, [orderId])).rejects.toThrow();
  backEnd.faults.dropAnswer = () => false;
  await allocateShares(T1, [orderId]);
  await pay(orderId);
  expect([points(), messages()]).toEqual([104, []]);
});

it("gives back the points of a guest who paid without them, because no answer had come", async () => {
  backEnd.knowAdditions();
  const orderId = await order(2);
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/table-loyalty-shares");
  expect(await register({ ...payer(), redeem: { points: 100, value: 5 } }, 4.8, 9.8)).toEqual({ ok: false });
  backEnd.faults.dropAnswer = () => false;
  expect(points()).toBe(100);
  // The till cannot even take it back.
  await demoClient(backEnd)("POST", "/api/admin/table-loyalty-shares", {
    shareKey: payer().shareKey,
    orderIds: [orderId],
    phone: PHONE,
    amountPaid: 4.8,
    redeem: { points: 100, maxValue: 9.8 },
  });
  expect(points()).toBe(0);
  await allocateShares(T1, [orderId]);
  expect((await pay(orderId)).order.totalAmount).toBe(9.8);
  expect(points()).toBe(100);
});

it("takes no money when the server values the points otherwise", async () => {
  await order(2);
  expect(await register({ ...payer(), redeem: { points: 100, value: 8 } }, 1.8, 9.8)).toEqual({ ok: false });
  expect(await register({ ...payer(), redeem: { points: 101, value: 5.05 } }, 4.75, 9.8)).toEqual({ ok: false });
  expect(messages()).toEqual([
    "Remise fidélité recalculée par le serveur : rien n’a été encaissé. Choisissez à nouveau les points.",
    "Solde de points insuffisant : rien n’a été encaissé. Retirez les points puis réessayez.",
  ]);
  expect(points()).toBe(100);
});

it("credits nobody for more than was paid, nor for an order that is not, and gives back points that took nothing off", async () => {
  // Nothing was ordered, and a fortune paid.
  expect(await register(payer(), 100_000)).toMatchObject({ share: {} });
  await settleShares(T1, ["nothing"]);
  expect(points()).toBe(100);

  const orderId = await order(2);
  const [line] = (await fetchOrder(orderId)).items;
  expect(await register(payer("0611111111"), 100_000)).toMatchObject({ share: {} });
  expect(await register({ ...payer(), redeem: { points: 100, value: 5 } }, 4.8, 9.8)).toMatchObject({ share: {} });
  await settleShares(T1, [orderId]);
  expect([points(), points("0611111111")]).toEqual([0, undefined]);
  await cancelOrderItem(orderId, line?.id ?? "", 1, "Erreur de saisie", "cancel-1");
  await allocateShares(T1, [orderId]);
  await pay(orderId);
  expect([points(), points("0611111111")]).toEqual([2, 0]);
});

it("keeps the points that a paid order has had when their share is cancelled or asked for anew, and gives back the rest", async () => {
  const [first, second] = [await order(1), await order(3)];
  const choice = { ...payer(), redeem: { points: 100, value: 5 } };
  const { share } = await register(choice, 14.6, 19.6);
  await allocateShares(T1, [first, second]);
  await pay(first);
  await demoClient(backEnd)("POST", "/api/admin/table-loyalty-shares", {
    shareKey: choice.shareKey,
    orderIds: [second],
    phone: PHONE,
    amountPaid: 1,
  });
  expect(points()).toBe(0);
  if (share) await cancelShare(T1, share);
  // 4.90 of the 5.00 are spent.
  expect(points()).toBe(2);
  expect((await fetchOrder(second)).totalAmount).toBe(14.7);
});

it("credits a paid order once, whatever day a new share names it", async () => {
  const orderId = await order(4);
  await register(payer(), 19.6);
  await allocateShares(T1, [orderId]);
  await pay(orderId);
  expect(points()).toBe(119);

  for (daysLater of [0, 1, 3]) {
    await register(payer(), 19.6);
    await settleShares(T1, [orderId]);
    expect(points()).toBe(119);
  }
});
